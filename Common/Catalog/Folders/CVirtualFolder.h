// CVirtualFolder: how a folder entry lists and changes its children; one class for each kind of container.
//
// An entry gets its folder on the first question that needs one. Several threads may use it at once. What the
// catalog knows of the folder is kept here, too.
//
// A new kind (a camera, an online storage) is a class of its own, made by AddFolderMaker. Its files are looked at and
// read through Platform/ContainedFiles.h, changed by ChangeChildren; the entries are those that all files have.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Catalog/Records/CDBFolderRec.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/Volumes.h"

#include <chrono>
#include <functional>
#include <mutex>
#include <span>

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
    virtual QString GetChildPath(const IDirEntry& folder, const QString& name); // name: as in ContainedChange
    // All changes of one command, since an archive is written anew for each call: all of them happen or none. Folders
    // whose files go one by one answer the first failure. `progress` is asked now and then; false ends it with
    // ECANCELED.
    using ChangeProgress = std::function<bool(uint64_t done, uint64_t total)>;
    virtual orv::Result<> ChangeChildren(
        const IDirEntry& folder, std::span<const orv::ContainedChange> changes, const ChangeProgress& progress);
    // For folders of the system CFileOpEngine does all that itself.
    [[nodiscard]] virtual bool IsFileSystem() const { return true; }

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
    CDBFolderRec ReadFolderRecord(const IDirEntry& folder, bool create);

    const FolderKind m_kind;

    std::mutex m_lock; // guards what follows; not held while the catalog is asked
    CDBFolderRec m_record;
    std::chrono::steady_clock::time_point m_looked{}; // when there was no record
    std::optional<orv::VolumeType> m_volumeType;
    int m_forgotten = 0; // how often: an answer from before that is worth nothing
};

// The folder object of the entry's kind.
[[nodiscard]] std::shared_ptr<CVirtualFolder> MakeFolder(const IDirEntry& entry);

// Is asked for each folder, before the kinds of the catalog: null for entries of another kind. At the start of a
// program.
using FolderMaker = std::function<std::shared_ptr<CVirtualFolder>(const IDirEntry& entry)>;
void AddFolderMaker(FolderMaker maker);
