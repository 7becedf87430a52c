#include "Common/Catalog/Folders/FieldPlaceholders.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QRegularExpression>

QString GetFieldPlaceholder(METADATA_TAG field)
{
    const FieldInfo& info = GetFieldInfo(field);
    const auto groups = GetMetadataGroups();
    const auto group = std::ranges::find(groups, info.group, &FieldGroupInfo::group);
    return group == groups.end() ? QString()
                                 : QStringLiteral("<%1:%2>").arg(orv::Str(group->text), orv::Str(info.text));
}

QString ExpandFieldPlaceholders(const QString& text, const IDirEntry& entry)
{
    static const QRegularExpression s_placeholder(QStringLiteral("<([^<>]+):([^<>:]+)>"));
    QString expanded;
    qsizetype copied = 0;
    for (const QRegularExpressionMatch& match : s_placeholder.globalMatch(text)) {
        const METADATA_TAG field = CMetadataHandler::FindTagByDisplayName(match.captured(1), match.captured(2));
        if (field < 0)
            continue;
        MetadataValue value;
        QString shown;
        if (entry.GetMetadata(field, value))
            value.FormatForDisplay(shown);
        expanded += text.sliced(copied, match.capturedStart() - copied) + shown;
        copied = match.capturedEnd();
    }
    return expanded + text.sliced(copied);
}
