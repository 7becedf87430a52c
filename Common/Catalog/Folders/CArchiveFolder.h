// CArchiveFolder: an archive as a folder, or a folder in an archive. ZIP files can be changed, the others be read.
#pragma once

#include "Common/Catalog/Folders/CFileFolder.h"

class CArchiveFolder : public CFileFolder {
public:
    // FolderKind::PrivateArchive: of the private folder, about which the catalog learns nothing.
    CArchiveFolder(CDataManager* dataManager, FolderKind kind)
        : CFileFolder(dataManager, kind)
    {
    }

    [[nodiscard]] bool IsFileSystem() const override { return false; }
    bool CanCreateFiles(const IDirEntry& folder, QString* error) override;
    DirEntryRefCountPtr CreateFolder(const DirEntryRefCountPtr& folder, const QString& name, QString* error) override;
    orv::Result<> ChangeChildren(const IDirEntry& folder, std::span<const orv::ContainedChange> changes,
        const ChangeProgress& progress) override;
    EntryCapabilities GetCapabilities(const IDirEntry& child) const override;
    bool IsExcluded(const IDirEntry& folder) override;
};

// The archive that holds the entry, or that it is; empty: none.
[[nodiscard]] QString GetArchivePath(const IDirEntry& folder);
