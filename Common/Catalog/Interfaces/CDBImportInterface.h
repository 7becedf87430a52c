// CDBImportInterface: from where pictures were imported, and which.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/CollectionClass.h"
#include "Common/Catalog/Records/UpkeepRecords.h"

#include <vector>

class CDBImportInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;

    CatalogResult GetImportRootList(CollectionClass<CDBImportRootRec>& roots);
    CatalogResult AddImportRoot(CDBImportRootRec& root);

    // These need a catalog that may be written.
    CatalogResult GetImportRecordListFromRootID(int64_t rootID, CollectionClass<CDBImportRec>& files);
    CatalogResult AddImportRec(CDBImportRec& file); // a file may be there several times
    CatalogResult DeleteImportRecs(int64_t rootID); // of all files from there
    // Marks those that were imported from there before and haven't changed since.
    CatalogResult InitImportOnlyNewState(int64_t rootID, std::vector<CDBImportCandidate>& candidates);
};
