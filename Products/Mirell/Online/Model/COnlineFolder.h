// COnlineFolder: a folder of the online storage, for all windows and commands. What they change is changed at the
// service. Files get there, and back, by transfers: see COnlineModel::Transfer.
#pragma once

#include "Common/Catalog/Folders/CFileFolder.h"

class COnlineFolder : public CFileFolder {
public:
    explicit COnlineFolder(CDataManager* dataManager)
        : CFileFolder(dataManager, FolderKind::Online)
    {
    }
    static void Join(); // from then on entries of the storage have such folders

    [[nodiscard]] bool IsFileSystem() const override { return false; }
    bool HasChildren(const IDirEntry& folder, bool archivesToo, bool hiddenToo) override;
    bool CanCreateFiles(const IDirEntry& folder, QString* error) override;
    DirEntryRefCountPtr CreateFolder(const DirEntryRefCountPtr& folder, const QString& name, QString* error) override;
    orv::Result<> ChangeChildren(const IDirEntry& folder, std::span<const orv::ContainedChange> changes,
        const ChangeProgress& progress) override;
    EntryCapabilities GetCapabilities(const IDirEntry& child) const override;
    bool IsExcluded(const IDirEntry&) override { return true; }

protected:
    std::optional<CFolderRoots::Place> FindPlace(const IDirEntry&, bool) override { return {}; }
};
