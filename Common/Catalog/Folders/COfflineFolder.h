// COfflineFolder: a folder on a volume that isn't mounted, as the catalog remembers it.
//
// The offline container holds an entry for each such volume, "Holidays <Unmounted [7]>", and for each photo disc, and
// those their folders. What is written about one of its pictures stays in the catalog until the volume is back.
#pragma once

#include "Common/Catalog/Folders/CVirtualFolder.h"

class COfflineFolder : public CVirtualFolder {
public:
    explicit COfflineFolder(CDataManager* dataManager, FolderKind kind = FolderKind::Offline)
        : CVirtualFolder(dataManager, kind)
    {
    }

    [[nodiscard]] static DirEntryRefCountPtr GetEntry(
        CDataManager& dataManager, const CDBFolderRootRec& root, const QString& storedPath);

    // On a worker: what people know the unmounted volume by that it lies on, its label or the folder where it was; and
    // where it lies on the disk, once that volume is mounted again, else empty.
    [[nodiscard]] static QString FindVolumeName(const IDirEntry& entry);
    [[nodiscard]] static QString FindMountedPath(const IDirEntry& entry);

    bool EnumerateEntries(const DirEntryRefCountPtr& folder, CDirRefTable& children, const ListingProgress& progress,
        QString* error) override;
    bool HasChildren(const IDirEntry& folder, bool archivesToo, bool hiddenToo) override;

protected:
    std::optional<CFolderRoots::Place> FindPlace(const IDirEntry& folder, bool create) override;
    // Only when the catalog has answered does the folder have no others. `folderID`: its own; the container has none.
    virtual CatalogResult AddFolders(const DirEntryRefCountPtr& folder, CDirRefTable& children, int64_t& folderID);
};

// The container itself. Photo discs can be renamed in it, and deleted, which takes them out of the catalog.
class COfflineContainer : public COfflineFolder {
public:
    explicit COfflineContainer(CDataManager* dataManager)
        : COfflineFolder(dataManager)
    {
    }

    [[nodiscard]] bool IsFileSystem() const override { return false; }
    EntryCapabilities GetCapabilities(const IDirEntry& child) const override;
    orv::Result<> ChangeChildren(const IDirEntry& folder, std::span<const orv::ContainedChange> changes,
        const ChangeProgress& progress) override;

private:
    CatalogResult AddFolders(const DirEntryRefCountPtr& folder, CDirRefTable& children, int64_t& folderID) override;
};

// CPhotoDisc: a disc that was added to the catalog whole, so that its pictures are found and looked at while it lies on
// the shelf; or a folder of it. Its files are those of CDiscFiles.
class CPhotoDisc : public COfflineFolder {
public:
    explicit CPhotoDisc(CDataManager* dataManager)
        : COfflineFolder(dataManager, FolderKind::PhotoDisc)
    {
    }

    [[nodiscard]] static bool IsPhotoDiscRoot(const IDirEntry& entry); // the disc itself
    [[nodiscard]] bool IsFileSystem() const override { return false; }
    EntryCapabilities GetCapabilities(const IDirEntry&) const override { return {.canCopy = true}; }
};

// Nobody can read it now: its volume isn't mounted, or its photo disc is in no drive. Asks no disk.
[[nodiscard]] bool IsAway(const IDirEntry& entry);
