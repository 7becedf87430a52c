// CDBLookupListInterface: the lists of values that metadata fields may take.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/FieldRecords.h"

class CDBLookupListInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;

    CatalogResult GetLookupListList(CollectionClass<CDBLookupListRec>& lists);
    CatalogResult AddLookupList(CDBLookupListRec& list);
    CatalogResult EditLookupList(CDBLookupListRec& list);
    CatalogResult DeleteLookupList(int64_t listID); // InUse while it has items or a field names it

    CatalogResult GetLookupListItemList(int64_t listID, CollectionClass<CDBLookupListItemRec>& items);
    CatalogResult GetLookupListItemInfo(int64_t itemID, CDBLookupListItemRec& item);
    CatalogResult GetLookupListItemIDByKey(int64_t listID, const QString& key, int64_t& itemID);
    CatalogResult AddLookupListItem(CDBLookupListItemRec& item);    // AlreadyExists when its key is taken
    CatalogResult AddLookupListItemRec(CDBLookupListItemRec& item); // with the key that it has
    CatalogResult EditLookupListItem(CDBLookupListItemRec& item);
    CatalogResult DeleteLookupListItem(int64_t itemID);      // also from all assets
    CatalogResult CheckLookupListItemIsFree(int64_t itemID); // InUse while an asset has this value
    CatalogResult DeleteAllLookupListItems();

    CatalogResult AddLookupValueItem(CDBLookupValueItemRec& value);
};
