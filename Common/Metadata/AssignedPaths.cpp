#include "Common/Metadata/AssignedPaths.h"

#include "Common/Metadata/MetadataValue.h"

#include <QXmlStreamReader>

using namespace Qt::StringLiterals;

namespace {

struct Level {
    bool isAssigned;
    QString name;
};

// A file may come from anywhere: no document type, and so no entities.
QStringList ReadTree(const QString& text)
{
    QXmlStreamReader reader(text);
    std::vector<Level> levels;
    QStringList paths;
    const auto endName = [&] { // the name stands before whatever is below
        if (levels.empty() || !levels.back().isAssigned)
            return;
        QStringList names;
        for (const Level& level : levels)
            names << level.name;
        if (!names.contains(QString()))
            paths << IMetadataNames::JoinPath(names);
        levels.back().isAssigned = false;
    };
    while (!reader.atEnd())
        switch (reader.readNext()) {
        case QXmlStreamReader::DTD:
            return {};
        case QXmlStreamReader::StartElement:
            if (reader.name() == u"Categories" || reader.name() == u"Collections")
                break;
            endName();
            levels.push_back({reader.attributes().value("Assigned"_L1) == u"1", {}});
            break;
        case QXmlStreamReader::Characters:
            if (!levels.empty() && levels.back().name.isEmpty())
                levels.back().name = reader.text().trimmed().toString();
            break;
        case QXmlStreamReader::EndElement:
            endName();
            if (!levels.empty())
                levels.pop_back();
            break;
        default:
            break;
        }
    return reader.hasError() ? QStringList() : paths;
}

} // namespace

QStringList ReadAssignedPaths(const QString& text)
{
    const bool isTree
        = text.startsWith("<Categories"_L1) || text.startsWith("<Collections"_L1) || text.startsWith("<?xml"_L1);
    return isTree ? ReadTree(text) : IMetadataNames::SplitPaths(text);
}
