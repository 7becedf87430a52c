// COfflineFolder: a folder on a volume that isn't mounted, as the catalog remembers it.
//
// The offline container holds an entry for each such volume, "Holidays <Unmounted [7]>", and that its folders.
#pragma once

#include "Common/Catalog/Folders/CVirtualFolder.h"

class COfflineFolder : public CVirtualFolder {
public:
    explicit COfflineFolder(CDataManager* dataManager)
        : CVirtualFolder(dataManager, FolderKind::Offline)
    {
    }

    [[nodiscard]] static DirEntryRefCountPtr GetEntry(
        CDataManager& dataManager, const CDBFolderRootRec& root, const QString& storedPath);

    bool EnumerateEntries(const DirEntryRefCountPtr& folder, CDirRefTable& children, const ListingProgress& progress,
        QString* error) override;
    bool HasChildren(const IDirEntry& folder, bool archivesToo, bool hiddenToo) override;

private:
    std::optional<CFolderRoots::Place> FindPlace(const IDirEntry& folder, bool create) override;
    bool AddFolders(const DirEntryRefCountPtr& folder, CDirRefTable& children);
};
