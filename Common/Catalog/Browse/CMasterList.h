// CMasterList: the listings of the folders that a window shows, kept true while others work in them.
//
// Those of the folders that stay selected are kept from one browse to the next. Any thread may call everything.
#pragma once

#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Browse/CFolderEnumJob.h"
#include "Common/Catalog/Folders/CFolderWatch.h"

#include <unordered_map>

class CMasterList {
public:
    // Gets what has really changed, on the watch's thread or on that of a listing.
    CMasterList(CDataManager& dataManager, CFolderWatch::Callback changed);

    // Appends what the folders show, in place of those before. False when the job was cancelled.
    // `progress` sees what was found so far, and answers whether it still waits for something to show.
    bool List(const CBrowseParam& param, CFolderEnumJob& job, const ListingProgress& progress, CDirRefTable& listing);
    void Clear();
    [[nodiscard]] bool IsSilent(); // the disk of a folder that is shown
    [[nodiscard]] bool IsHeldAtEnd() { return m_watch.IsHeldAtEnd(); }

    void Add(const DirEntryRefCountPtr& entry);
    void Remove(const DirEntryRefCountPtr& entry);

    // Reads one folder; what goes wrong is the job's fault. False when that was cancelled. Links into drives that don't
    // answer are left out; `silent` gets their places.
    static bool ReadFolder(const DirEntryRefCountPtr& folder, CFolderEnumJob& job, const ListingProgress& progress,
        CDirRefTable& children, QStringList* silent = nullptr);
    // Links aren't followed: they may lead up again.
    [[nodiscard]] static bool IsEntered(const IDirEntry& entry, bool hiddenToo);

private:
    bool ListBelow(
        const DirEntryRefCountPtr& folder, CFolderEnumJob& job, const ListingProgress& progress, CDirRefTable& listing);
    void FolderChanged(FolderChanges changes);
    void DropBelow(const DirEntryRefCountPtr& folder, CDirRefTable& dropped); // under the lock

    const CFolderWatch::Callback m_changed;

    std::mutex m_lock; // guards what follows; not held while a disk is asked
    std::unordered_map<DirEntryRefCountPtr, CDirRefTable> m_listings;
    CDirRefTable m_selected;
    bool m_withSubfolders = false, m_hiddenToo = false;
    bool m_isListing = false;
    std::vector<FolderChanges> m_early; // came while the folders were listed

    CFolderWatch m_watch; // last
};
