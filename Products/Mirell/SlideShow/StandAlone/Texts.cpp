// The texts of a show that runs by itself. It stands in for the catalogue that lies beside the other programs.
#include "Common/Utils/ResourceLibrary.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

QString orv::Str(int number)
{
    static const QJsonObject s_texts = [] {
        QJsonObject all;
        for (const QString& name : {u":/texts/27.json"_s, u":/texts/slide-shows.json"_s}) {
            QFile file(name);
            if (!file.open(QIODevice::ReadOnly))
                continue;
            const QJsonObject texts = QJsonDocument::fromJson(file.readAll()).object();
            for (auto text = texts.begin(); text != texts.end(); ++text)
                all.insert(text.key(), text.value());
        }
        return all;
    }();
    return s_texts.value(QString::number(number)).toString();
}
