#include "Common/Catalog/Interfaces/CDBFileTypeInterface.h"

#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/FileTypeTables.h"

using enum CatalogResult;

namespace {

// A missing type is the caller's mistake here, not a broken reference.
CatalogResult CheckType(CDBTableBase& types, int64_t id)
{
    const CatalogResult found = types.CheckIDExists(id);
    return found == NoSuchRecord ? NotFound : found;
}

} // namespace

// --- File types

CatalogResult CDBFileTypeInterface::GetFileTypeList(const QString& extension, CollectionClass<CDBFileTypeRec>& types)
{
    return Tables().Get<CDBFileTypeTable>().GetRecordList(extension, types);
}

CatalogResult CDBFileTypeInterface::AddFileType(CDBFileTypeRec& type)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBFileTypeTable>().AddRecord(type);
}

CatalogResult CDBFileTypeInterface::EditFileType(CDBFileTypeRec& type)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBFileTypeTable>().EditRecord(type);
}

CatalogResult CDBFileTypeInterface::DeleteFileType(int64_t fileTypeID)
{
    CATALOG_TRY(CheckWritable());
    if (Tables().Get<CDBAssetTable>().IsFileTypeUsed(fileTypeID))
        return Success;
    auto& types = Tables().Get<CDBFileTypeTable>();
    CATALOG_TRY(CheckType(types, fileTypeID));
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBJoinAssetTypeFileTypeTable>().DeleteLinksOfFileType(fileTypeID)));
    return types.DeleteRecordByID(fileTypeID);
}

// --- Asset types

CatalogResult CDBFileTypeInterface::GetAssetTypeList(CollectionClass<CDBAssetTypeRec>& types)
{
    return Tables().Get<CDBAssetTypeTable>().GetRecordList(types);
}

CatalogResult CDBFileTypeInterface::AddAssetType(CDBAssetTypeRec& type)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBAssetTypeTable>().AddRecord(type);
}

CatalogResult CDBFileTypeInterface::EditAssetType(CDBAssetTypeRec& type)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBAssetTypeTable>().EditRecord(type);
}

CatalogResult CDBFileTypeInterface::DeleteAssetType(int64_t assetTypeID)
{
    CATALOG_TRY(CheckWritable());
    auto& types = Tables().Get<CDBAssetTypeTable>();
    CATALOG_TRY(CheckType(types, assetTypeID));
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBJoinAssetTypeFileTypeTable>().DeleteLinksOfAssetType(assetTypeID)));
    return types.DeleteRecordByID(assetTypeID);
}

// --- Both together

CatalogResult CDBFileTypeInterface::GetFileTypeListForAssetType(
    int64_t assetTypeID, CollectionClass<CDBFileTypeRec>& types)
{
    CDBIDSet ids;
    CATALOG_TRY(Tables().Get<CDBJoinAssetTypeFileTypeTable>().GetFileTypesOfAssetType(assetTypeID, ids));
    for (const int64_t id : ids) {
        CDBFileTypeRec type;
        const CatalogResult found = Tables().Get<CDBFileTypeTable>().GetRecord(id, type);
        CATALOG_TRY(IgnoreNotFound(found));
        if (Succeeded(found))
            types.Add(id, std::move(type));
    }
    return Success;
}

CatalogResult CDBFileTypeInterface::AddFileTypeToAssetType(int64_t fileTypeID, int64_t assetTypeID)
{
    CATALOG_TRY(CheckWritable());
    CATALOG_TRY(CheckType(Tables().Get<CDBFileTypeTable>(), fileTypeID));
    CATALOG_TRY(CheckType(Tables().Get<CDBAssetTypeTable>(), assetTypeID));
    const CatalogResult added = Tables().Get<CDBJoinAssetTypeFileTypeTable>().AddRecord(fileTypeID, assetTypeID);
    return added == AlreadyExists ? Success : added;
}

CatalogResult CDBFileTypeInterface::AddFileTypeToAssetTypeRec(int64_t fileTypeID, int64_t assetTypeID)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBJoinAssetTypeFileTypeTable>().AddRecordDirect(fileTypeID, assetTypeID);
}

CatalogResult CDBFileTypeInterface::RemoveFileTypeFromAssetType(int64_t fileTypeID, int64_t assetTypeID)
{
    CATALOG_TRY(CheckWritable());
    return IgnoreNotFound(Tables().Get<CDBJoinAssetTypeFileTypeTable>().DeleteLink(fileTypeID, assetTypeID));
}

CatalogResult CDBFileTypeInterface::DeleteAllFileTypes()
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBFileTypeTable>().DeleteAllRecords();
}

CatalogResult CDBFileTypeInterface::DeleteAllAssetTypes()
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBAssetTypeTable>().DeleteAllRecords();
}

CatalogResult CDBFileTypeInterface::DeleteAllAssetTypeFileTypeJoins()
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBJoinAssetTypeFileTypeTable>().DeleteAllRecords();
}
