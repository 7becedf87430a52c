#include "Products/Mirell/Properties/PresetEdits.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Products/Mirell/Properties/CMultiValueRichEditCtrl.h"
#include "Products/Mirell/Properties/MergedValues.h"

using namespace Qt::StringLiterals;

std::vector<FieldEdit> MakePresetEdits(const CMetadataPreset& preset, const CDataManager& dataManager)
{
    std::vector<FieldEdit> edits;
    const auto fields = CMetadataPreset::GetFields();
    for (size_t i = 0; i < fields.size(); ++i) {
        const auto& [kind, name, tag, maxLength] = fields[i];
        const CMetadataPreset::Value& value = preset.values[i];
        FieldEdit edit{.tag = tag, .keepsOwnText = true, .hasPlaceholders = true};
        if (kind == CMetadataPreset::Field::Kind::Date) {
            if (!value.isDated)
                continue;
            edit.time = value.date;
            edit.standsAlone = true;
        } else if (value.text == u"*") {
            continue;
        } else if (kind == CMetadataPreset::Field::Kind::Choice) {
            const auto items = dataManager.GetFieldDefinition(tag).GetLookupItems();
            const auto item = std::ranges::find_if(items, [&value](const CDBLookupListItemRec& each) {
                return each.VALUE.compare(value.text, Qt::CaseInsensitive) == 0; // as the form finds it
            });
            if (item == items.end() && !value.text.isEmpty())
                continue; // this catalog has no such choice
            edit.text = item != items.end() ? item->KEY : QString();
        } else if (IsListOfWords(tag)) {
            edit.added = CMultiValueRichEditCtrl::Split(value.text);
            edit.isWholeList = edit.added.removeAll(u"*"_s) == 0;
        } else {
            edit.text = value.text; // "Smith, Anna" is one creator
            edit.isWholeList = true;
        }
        edits.push_back(std::move(edit));
    }
    return edits;
}

std::vector<FieldEdit> MakeWholePresetEdits(const CMetadataPreset& preset, const CDataManager& dataManager)
{
    std::vector<FieldEdit> edits = MakePresetEdits(preset, dataManager);
    AddPairedFields(edits);
    return edits;
}
