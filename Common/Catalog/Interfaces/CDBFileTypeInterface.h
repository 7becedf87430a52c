// CDBFileTypeInterface: file types, each with its extensions, and the asset types in which they are grouped.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/FieldRecords.h"

class CDBFileTypeInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;

    // With an extension: only the types whose list contains it.
    CatalogResult GetFileTypeList(const QString& extension, CollectionClass<CDBFileTypeRec>& types);
    CatalogResult AddFileType(CDBFileTypeRec& type);
    CatalogResult EditFileType(CDBFileTypeRec& type);
    CatalogResult DeleteFileType(int64_t fileTypeID); // stays when assets have it

    CatalogResult GetAssetTypeList(CollectionClass<CDBAssetTypeRec>& types);
    CatalogResult AddAssetType(CDBAssetTypeRec& type);
    CatalogResult EditAssetType(CDBAssetTypeRec& type);
    CatalogResult DeleteAssetType(int64_t assetTypeID);

    CatalogResult GetFileTypeListForAssetType(int64_t assetTypeID, CollectionClass<CDBFileTypeRec>& types);
    CatalogResult AddFileTypeToAssetType(int64_t fileTypeID, int64_t assetTypeID);
    CatalogResult AddFileTypeToAssetTypeRec(int64_t fileTypeID, int64_t assetTypeID); // without a look
    CatalogResult RemoveFileTypeFromAssetType(int64_t fileTypeID, int64_t assetTypeID);

    // For converters that write them anew
    CatalogResult DeleteAllFileTypes();
    CatalogResult DeleteAllAssetTypes();
    CatalogResult DeleteAllAssetTypeFileTypeJoins();
};
