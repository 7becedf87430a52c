// File types with their extensions, asset types, and which file types belong to which asset type.
#pragma once

#include "Common/Catalog/Records/FieldRecords.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

class CDBFileTypeTable : public CDBRecordTable<CDBFileTypeRec, &CDBFileTypeRec::FILE_TP_ID> {
public:
    explicit CDBFileTypeTable(CDBConnectionCore& core);

    // With a text: only the types whose list of extensions contains it, in any letter case.
    CatalogResult GetRecordList(const QString& extension, Records& types);
    CatalogResult FindByName(const QString& name, CDBFileTypeRec& type);

private:
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
};

class CDBAssetTypeTable : public CDBRecordTable<CDBAssetTypeRec, &CDBAssetTypeRec::ASST_TP_ID> {
public:
    explicit CDBAssetTypeTable(CDBConnectionCore& core);

private:
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override { return MatchText(source, "NAME", id); }
    CatalogResult MergeUpdateRecord(CDBTableBase& source, int64_t id) override;
};

class CDBJoinAssetTypeFileTypeTable : public CDBTableBase {
public:
    explicit CDBJoinAssetTypeFileTypeTable(CDBConnectionCore& core);

    CatalogResult AddRecord(int64_t fileTypeID, int64_t assetTypeID); // AlreadyExists, NoSuchRecord
    CatalogResult AddRecordDirect(int64_t fileTypeID, int64_t assetTypeID);
    CatalogResult DeleteLink(int64_t fileTypeID, int64_t assetTypeID);
    CatalogResult GetFileTypesOfAssetType(int64_t assetTypeID, CDBIDSet& fileTypeIDs);
    CatalogResult FindFileTypes(const std::string& filter, CDBIDSet& fileTypeIDs); // on ASST_TP_ID
    CatalogResult DeleteLinksOfFileType(int64_t fileTypeID) { return DeleteRows("FTYPID_TAG", fileTypeID); }
    CatalogResult DeleteLinksOfAssetType(int64_t assetTypeID) { return DeleteRows("ATYPID_TAG", assetTypeID); }

private:
    [[nodiscard]] std::vector<Reference> GetReferences() const override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
};
