// CDBFolderTable: the tree of cataloged folders.
//
// Every root has one top folder, "\", and everything else lies below it. A folder also has an item among the assets of
// its parent, so that lists can show it. Names are compared exactly; only on file systems that ignore letter case a
// name that differs in nothing else counts as the same.
#pragma once

#include "Common/Catalog/Records/CDBFolderRec.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

#include <QStringList>

#include <map>

class CDBFolderTable : public CDBRecordTable<CDBFolderRec, &CDBFolderRec::FOLDER_ID> {
public:
    explicit CDBFolderTable(CDBConnectionCore& core);

    CatalogResult GetRootFolderID(int64_t rootID, int64_t& folderID); // made when the root has none yet
    CatalogResult AddFolder(int64_t parentID, CDBFolderRec& folder);  // AlreadyExists for a name that the parent has
    CatalogResult AddFolderDirect(CDBFolderRec& folder) { return AddRecord(folder); }

    // NotFound, and id 0, when there is none.
    CatalogResult FindChildFolder(int64_t parentID, const QString& name, int64_t& folderID);
    // `path` is relative to the top folder. Missing folders are made when `missing` says so, each with its item.
    CatalogResult GetFolderIDForPath(
        int64_t rootID, const QString& path, MissingFolders missing, bool& added, int64_t& folderID);
    // A stored path that begins with its root: "<Local\0A1B2C3D>\A\B", or "X:\A\B" in catalogs of other systems.
    CatalogResult GetFolderIDFromPath(const QString& path, MissingFolders missing, bool& added, int64_t& folderID);
    CatalogResult GetChildFolderID(
        int64_t rootID, int64_t parentID, const QString& name, MissingFolders missing, bool& added, int64_t& folderID);

    CatalogResult GetChildList(int64_t parentID, Records& children);
    CatalogResult GetFolderTree(int64_t folderID, Records& tree);          // parents first
    CatalogResult GetSubtreeFolderIDs(int64_t folderID, CDBIDVector& ids); // with the folder itself, first
    CatalogResult GetParentsFolderIDslist(int64_t folderID, std::vector<CDBFolderRec>& parents);
    CatalogResult GetFolderPath(int64_t folderID, QString& path); // "A\B\"; empty for a top folder
    CatalogResult GetExclusionPaths(int64_t folderID, QStringList& paths);
    CatalogResult FindFoldersByName(const QString& beginning, CDBIDVector& ids);
    CatalogResult GetFolderIDsOnRootType(const QString& rootType, CDBIDSet& ids);
    [[nodiscard]] bool IgnoresCase(int64_t folderID);

    CatalogResult MoveFolderTree(int64_t folderID, int64_t newRootID, int64_t newParentID);
    CatalogResult DeleteFolder(int64_t folderID, bool withChildren); // InUse when it has some; its assets stay

    // For merges: folders of the other catalog that have another name here, like those of the person. By their ids.
    void SetMergePlaces(std::map<int64_t, int64_t> places) { m_mergePlaces = std::move(places); }

private:
    [[nodiscard]] std::vector<Reference> GetReferences() const override;
    CatalogResult GetMergeOrder(CDBIDVector& ids) override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;

    std::map<int64_t, int64_t> m_mergePlaces;

    template<class Visit>
    CatalogResult WalkTree(int64_t folderID, Visit&& visit);
};
