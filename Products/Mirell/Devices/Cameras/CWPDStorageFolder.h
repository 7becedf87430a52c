// CWPDStorageFolder: a folder on a camera or phone. People look at what is there, copy it and delete it; nothing is put
// there, and the catalog learns nothing of it: the next pictures get the same names.
#pragma once

#include "Common/Catalog/Folders/CFileFolder.h"

class CWPDStorageFolder : public CFileFolder {
public:
    explicit CWPDStorageFolder(CDataManager* dataManager)
        : CFileFolder(dataManager, FolderKind::DeviceStorage)
    {
    }
    static void Join(); // from then on entries on devices have such folders

    [[nodiscard]] bool IsFileSystem() const override { return false; }
    bool CanCreateFiles(const IDirEntry& folder, QString* error) override;
    DirEntryRefCountPtr CreateFolder(const DirEntryRefCountPtr&, const QString&, QString* error) override;
    orv::Result<> ChangeChildren(const IDirEntry& folder, std::span<const orv::ContainedChange> changes,
        const ChangeProgress& progress) override;
    bool IsDropTarget() const override { return false; }
    EntryCapabilities GetCapabilities(const IDirEntry&) const override { return {.canDelete = true, .canCopy = true}; }
    bool IsExcluded(const IDirEntry&) override { return true; }

protected:
    std::optional<CFolderRoots::Place> FindPlace(const IDirEntry&, bool) override { return {}; }
};
