#include "Common/Catalog/Tables/Fields/FileTypeTables.h"

#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Utils/PathUtils.h"

using enum CatalogResult;
using FileType = CDBFileTypeRec;
using AssetType = CDBAssetTypeRec;

CDBFileTypeTable::CDBFileTypeTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "FileType", .idField = "FILE_TP_ID", .fields = {{"NAME", 'C', 40}, {"EXT_LIST", 'C', 200}}},
        {Column<FileType, &FileType::NAME>("NAME"), Column<FileType, &FileType::EXT_LIST>("EXT_LIST")})
{
}

CatalogResult CDBFileTypeTable::GetRecordList(const QString& extension, Records& types)
{
    if (extension.isEmpty())
        return CDBRecordTable::GetRecordList(types);
    const QString pattern = u'*' + extension.toLower() + u'*';
    return VisitAll("ID_ND_TAG", [&] {
        const auto extensions = Get<QString>("EXT_LIST").toLower();
        if (!extensions.isEmpty() && orv::WildcardMatch(extensions, pattern))
            AddCurrentTo(types);
    });
}

CatalogResult CDBFileTypeTable::FindByName(const QString& name, CDBFileTypeRec& type)
{
    bool found = false;
    const std::string wanted = UpperUtf8(name);
    CATALOG_TRY(VisitAll("ID_ND_TAG", [&] {
        if (!found && UpperUtf8(Get<QString>("NAME")) == wanted) {
            found = true;
            ReadRecord(type);
        }
    }));
    return found ? Success : NotFound;
}

CDBAssetTypeTable::CDBAssetTypeTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "AssetType",
            .idField = "ASST_TP_ID",
            .fields = {{"NAME", 'C', 20}, {"DESCR", 'C', 80}},
            .tags = {{"NAME_TAG", "NAME"}}},
        {Column<AssetType, &AssetType::NAME>("NAME"), Column<AssetType, &AssetType::DESCR>("DESCR")})
{
}

CDBJoinAssetTypeFileTypeTable::CDBJoinAssetTypeFileTypeTable(CDBConnectionCore& core)
    : CDBTableBase(core,
        {.name = "JoinAssetTypeFileType",
            .idField = "ID",
            .fields = {{"FILE_TP_ID", 'B'}, {"ASST_TP_ID", 'B'}},
            .tags = {{"ATYPID_TAG", "ASST_TP_ID"}, {"FTYPID_TAG", "FILE_TP_ID"}}})
{
}

CatalogResult CDBJoinAssetTypeFileTypeTable::AddRecord(int64_t fileTypeID, int64_t assetTypeID)
{
    CATALOG_TRY(Tables().Get<CDBAssetTypeTable>().CheckIDExists(assetTypeID));
    CATALOG_TRY(Tables().Get<CDBFileTypeTable>().CheckIDExists(fileTypeID));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend());
    CDBIDSet present;
    CATALOG_TRY(GetFileTypesOfAssetType(assetTypeID, present));
    return present.contains(fileTypeID) ? AlreadyExists : AddRecordDirect(fileTypeID, assetTypeID);
}

CatalogResult CDBJoinAssetTypeFileTypeTable::AddRecordDirect(int64_t fileTypeID, int64_t assetTypeID)
{
    const Unlocker unlocker(*this);
    return AppendRow([&] {
        Set("FILE_TP_ID", fileTypeID);
        Set("ASST_TP_ID", assetTypeID);
    });
}

CatalogResult CDBJoinAssetTypeFileTypeTable::DeleteLink(int64_t fileTypeID, int64_t assetTypeID)
{
    int64_t linkID = 0;
    CATALOG_TRY(VisitRows("ATYPID_TAG", assetTypeID, [&] {
        if (Get<int64_t>("FILE_TP_ID") == fileTypeID)
            linkID = CurrentID();
    }));
    return linkID ? DeleteRecordByID(linkID) : NotFound;
}

CatalogResult CDBJoinAssetTypeFileTypeTable::GetFileTypesOfAssetType(int64_t assetTypeID, CDBIDSet& fileTypeIDs)
{
    return VisitRows("ATYPID_TAG", assetTypeID, [&] { fileTypeIDs.insert(Get<int64_t>("FILE_TP_ID")); });
}

CatalogResult CDBJoinAssetTypeFileTypeTable::FindFileTypes(const std::string& filter, CDBIDSet& fileTypeIDs)
{
    xbase::Relate4 relation(Data());
    return VisitRelation(relation, filter, [&] { fileTypeIDs.insert(Get<int64_t>("FILE_TP_ID")); });
}
