// CDBFolderInterface: the folders of a catalog and the disks, shares and devices on which they lie.
//
// Paths here are those of the catalog: names below the top folder of a root, joined by backslashes ("A\B\").
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/CDBFolderRec.h"
#include "Common/Catalog/Records/CDBIDVector.h"

#include <QStringList>

#include <functional>

class CDBFolderInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;

    // Folders. `added` tells whether the last folder of the path was made by this call.
    CatalogResult GetFolderIDForPath(
        int64_t rootID, const QString& path, MissingFolders missing, bool& added, int64_t& folderID);
    CatalogResult GetChildFolderID(int64_t rootID, int64_t parentID, const QString& name, MissingFolders missing,
        bool& added, int64_t& folderID); // parent 0 and "\": the top folder of the root
    CatalogResult GetFolderInfoForPath(
        int64_t rootID, const QString& path, MissingFolders missing, bool& added, CDBFolderRec& folder);
    CatalogResult GetChildFolderInfo(int64_t rootID, int64_t parentID, const QString& name, MissingFolders missing,
        bool& added, CDBFolderRec& folder);
    CatalogResult GetFolderInfo(int64_t folderID, CDBFolderRec& folder);
    CatalogResult GetFolderPath(int64_t folderID, QString& path);
    CatalogResult AddFolder(int64_t parentID, CDBFolderRec& folder);
    CatalogResult AddFolderDirect(CDBFolderRec& folder); // with the id that it has
    CatalogResult EditFolder(CDBFolderRec& folder);
    CatalogResult DeleteFolder(int64_t folderID, bool withContents); // InUse when it isn't empty
    CatalogResult MoveFolderTree(int64_t folderID, int64_t newRootID, int64_t newParentID);
    // Gives the folder another place. What the catalog has there already stays, under names that the folder doesn't
    // have.
    CatalogResult RebindFolder(int64_t folderID, int64_t rootID, const QString& path);
    // `from` is empty afterwards. Where both have a name, that of `into` stays.
    CatalogResult MergeFolders(int64_t fromID, int64_t intoID);
    CatalogResult SetFolderExclusionState(int64_t folderID, bool exclude);

    CatalogResult GetChildList(int64_t folderID, CollectionClass<CDBFolderRec>& children);
    CatalogResult GetFolderTree(int64_t rootID, int64_t folderID, CDBFolderTree& tree); // folder 0: the whole root
    CatalogResult GetContainingFolderIDs(int64_t folderID, bool withItself, CDBIDSet& folderIDs);
    CatalogResult GetParentsFolderIDslist(int64_t folderID, std::vector<CDBFolderRec>& parents); // nearest first
    CatalogResult GetExclusionPaths(int64_t rootID, QStringList& paths);

    // Roots
    CatalogResult GetFolderRootList(CDBFolderRootList& roots);
    CatalogResult GetLocalFolderRootRecs(std::vector<CDBFolderRootRec>& roots);
    CatalogResult GetFolderRootRec(CDBFolderRootRec& root); // by its FOLD_RT_ID
    // These leave FOLD_RT_ID as it is when there is no such root.
    CatalogResult GetFolderRootByRootPath(const QString& dbRootPath, CDBFolderRootRec& root);
    CatalogResult GetFolderRootByDiscID(const QString& discID, CDBFolderRootRec& root);
    CatalogResult GetFolderRootByPnPID(const QString& deviceID, CDBFolderRootRec& root);
    CatalogResult GetPhotoDiscFolderRoot(const QString& name, CDBFolderRootRec& root);
    CatalogResult DoesRootWithNameAndTypeExist(const QString& name, const QString& rootType, bool& exists);
    CatalogResult AddFolderRoot(CDBFolderRootRec& root, int64_t& topFolderID);
    CatalogResult AddFolderRootDirect(CDBFolderRootRec& root);
    CatalogResult EditFolderRoot(CDBFolderRootRec& root);
    CatalogResult DeleteFolderRoot(int64_t rootID);

private:
    CatalogResult DissolveFolder(int64_t fromID, int64_t intoID); // all that is in it goes into the other
    CatalogResult TakeContents(int64_t fromID, int64_t intoID);   // its files
    CatalogResult FindRoot(const std::function<bool(const CDBFolderRootRec&)>& test, CDBFolderRootRec& root);
};
