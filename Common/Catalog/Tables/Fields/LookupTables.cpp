#include "Common/Catalog/Tables/Fields/LookupTables.h"

#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/DefaultFields.h"
#include "Common/Utils/ResourceLibrary.h"

#include <algorithm>

using enum CatalogResult;
using List = CDBLookupListRec;
using Item = CDBLookupListItemRec;
using Value = CDBLookupValueItemRec;

// --- Lists

CDBLookupListTable::CDBLookupListTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "LookupList",
            .idField = "LUL_ID",
            .fields = {{"NAME", 'C', 255}, {"KEY_NAME", 'C', 255}, {"VALUE_NAME", 'C', 255}, {"IS_KEY_HD", 'I'},
                {"IS_KEY_AT", 'I'}}},
        {Column<List, &List::NAME>("NAME"), Column<List, &List::KEY_NAME>("KEY_NAME"),
            Column<List, &List::VALUE_NAME>("VALUE_NAME"), Column<List, &List::IS_KEY_HD>("IS_KEY_HD"),
            Column<List, &List::IS_KEY_AT>("IS_KEY_AT")})
{
}

CatalogResult CDBLookupListTable::AddList(
    const QString& name, TriState keyHidden, TriState keyAutomatic, int64_t& listID)
{
    CDBLookupListRec list{.NAME = name,
        .KEY_NAME = name + "Key",
        .VALUE_NAME = name + "Value",
        .IS_KEY_HD = keyHidden,
        .IS_KEY_AT = keyAutomatic};
    CATALOG_TRY(AddRecord(list));
    listID = list.LUL_ID;
    return Success;
}

CatalogResult CDBLookupListTable::FindRecordByName(const QString& name, CDBLookupListRec& list)
{
    bool found = false;
    CATALOG_TRY(VisitAll("ID_ND_TAG", [&] {
        if (!found && Get<QString>("NAME") == name) {
            found = true;
            ReadRecord(list);
        }
    }));
    return found ? Success : NotFound;
}

// --- Items

CDBLookupListItemTable::CDBLookupListItemTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "LookupListItem",
            .idField = "LLITEM_ID",
            .fields = {{"LUL_ID", 'B'}, {"KEY", 'C', 255}, {"VALUE", 'C', 255}},
            .tags = {{"LL_ID_TAG", "LUL_ID"}}},
        {Column<Item, &Item::LUL_ID>("LUL_ID", ColumnUse::OnlyAdded), Column<Item, &Item::KEY>("KEY"),
            Column<Item, &Item::VALUE>("VALUE")})
{
}

CatalogResult CDBLookupListItemTable::AddRecord(bool automaticKey, CDBLookupListItemRec& item)
{
    CATALOG_TRY(Tables().Get<CDBLookupListTable>().CheckIDExists(item.LUL_ID));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend());
    if (!automaticKey) {
        item.KEY = item.KEY.trimmed();
        int64_t present = 0;
        if (const CatalogResult found = FindItemByKey(item.LUL_ID, item.KEY, present); found != NotFound)
            return Succeeded(found) ? AlreadyExists : found;
    }
    CATALOG_TRY(AppendRecord(item));
    if (automaticKey) {
        item.KEY = QString::number(item.LLITEM_ID);
        Set("KEY", item.KEY);
        CATALOG_TRY(WriteRow());
        item.TS = Stamp();
    }
    return Success;
}

CatalogResult CDBLookupListItemTable::AddDefaultRecords()
{
    auto& lists = Tables().Get<CDBLookupListTable>();
    for (const DefaultItems& defaults : GetDefaultItems()) {
        CDBLookupListRec list;
        CATALOG_TRY(lists.FindRecordByName(orv::Str(defaults.listText), list));
        for (const auto& [key, valueText] : defaults.items) {
            CDBLookupListItemRec item{
                .LUL_ID = list.LUL_ID, .KEY = QString::fromUtf8(key), .VALUE = orv::Str(valueText)};
            CATALOG_TRY(CDBRecordTable::AddRecord(item)); // the lists are new: nobody has to look
        }
    }
    return Success;
}

CatalogResult CDBLookupListItemTable::GetItemList(int64_t listID, Records& items)
{
    return VisitRows("LL_ID_TAG", listID, [&] { AddCurrentTo(items); });
}

CatalogResult CDBLookupListItemTable::FindItemByKey(int64_t listID, const QString& key, int64_t& itemID)
{
    itemID = 0;
    CATALOG_TRY(VisitRows("LL_ID_TAG", listID, [&] {
        if (itemID == 0 && Get<QString>("KEY") == key)
            itemID = CurrentID();
    }));
    return itemID ? Success : NotFound;
}

CatalogResult CDBLookupListItemTable::FindItemByValue(int64_t listID, const QString& value, int64_t& itemID)
{
    itemID = 0;
    const std::string wanted = UpperUtf8(value);
    CATALOG_TRY(VisitRows("LL_ID_TAG", listID, [&] {
        if (itemID == 0 && UpperUtf8(Get<QString>("VALUE")) == wanted)
            itemID = CurrentID();
    }));
    return itemID ? Success : NotFound;
}

// --- Values of assets

