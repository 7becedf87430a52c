#include "Products/Mirell/GivePresets/PresetEdits.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/FieldPlaceholders.h"

using namespace Qt::StringLiterals;

namespace {

QStringList SplitList(QString text)
{
    QStringList texts;
    for (const QString& part : text.replace(u';', u',').split(u','))
        if (!part.trimmed().isEmpty())
            texts << part.trimmed();
    texts.removeDuplicates();
    return texts;
}

} // namespace

std::vector<FieldEdit> MakePresetEdits(const CMetadataPreset& preset, const IDirEntry& entry, int index)
{
    PlaceholderStyle style;
    style.counter = static_cast<uint32_t>(index);
    std::vector<FieldEdit> edits;
    const auto fields = CMetadataPreset::GetFields();
    for (size_t i = 0; i < fields.size(); ++i) {
        const auto& [kind, name, tag, maxLength] = fields[i];
        const CMetadataPreset::Value& value = preset.values[i];
        FieldEdit edit{.tag = tag};
        if (kind == CMetadataPreset::Field::Kind::Date) {
            if (!value.isDated)
                continue;
            edit.time = value.date;
        } else if (value.text == u"*") {
            continue;
        } else if (kind == CMetadataPreset::Field::Kind::Choice) {
            const auto item = entry.GetDataManager()->GetFieldDefinition(tag).FindLookupItemByValue(value.text);
            if (!item && !value.text.isEmpty())
                continue; // this catalog has no such choice
            edit.text = item ? item->KEY : QString();
        } else {
            const QString text = ExpandFieldValue(value.text, tag, entry, style);
            if (tag == MDSF_DB_KEYWORDS || IsMultiValue(entry.GetDataManager()->GetFieldDefinition(tag).GetKind())) {
                edit.added = SplitList(text);
                edit.isWholeList = true;
            } else {
                edit.text = text;
            }
        }
        edits.push_back(std::move(edit));
    }
    return edits;
}
