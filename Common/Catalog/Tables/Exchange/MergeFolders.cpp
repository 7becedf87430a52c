// The folders of another catalog. The same disk is the same wherever it is mounted, and so are its folders.
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"

using enum CatalogResult;

// One without folders was never finished.
CatalogResult CDBFolderRootTable::AcceptMergeRecord(CDBTableBase& source, uint32_t)
{
    int64_t topFolderID = 0;
    const auto found
        = TablesOf(source).Get<CDBFolderTable>().GetRootFolderID(Of<int64_t>(source, "FOLD_RT_ID"), topFolderID);
    return found == NotFound ? NoSuchRecord : found;
}

CatalogResult CDBFolderRootTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    const QString path = Of<QString>(source, "DB_RT_PATH");
    if (const auto place = m_mergePlaces.find(path); place != m_mergePlaces.end()) {
        id = place->second;
        return Success;
    }
    CDBFolderRootRec root;
    CATALOG_TRY(IgnoreNotFound(FindRoot(
        [&](const CDBFolderRootRec& ours) { return ours.GetDBRootPath().compare(path, Qt::CaseInsensitive) == 0; },
        root)));
    id = root.FOLD_RT_ID;
    return Success;
}

auto CDBFolderTable::GetReferences() const -> std::vector<Reference>
{
    return {{"FOLD_RT_ID", &Tables().Get<CDBFolderRootTable>()}, {"PRNT_ID", &Tables().Get<CDBFolderTable>()}};
}

CatalogResult CDBFolderTable::GetMergeOrder(CDBIDVector& ids)
{
    CDBIDVector tops;
    CATALOG_TRY(VisitRows("PRID_TAG", 0, [&] { tops.Add(CurrentID()); }));
    for (const int64_t top : tops)
        CATALOG_TRY(GetSubtreeFolderIDs(top, ids));
    return Success;
}

CatalogResult CDBFolderTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    if (const auto place = m_mergePlaces.find(Of<int64_t>(source, "FOLDER_ID")); place != m_mergePlaces.end()) {
        id = place->second;
        return Success;
    }
    const int64_t parentID = Translated(source, "PRNT_ID");
    return parentID == 0 ? GetRootFolderID(Translated(source, "FOLD_RT_ID"), id)
                         : IgnoreNotFound(FindChildFolder(parentID, Of<QString>(source, "NAME"), id));
}