CDBLookupValueItemTable::CDBLookupValueItemTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "LookupValueItem",
            .idField = "LV_ITEM_ID",
            .fields = {{"FLD_SET_ID", 'B'}, {"ASSET_ID", 'B'}, {"LLITEM_ID", 'B'}, {"FSF_LLI_CB", 'C', 38}},
            .tags = {{"FSF_ID_TAG", "FLD_SET_ID"}, {"ASS_ID_TAG", "ASSET_ID"}, {"LLI_ID_TAG", "LLITEM_ID"},
                {"AFSFID_TAG", TwoIDs("ASSET_ID", "FLD_SET_ID"), NotDeleted}, {"AID_ND_TAG", "ASSET_ID", NotDeleted},
                {"LLIT_ND_TG", "LLITEM_ID", NotDeleted}, {"FSF_LLI_TG", "FSF_LLI_CB"}}},
        {Column<Value, &Value::FLD_SET_ID>("FLD_SET_ID"), Column<Value, &Value::ASSET_ID>("ASSET_ID"),
            Column<Value, &Value::LLITEM_ID>("LLITEM_ID"),
            {"FSF_LLI_CB", [](xbase::Field4&, Value&) {},
                [](xbase::Field4& field, const Value& value) {
                    field.assign(PairKey(value.FLD_SET_ID, value.LLITEM_ID, 17));
                },
                true}})
{
}

CatalogResult CDBLookupValueItemTable::AddRecord(CDBLookupValueItemRec& value)
{
    CATALOG_TRY(Tables().Get<CDBFieldSetFieldTable>().CheckIDExists(value.FLD_SET_ID));
    CATALOG_TRY(Tables().Get<CDBAssetTable>().CheckIDExists(value.ASSET_ID));
    CATALOG_TRY(Tables().Get<CDBLookupListItemTable>().CheckIDExists(value.LLITEM_ID));
    return CDBRecordTable::AddRecord(value);
}

CatalogResult CDBLookupValueItemTable::AddFirstValues(std::vector<CDBLookupValueItemRec> values)
{
    if (values.empty())
        return Success;
    for (const CDBLookupValueItemRec& value : values)
        CATALOG_TRY(Tables().Get<CDBLookupListItemTable>().CheckIDExists(value.LLITEM_ID));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend());
    std::erase_if(values, [&](const CDBLookupValueItemRec& value) {
        return HasKey("AFSFID_TAG", PairKey(value.ASSET_ID, value.FLD_SET_ID));
    });
    return AppendRecords(values);
}

CatalogResult CDBLookupValueItemTable::SetValues(int64_t assetID, int64_t fieldID, const CDBIDVector& itemIDs)
{
    std::vector<uint32_t> rows;
    CATALOG_TRY(VisitRows("AFSFID_TAG", PairKey(assetID, fieldID), [&] { rows.push_back(Data().recNo()); }));
    {
        const Unlocker unlocker(*this);
        for (size_t i = 0; i < rows.size(); ++i) {
            if (i >= itemIDs.GetCount()) {
                CATALOG_TRY(DeleteRow(rows[i]));
                continue;
            }
            CATALOG_TRY(Map(Data().go(rows[i])));
            CATALOG_TRY(LockRow());
            Set("LLITEM_ID", itemIDs.GetAt(i));
            Set("FSF_LLI_CB", PairKey(fieldID, itemIDs.GetAt(i), 17));
            CATALOG_TRY(WriteRow());
        }
    }
    for (size_t i = rows.size(); i < itemIDs.GetCount(); ++i) {
        CDBLookupValueItemRec value{.FLD_SET_ID = fieldID, .ASSET_ID = assetID, .LLITEM_ID = itemIDs.GetAt(i)};
        if (value.LLITEM_ID)
            CATALOG_TRY(AddRecord(value));
    }
    return Success;
}

CatalogResult CDBLookupValueItemTable::GetValues(int64_t assetID, int64_t fieldID, CDBIDVector& itemIDs)
{
    return VisitRows("AFSFID_TAG", PairKey(assetID, fieldID), [&] { itemIDs.Add(Get<int64_t>("LLITEM_ID")); });
}

bool CDBLookupValueItemTable::HasValue(int64_t assetID, int64_t fieldID, int64_t itemID)
{
    CDBIDVector itemIDs;
    return Succeeded(GetValues(assetID, fieldID, itemIDs)) && itemIDs.Contains(itemID);
}

CatalogResult CDBLookupValueItemTable::GetAssetIDsOfItem(int64_t fieldID, int64_t itemID, xbase::IdSet& assetIDs)
{
    return VisitRows("FSF_LLI_TG", PairKey(fieldID, itemID, 17), [&] { assetIDs.add(Get<int64_t>("ASSET_ID")); });
}

CatalogResult CDBLookupValueItemTable::RemoveValuesOfItem(int64_t itemID)
{
    return IgnoreNotFound(DeleteRows("LLIT_ND_TG", itemID));
}

CatalogResult CDBLookupValueItemTable::RemoveValuesOfField(int64_t fieldID)
{
    return IgnoreNotFound(DeleteRows("FSF_ID_TAG", fieldID));
}

CatalogResult CDBLookupValueItemTable::RemoveAssetValues(int64_t assetID, int64_t exceptFieldID)
{
    std::vector<uint32_t> rows;
    CATALOG_TRY(VisitRows("AID_ND_TAG", assetID, [&] {
        if (exceptFieldID == 0 || Get<int64_t>("FLD_SET_ID") != exceptFieldID)
            rows.push_back(Data().recNo());
    }));
    const Unlocker unlocker(*this);
    for (const uint32_t row : rows)
        CATALOG_TRY(DeleteRow(row));
    return Success;
}
