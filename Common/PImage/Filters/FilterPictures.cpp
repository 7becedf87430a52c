#include "Common/PImage/Filters/FilterPictures.h"

#include "Common/PImage/ToQImage.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCoreApplication>
#include <QDebug>

namespace orv {

using namespace Qt::StringLiterals;

CDIBPtr LoadFilterPicture(const QString& name)
{
    (void)ResourceLibrary::LanguageId(); // opens the packed file, if nothing has yet
    const QImage picture(u":/filters/"_s + name);
    if (picture.isNull())
        qWarning() << "the picture" << name << "is missing from the resources";
    return FromQImage(picture);
}

QString BorderTexturesFolder()
{
    return QCoreApplication::applicationDirPath() + u"/borders/textures"_s;
}

QString BorderEdgesFolder()
{
    return QCoreApplication::applicationDirPath() + u"/borders/edges"_s;
}

} // namespace orv
