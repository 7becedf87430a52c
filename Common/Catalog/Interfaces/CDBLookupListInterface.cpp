#include "Common/Catalog/Interfaces/CDBLookupListInterface.h"

#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"

using enum CatalogResult;

// --- Lists

CatalogResult CDBLookupListInterface::GetLookupListList(CollectionClass<CDBLookupListRec>& lists)
{
    return Tables().Get<CDBLookupListTable>().GetRecordList(lists);
}

CatalogResult CDBLookupListInterface::AddLookupList(CDBLookupListRec& list)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBLookupListTable>().AddRecord(list);
}

CatalogResult CDBLookupListInterface::EditLookupList(CDBLookupListRec& list)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBLookupListTable>().EditRecord(list);
}

CatalogResult CDBLookupListInterface::DeleteLookupList(int64_t listID)
{
    CATALOG_TRY(CheckWritable());
    if (Tables().Get<CDBLookupListItemTable>().IsListUsed(listID)
        || Tables().Get<CDBFieldSetFieldTable>().IsListUsed(listID))
        return InUse;
    return Tables().Get<CDBLookupListTable>().DeleteRecordByID(listID);
}

// --- Items

CatalogResult CDBLookupListInterface::GetLookupListItemList(
    int64_t listID, CollectionClass<CDBLookupListItemRec>& items)
{
    return Tables().Get<CDBLookupListItemTable>().GetItemList(listID, items);
}

CatalogResult CDBLookupListInterface::GetLookupListItemInfo(int64_t itemID, CDBLookupListItemRec& item)
{
    return Tables().Get<CDBLookupListItemTable>().GetRecord(itemID, item);
}

CatalogResult CDBLookupListInterface::GetLookupListItemIDByKey(int64_t listID, const QString& key, int64_t& itemID)
{
    if (listID == 0)
        return BadArgument;
    return Tables().Get<CDBLookupListItemTable>().FindItemByKey(listID, key, itemID);
}

CatalogResult CDBLookupListInterface::AddLookupListItem(CDBLookupListItemRec& item)
{
    CATALOG_TRY(CheckWritable());
    CDBLookupListRec list;
    CATALOG_TRY(Tables().Get<CDBLookupListTable>().GetRecord(item.LUL_ID, list));
    return Tables().Get<CDBLookupListItemTable>().AddRecord(list.IS_KEY_AT == TriState::Yes, item);
}

CatalogResult CDBLookupListInterface::AddLookupListItemRec(CDBLookupListItemRec& item)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBLookupListItemTable>().AddRecord(false, item);
}

CatalogResult CDBLookupListInterface::EditLookupListItem(CDBLookupListItemRec& item)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBLookupListItemTable>().EditRecord(item);
}

CatalogResult CDBLookupListInterface::DeleteLookupListItem(int64_t itemID)
{
    CATALOG_TRY(CheckWritable());
    CATALOG_TRY(Tables().Get<CDBLookupValueItemTable>().RemoveValuesOfItem(itemID));
    return Tables().Get<CDBLookupListItemTable>().DeleteRecordByID(itemID);
}

CatalogResult CDBLookupListInterface::CheckLookupListItemIsFree(int64_t itemID)
{
    return Tables().Get<CDBLookupValueItemTable>().IsItemUsed(itemID) ? InUse : Success;
}

CatalogResult CDBLookupListInterface::DeleteAllLookupListItems()
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBLookupListItemTable>().DeleteAllRecords();
}

CatalogResult CDBLookupListInterface::AddLookupValueItem(CDBLookupValueItemRec& value)
{
    CATALOG_TRY(CheckWritable());
    auto& values = Tables().Get<CDBLookupValueItemTable>();
    return values.HasValue(value.ASSET_ID, value.FLD_SET_ID, value.LLITEM_ID) ? Success : values.AddRecord(value);
}
