#include "Products/Mirell/AssignmentSets/AssignmentSet.h"

#include <QJsonArray>

using namespace Qt::StringLiterals;
using orv::PresetResult;

QStringList AssignmentSet::GetLevels(const QString& name)
{
    QStringList levels;
    for (const QString& level : name.split(u'|', Qt::SkipEmptyParts))
        if (!level.trimmed().isEmpty())
            levels << level.trimmed();
    return levels;
}

void AssignmentSet::Resize(int newColumns, int newRows)
{
    QStringList moved(static_cast<qsizetype>(newColumns) * newRows);
    for (int row = 0; row < std::min(rows, newRows); ++row)
        for (int column = 0; column < std::min(columns, newColumns); ++column)
            moved[static_cast<qsizetype>(row) * newColumns + column]
                = names.value(static_cast<qsizetype>(row) * columns + column);
    names = moved;
    columns = newColumns;
    rows = newRows;
}

QJsonObject AssignmentSet::ToJson() const
{
    return {{u"Version"_s, orv::CORVPreset::MakeVersion(1, 0)},
        {u"Dimensions"_s, QJsonObject{{u"X"_s, columns}, {u"Y"_s, rows}}},
        {QLatin1String(m_listKey), QJsonArray::fromStringList(names)}};
}

PresetResult AssignmentSet::FromJson(const QJsonObject& own)
{
    if (const PresetResult result = orv::CORVPreset::ReadVersion(own, 1); !Succeeded(result))
        return result;
    const int x = own[u"Dimensions"][u"X"].toInt(), y = own[u"Dimensions"][u"Y"].toInt();
    const QJsonValue list = own[QLatin1String(m_listKey)];
    if (x < 1 || x > MostColumns || y < 1 || y > MostRows || !list.isArray())
        return PresetResult::BadKey;
    QStringList read;
    for (const QJsonValue name : list.toArray()) {
        if (!name.isString())
            return PresetResult::BadKey;
        read << name.toString();
    }
    read.resize(static_cast<qsizetype>(x) * y);
    names = read;
    columns = x;
    rows = y;
    return PresetResult::Done;
}
