// CDBFolderRootTable: the disks, shares and devices on which cataloged folders lie.
#pragma once

#include "Common/Catalog/Records/CDBFolderRec.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

#include <functional>
#include <map>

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

    // For merges: disks of the other catalog that have another one's place here, by their GetDBRootPath.
    void SetMergePlaces(std::map<QString, int64_t> places) { m_mergePlaces = std::move(places); }

private:
    CatalogResult AcceptMergeRecord(CDBTableBase& source, uint32_t flags) override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;

    std::map<QString, int64_t> m_mergePlaces;
};
