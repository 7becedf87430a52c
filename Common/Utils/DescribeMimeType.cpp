// Apart from FileFormats.cpp: the player of shows that people give away uses that one, and has texts of its own.
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QFile>
#include <QMimeType>
#include <QStandardPaths>
#include <QXmlStreamReader>

using namespace Qt::StringLiterals;

QString DescribeMimeType(const QMimeType& type)
{
    constexpr int english = 1033; // in which the desktop's descriptions are written; the others are translations
    QFile description(QStandardPaths::locate(QStandardPaths::GenericDataLocation, u"mime/%1.xml"_s.arg(type.name())));
    if (orv::ResourceLibrary::LanguageId() == english && description.open(QIODevice::ReadOnly))
        for (QXmlStreamReader xml(&description); !xml.atEnd();)
            if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == u"comment"
                && xml.attributes().isEmpty())
                return xml.readElementText();
    return type.comment();
}
