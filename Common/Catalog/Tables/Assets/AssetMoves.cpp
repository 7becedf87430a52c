// What is needed to let a record follow its file.
#include "Common/Catalog/Records/WaitingName.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"

using enum CatalogResult;

CatalogResult CDBAssetTable::MoveRecord(CDBAssetRec& record)
{
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend()); // nobody adds the name meanwhile
    int64_t present = 0;
    CATALOG_TRY(IgnoreNotFound(FindAssetByFolderAndName(record.FOLDER_ID, record.NAME, present)));
    return present != 0 && present != record.ASSET_ID ? AlreadyExists : EditRecord(record);
}

CatalogResult CDBAssetTable::DeleteReplaced(int64_t assetID, int64_t byID)
{
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend()); // two programs may be replacing each by the other: one of them stays
    if (byID != 0) {
        CATALOG_TRY(SeekID(byID));
    } else if (SeekID(assetID) == Success) { // nothing gets what was said about it, perhaps just now
        CATALOG_TRY(LockRow());
        CDBAssetRec record;
        ReadAssetFields(record, AssetField::ORVDBUPOFF | AssetField::TAGGED | AssetField::FACEEBDPD);
        if (HoldsWork(record) || record.FACEEBDPD == TriState::Yes)
            return InUse;
    }
    return IgnoreNotFound(DeleteRecordByID(assetID));
}

CatalogResult CDBAssetTable::GetDeletedAsset(int64_t assetID, AssetField::Mask fields, CDBAssetRec& record)
{
    CATALOG_TRY(SeekIn("ID_TAG", assetID));
    if (!Data().deleted())
        return NotFound;
    ReadAssetFields(record, fields);
    return Success;
}

CatalogResult CDBAssetTable::VisitModifiedAt(FileTime time, const Visitor& visit)
{
    return VisitRows("FTMODIFIED", DateKey(time), visit);
}

CatalogResult CDBAssetTable::VisitBornAt(FileTime time, const Visitor& visit)
{
    return VisitRows("FTCREATED", DateKey(time), visit);
}

CatalogResult CDBAssetTable::VisitTakenAt(FileTime time, const Visitor& visit)
{
    return VisitRows("EXIFDATE", DateKey(time), visit);
}
