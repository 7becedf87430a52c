#include "Common/Catalog/Browse/CMasterList.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Folders/CFileFolder.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"

#include <QSet>

#include <algorithm>

namespace {

// Links into drives that don't answer are left out, so that the others needn't wait.
bool Enumerate(const DirEntryRefCountPtr& folder, CDirRefTable& children, const ListingProgress& progress,
    QString* error, QStringList& silent)
{
    const auto files = folder->GetFolderKind() == FolderKind::FileSystem && !folder->IsLink()
        ? std::dynamic_pointer_cast<CFileFolder>(folder->GetFolder())
        : nullptr;
    return files ? files->EnumerateAnswering(folder, children, progress, error, &silent)
                 : folder->EnumerateChildren(children, progress, error);
}

bool HasLostDrive(const IDirEntry& folder)
{
    CFolderRoots* const roots = folder.GetDataManager()->GetFolderRoots();
    return roots && roots->HasLostDriveOf(folder.GetPath());
}

// A watch couldn't tell what happened.
void CompareWithDisk(const CDirRefTable& known, FolderChanges& changes, QStringList& silent)
{
    CDirRefTable now;
    if (!Enumerate(changes.folder, now, {}, nullptr, silent))
        return;
    CDirRefTable gone = known;
    gone.RemoveEntries(now);
    if (!silent.isEmpty())
        gone = gone.Filter([](const IDirEntry& entry) { return !entry.IsLink(); });
    for (const DirEntryRefCountPtr& entry : gone)
        entry->Exists(true);
    changes.removed.MergeNew(gone);

    CDirRefTable written;
    for (const DirEntryRefCountPtr& entry : now)
        if (auto& file = static_cast<CDirEntry&>(*entry); file.HasFileInfo() && !file.IsFolder())
            if (const auto info = orv::GetFileInfo(file.GetPath()); info && file.SetFileInfo(*info))
                written.Add(entry);
    changes.changed.MergeNew(written);
    now.RemoveEntries(known);
    changes.added.MergeNew(now);
}

} // namespace

CMasterList::CMasterList(CDataManager& dataManager, CFolderWatch::Callback changed)
    : m_changed(std::move(changed))
    , m_watch(dataManager, [this](FolderChanges changes) { FolderChanged(std::move(changes)); })
{
}

bool CMasterList::IsEntered(const IDirEntry& entry, bool hiddenToo)
{
    return entry.IsFolder() && !entry.IsLink()
        && (hiddenToo ? !IsSpecialFolderName(entry.GetName()) : !entry.IsHidden());
}

bool CMasterList::ReadFolder(const DirEntryRefCountPtr& folder, CFolderEnumJob& job, const ListingProgress& progress,
    CDirRefTable& children, QStringList* silent)
{
    QStringList places;
    const auto goesOn = [&](const CDirRefTable& found) {
        if (progress)
            progress(found);
        return !job.IsCancelled();
    };
    QString error;
    if (Enumerate(folder, children, goesOn, &error, silent ? *silent : places))
        job.AddListedFolder(folder);
    else if (!job.IsCancelled() && folder->IsArchive())
        job.SetFault(orv::Str(227005, "“%1” can't be opened: %2.").arg(folder->GetDisplayName(), error));
    else if (!job.IsCancelled()
        && (folder->GetFolderKind() == FolderKind::DeviceStorage || folder->GetFolderKind() == FolderKind::Online
            || (folder->IsOnUnmountedVolume() && !error.isEmpty())))
        job.SetFault(error); // it says what to do
    else if (!job.IsCancelled() && !orv::IsFolder(folder->GetPath()) && HasLostDrive(*folder))
        job.SetFault(orv::Str(111003, "“%1” lies on a drive that isn't connected.").arg(folder->GetDisplayName()));
    else if (!job.IsCancelled())
        job.SetFault(orv::Str(orv::IsFolder(folder->GetPath()) ? orv::TextId(111001, "The folder “%1” can't be read.")
                                                               : orv::TextId(18161, "The folder “%1” can't be opened."))
                         .arg(folder->GetDisplayPath()));
    return !job.IsCancelled();
}

