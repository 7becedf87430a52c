#include "Common/Catalog/Interfaces/CDBImportInterface.h"

#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Upkeep/ImportTables.h"

CatalogResult CDBImportInterface::GetImportRootList(CollectionClass<CDBImportRootRec>& roots)
{
    return Tables().Get<CDBImportRootTable>().GetRecordList(roots);
}

CatalogResult CDBImportInterface::AddImportRoot(CDBImportRootRec& root)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBImportRootTable>().AddRecord(root);
}

CatalogResult CDBImportInterface::GetImportRecordListFromRootID(int64_t rootID, CollectionClass<CDBImportRec>& files)
{
    if (rootID < 0)
        return CatalogResult::BadArgument;
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBImportTable>().GetRecordsOfRoot(rootID, files);
}

CatalogResult CDBImportInterface::AddImportRec(CDBImportRec& file)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBImportTable>().AddRecord(file);
}

CatalogResult CDBImportInterface::DeleteImportRecs(int64_t rootID)
{
    CATALOG_TRY(CheckWritable());
    return IgnoreNotFound(Tables().Get<CDBImportTable>().DeleteRecordsOfRoot(rootID));
}

CatalogResult CDBImportInterface::InitImportOnlyNewState(int64_t rootID, std::vector<CDBImportCandidate>& candidates)
{
    if (rootID < 0)
        return CatalogResult::BadArgument;
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBImportTable>().InitImportOnlyNewState(rootID, candidates);
}
