// CVirtualFolder: how a folder entry lists and changes its children; one class for each kind of container.
//
// An entry gets its folder on the first question that needs one. Several threads may use it at once. What the
// catalog knows of the folder is kept here, too.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Records/CDBFolderRec.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Platform/Volumes.h"

#include <chrono>
#include <mutex>

class CVirtualFolder {
public:
    CVirtualFolder(CDataManager* dataManager, FolderKind kind);
    virtual ~CVirtualFolder();
    CVirtualFolder(const CVirtualFolder&) = delete;
    CVirtualFolder& operator=(const CVirtualFolder&) = delete;

    [[nodiscard]] FolderKind GetKind() const { return m_kind; }

    // Appends the children of the folder's entry. False when it was stopped or the folder can't be read.
    virtual bool EnumerateEntries(
        const DirEntryRefCountPtr& folder, CDirRefTable& children, const ListingProgress& progress, QString* error)
        = 0;
    virtual bool HasChildren(const IDirEntry& folder, bool archivesToo, bool hiddenToo);

    virtual bool CanCreateFiles(const IDirEntry& folder, QString* error);
    virtual bool CanCreateFolders(const IDirEntry& folder, QString* error);
    virtual DirEntryRefCountPtr CreateFolder(const DirEntryRefCountPtr& folder, const QString& name, QString* error);
    virtual bool IsDropTarget() const { return false; }
    virtual EntryCapabilities GetCapabilities(const IDirEntry& child) const;

    // The folder's record in the catalog; its id is 0 when there is none.
    CDBFolderRec GetFolderRecord(const IDirEntry& folder, bool create);
    virtual bool IsExcluded(const IDirEntry& folder);
    bool SetExclusionState(const IDirEntry& folder, bool excluded);
    FolderSortOrder GetSortOrder(const IDirEntry& folder);
    bool SetSortOrder(const IDirEntry& folder, FolderSortOrder order);
    orv::VolumeType GetVolumeType(const IDirEntry& folder);
    void ForgetRecord(); // and its volume

protected:
    virtual std::optional<CFolderRoots::Place> FindPlace(const IDirEntry& folder, bool create);

    CDataManager* const m_pDataManager;

private:
    const FolderKind m_kind;

    std::mutex m_lock; // guards what follows; not held while the catalog is asked
    CDBFolderRec m_record;
    std::chrono::steady_clock::time_point m_looked{}; // when there was no record
    std::optional<orv::VolumeType> m_volumeType;
};