bool CMasterList::List(
    const CBrowseParam& param, CFolderEnumJob& job, const ListingProgress& progress, CDirRefTable& listing)
{
    CDirRefTable folders; // entries hang on the folder in which they really lie
    for (const DirEntryRefCountPtr& folder : param.entries) {
        const DirEntryRefCountPtr target = folder->Exists() && folder->IsLink() ? folder->GetLinkTarget(true) : nullptr;
        folders.MergeNew(CDirRefTable({target ? target : folder}));
    }
    decltype(m_listings) old; // let go after the lock
    bool beginsWithKept = false;
    {
        const std::lock_guard lock(m_lock);
        if (job.IsCancelled())
            return false;
        old.swap(m_listings);
        if (!param.reloadFolders && !m_isListing)
            for (const DirEntryRefCountPtr& folder : folders)
                if (auto kept = old.extract(folder))
                    m_listings.insert(std::move(kept));
        m_selected = folders;
        m_withSubfolders = param.withSubfolders;
        m_hiddenToo = param.hiddenToo;
        m_isListing = true;
        m_early.clear();
        beginsWithKept = m_listings.contains(folders.GetAt(0));
    }
    // The kernel needs 50 ms to watch a folder of 100,000, and lets nobody open it meanwhile. So the first entries are
    // read before, only to be shown; the listing reads them again.
    CDirRefTable first;
    QStringList silent;
    if (progress && !beginsWithKept && !folders.IsEmpty() && !folders[0]->IsOnUnmountedVolume())
        Enumerate(
            folders[0], first, [&](const CDirRefTable& found) { return progress(found) && !job.IsCancelled(); },
            nullptr, silent);
    if (job.IsCancelled())
        return false;
    m_watch.Watch(folders); // before the listing: nothing slips through between the two

    for (const DirEntryRefCountPtr& folder : folders)
        if (!ListBelow(folder, job, progress, listing))
            return false;

    std::vector<FolderChanges> missed;
    {
        const std::lock_guard lock(m_lock);
        if (job.IsCancelled())
            return false;
        m_isListing = false;
        missed.swap(m_early);
    }
    for (FolderChanges& changes : missed)
        FolderChanged(std::move(changes));
    return true;
}

bool CMasterList::ListBelow(
    const DirEntryRefCountPtr& folder, CFolderEnumJob& job, const ListingProgress& progress, CDirRefTable& listing)
{
    std::unique_lock lock(m_lock);
    const auto known = m_listings.find(folder);
    CDirRefTable children = known == m_listings.end() ? CDirRefTable() : known->second;
    if (children.IsEmpty()) { // or couldn't be read last time
        lock.unlock();
        QStringList silent;
        if (!ReadFolder(folder, job, progress, children, &silent))
            return false;
        if (!silent.isEmpty())
            m_watch.LookAgainOnceAnswered(folder, silent);
        children = CDirRefTable().MergeNew(children); // others may rename a file that was read, which then comes again
        lock.lock();
        if (job.IsCancelled())
            return false;
        m_listings[folder] = children;
    }
    const bool withSubfolders = m_withSubfolders, hiddenToo = m_hiddenToo;
    const CDirRefTable selected = m_selected;
    lock.unlock();

    for (const DirEntryRefCountPtr& entry : children)
        if (hiddenToo || !entry->IsHidden())
            listing.Add(entry);
    if (withSubfolders)
        for (const DirEntryRefCountPtr& child : children)
            if (IsEntered(*child, hiddenToo) && selected.Find(child) < 0) {
                m_watch.Add(child);
                if (!ListBelow(child, job, {}, listing))
                    return false;
                if (progress)
                    progress(listing);
            }
    return true;
}

void CMasterList::Clear()
{
    decltype(m_listings) old;
    {
        const std::lock_guard lock(m_lock);
        old.swap(m_listings);
        m_early.clear();
        m_isListing = false;
    }
    m_watch.Watch({});
}

