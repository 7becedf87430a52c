// CDBFolderRootTable: the disks, shares and devices on which cataloged folders lie.
#pragma once

#include "Common/Catalog/Records/CDBFolderRec.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

#include <functional>

namespace orv {
struct Volume;
}

[[nodiscard]] CDBFolderRootRec MakeFolderRoot(const orv::Volume& volume);

class CDBFolderRootTable : public CDBRecordTable<CDBFolderRootRec, &CDBFolderRootRec::FOLD_RT_ID> {
public:
    explicit CDBFolderRootTable(CDBConnectionCore& core);

    // Adds the root and its top folder. When somebody else has just added the same root, the record becomes that one.
    CatalogResult AddFolderRoot(CDBFolderRootRec& root, int64_t& topFolderID);

    // The first live root of which this is true, else NotFound.
    CatalogResult FindRoot(const std::function<bool(const CDBFolderRootRec&)>& test, CDBFolderRootRec& root);
    CatalogResult GetRootIDsOfType(const QString& rootType, CDBIDSet& rootIDs);

    // On some file systems "a.jpg" and "A.JPG" are one file.
    [[nodiscard]] bool IgnoresCase(int64_t rootID);
};