bool CMasterList::IsSilent()
{
    std::unique_lock lock(m_lock);
    const CDirRefTable folders = m_selected;
    lock.unlock();
    return std::ranges::any_of(folders, [](const auto& folder) { return !orv::AnswersSoon(folder->GetPath()); });
}

void CMasterList::Add(const DirEntryRefCountPtr& entry)
{
    const std::lock_guard lock(m_lock);
    if (const auto listing = m_listings.find(GetShownParent(*entry));
        listing != m_listings.end() && listing->second.Find(entry) < 0)
        listing->second.Add(entry);
}

void CMasterList::Remove(const DirEntryRefCountPtr& entry)
{
    const std::lock_guard lock(m_lock);
    for (auto& [folder, listing] : m_listings) // it may have another parent by now
        listing.RemoveAt(listing.Find(entry));
}

void CMasterList::DropBelow(const DirEntryRefCountPtr& folder, CDirRefTable& dropped)
{
    if (m_selected.Find(folder) >= 0)
        return;
    if (const auto listing = m_listings.extract(folder)) {
        m_watch.Remove(folder);
        dropped.AppendTable(listing.mapped());
        for (const DirEntryRefCountPtr& child : listing.mapped())
            DropBelow(child, dropped);
    }
}

void CMasterList::FolderChanged(FolderChanges changes)
{
    std::unique_lock lock(m_lock);
    if (m_isListing) {
        m_early.push_back(std::move(changes));
        return;
    }
    auto found = m_listings.find(changes.folder);
    if (changes.lookAgain && found != m_listings.end()) {
        const CDirRefTable known = found->second;
        lock.unlock();
        QStringList silent;
        CompareWithDisk(known, changes, silent);
        if (!silent.isEmpty())
            m_watch.LookAgainOnceAnswered(changes.folder, silent);
        lock.lock();
        found = m_listings.find(changes.folder);
    }
    if (found == m_listings.end())
        return;

    CDirRefTable& listing = found->second;
    CDirRefTable left = changes.removed; // and what we moved or replaced ourselves
    for (const DirEntryRefCountPtr& entry : listing)
        if (entry->GetParent() != changes.folder || !entry->Exists())
            left.Add(entry);
    listing.RemoveEntries(changes.isGone ? CDirRefTable(listing) : left);
    CDirRefTable replaced = changes.added; // a file that was written whole arrives as a new one
    changes.added = listing.MergeNew(changes.added);
    replaced.RemoveEntries(changes.added);
    changes.changed.MergeNew(replaced);
    // One that was renamed while the folder was read may be missing, or have got another entry by its new name.
    changes.added.MergeNew(listing.MergeNew(changes.renamed));
    QSet<QString> newNames;
    for (const DirEntryRefCountPtr& entry : changes.renamed)
        newNames.insert(entry->GetName());
    if (!newNames.isEmpty()) {
        CDirRefTable doubles
            = listing.Filter([&](const IDirEntry& entry) { return newNames.contains(entry.GetName()); });
        doubles.RemoveEntries(changes.renamed);
        listing.RemoveEntries(doubles);
        changes.removed.AppendTable(doubles);
    }
    changes.isGone = changes.isGone && m_selected.Find(changes.folder) >= 0; // else the folder above tells

    CDirRefTable below;
    for (const DirEntryRefCountPtr& entry : changes.removed)
        DropBelow(entry, below);
    changes.removed.AppendTable(below);
    const bool withSubfolders = m_withSubfolders, hiddenToo = m_hiddenToo;
    lock.unlock();

    below.RemoveAll();
    CFolderEnumJob job;
    for (const CDirRefTable* const arrived : {&changes.added, &replaced})
        for (const DirEntryRefCountPtr& entry : *arrived)
            if (withSubfolders && IsEntered(*entry, hiddenToo) && m_watch.Add(entry))
                ListBelow(entry, job, {}, below);
    changes.added.AppendTable(below);
    changes.lookAgain = false;
    if (!changes.IsEmpty())
        m_changed(std::move(changes));
}
