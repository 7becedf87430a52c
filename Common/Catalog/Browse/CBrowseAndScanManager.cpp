#include "Common/Catalog/Browse/CBrowseAndScanManager.h"

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/CScanner.h"
#include "Common/Catalog/Browse/FileFacts.h"
#include "Common/Catalog/Browse/ViewLoadRequest.h"
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Model/CGroupTable.h"
#include "Common/Metadata/Fields.h"
#include "Common/Platform/Files.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Utils/ResourceLibrary.h"

#include <condition_variable>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// A listing that takes its time shows some screens meanwhile.
constexpr int FirstEntries = 1000;
constexpr auto Patience = 10ms;

bool NeedsFileFacts(int field)
{
    return field >= MDSF_FILE_SIZE && field <= MDSF_FILE_HIDDEN;
}

bool IsShown(const IDirEntry& entry, const CBrowseParam& param)
{
    return param.hiddenToo || !entry.IsHidden();
}

} // namespace

class CBrowseAndScanManager::Private {
public:
    // The listing of one folder, kept from one browse to the next.
    struct MasterListItem {
        DirEntryRefCountPtr folder;
        CDirRefTable entries;
    };

    CDataManager& dataManager;

    mutable std::mutex lock; // guards what follows
    ViewFilterCallbacks viewFilter;
    std::vector<MasterListItem> masterList;
    std::vector<FolderChanges> early; // of folders that are still being listed
    std::vector<std::weak_ptr<CFolderEnumJob>> jobs;
    BrowseListener listener; // of the last browse

    CFolderWatch watch; // these two use the rest: last
    orv::CThreadStore threads;

    explicit Private(CDataManager& data)
        : dataManager(data)
        , watch(data, [this](FolderChanges changes) { FolderChanged(std::move(changes)); })
    {
    }

    void Start(const QString& name, const std::shared_ptr<CFolderEnumJob>& job, std::function<void()> work,
        orv::ThreadPriority priority = orv::ThreadPriority::Normal)
    {
        job->BeginWork();
        threads.Start(
            name,
            [job, work = std::move(work)](auto&) {
                work();
                job->EndWork();
            },
            priority);
    }

    void Browse(const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job);
    static void ShowFirst(
        const CDirRefTable& found, const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job);
    bool ListFolders(const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job, CDirRefTable& listing);
    bool AskCatalog(const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job, CDirRefTable& listing);
    void FindOnDisk(const DirEntryRefCountPtr& folder, const CBrowseParam& param,
        const std::shared_ptr<CFolderEnumJob>& job, CDirRefTable& found);
    bool ListBelow(const DirEntryRefCountPtr& folder, const CBrowseParam& param,
        const std::shared_ptr<CFolderEnumJob>& job, CDirRefTable& listing);
    void Arrange(CDirRefTable listing, const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job);
    void Scan(const std::shared_ptr<CFolderEnumJob>& job, const CScanParam& param);
    void FolderChanged(FolderChanges changes);
    MasterListItem* FindItem(const DirEntryRefCountPtr& folder);
};

CBrowseAndScanManager::Private::MasterListItem* CBrowseAndScanManager::Private::FindItem(
    const DirEntryRefCountPtr& folder)
{
    const auto item = std::find_if(
        masterList.begin(), masterList.end(), [&](const MasterListItem& one) { return one.folder == folder; });
    return item == masterList.end() ? nullptr : &*item;
}

// ---- listing

void CBrowseAndScanManager::Private::Browse(const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job)
{
    job->SetState(CFolderEnumJob::State::Enumerating);
    CDirRefTable listing;
    if (param.kind == CBrowseParam::Kind::Folders ? ListFolders(param, job, listing) : AskCatalog(param, job, listing))
        Arrange(std::move(listing), param, job);

    ViewFilterCallbacks filter;
    {
        const std::lock_guard guard(lock);
        filter = viewFilter;
    }
    if (filter.ClearBrowsePending)
        filter.ClearBrowsePending();
    if (job->IsCancelled())
        return;
    job->SetState(CFolderEnumJob::State::Listed);
    job->Listener().Post(BrowseCompletedMsg{job});
}

// What was found first, in the wanted order as far as names tell it.
void CBrowseAndScanManager::Private::ShowFirst(
    const CDirRefTable& found, const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job)
{
    CDirRefTable first;
    for (const DirEntryRefCountPtr& entry : found)
        if (first.GetCount() < FirstEntries && IsShown(*entry, param))
            first.Add(entry);
    ListingSort byName = param.viewData.sort;
    if (byName.field != MDSF_FILE_NAME)
        byName = {};
    first.SortEntries(byName);
    job->Listener().Post(EntriesListedMsg{job, std::move(first)});
}

bool CBrowseAndScanManager::Private::ListFolders(
    const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job, CDirRefTable& listing)
{
    std::vector<MasterListItem> kept;
    {
        const std::lock_guard guard(lock);
        if (!param.reloadFolders && !param.withSubfolders)
            for (MasterListItem& item : masterList)
                if (param.entries.Find(item.folder) >= 0)
                    kept.push_back(std::move(item));
        masterList = std::move(kept);
        early.clear();
    }
    watch.Watch(param.entries); // before the listing: nothing slips through between the two

    for (const DirEntryRefCountPtr& folder : param.entries) {
        CDirRefTable children;
        bool known = false;
        {
            const std::lock_guard guard(lock);
            if (const MasterListItem* const item = FindItem(folder)) {
                children = item->entries;
                known = true;
            }
        }
        if (!known && !ListBelow(folder, param, job, children))
            return false;
        for (const DirEntryRefCountPtr& entry : children)
            if (IsShown(*entry, param))
                listing.Add(entry);
        if (!known) {
            const std::lock_guard guard(lock);
            masterList.push_back({folder, std::move(children)});
        }
    }

    std::vector<FolderChanges> missed;
    {
        const std::lock_guard guard(lock);
        missed.swap(early);
    }
    for (FolderChanges& changes : missed)
        FolderChanged(std::move(changes));
    return !job->IsCancelled();
}

bool CBrowseAndScanManager::Private::ListBelow(const DirEntryRefCountPtr& folder, const CBrowseParam& param,
    const std::shared_ptr<CFolderEnumJob>& job, CDirRefTable& listing)
{
    const int first = listing.GetCount();
    QString error;
    bool shown = first > 0;
    const auto start = std::chrono::steady_clock::now();
    const auto progress = [&](const CDirRefTable& found) {
        if (!shown && found.GetCount() >= FirstEntries && std::chrono::steady_clock::now() - start > Patience) {
            shown = true;
            ShowFirst(found, param, job);
        }
        return !job->IsCancelled();
    };
    if (!folder->EnumerateChildren(listing, progress, &error)) {
        if (job->IsCancelled())
            return false;
        const bool isThere = orv::IsFolder(folder->GetPath());
        job->SetFault(orv::Str(isThere ? 111001 : 18161).arg(folder->GetDisplayPath()));
    }
    if (!param.withSubfolders)
        return true;

    // Links aren't followed here: they may lead up again.
    for (int i = first, count = listing.GetCount(); i < count; ++i)
        if (const DirEntryRefCountPtr child = listing[i];
            child->IsFolder() && !child->IsLink() && IsShown(*child, param) && !ListBelow(child, param, job, listing))
            return false;
    return true;
}

void CBrowseAndScanManager::Private::FindOnDisk(const DirEntryRefCountPtr& folder, const CBrowseParam& param,
    const std::shared_ptr<CFolderEnumJob>& job, CDirRefTable& found)
{
    CDirRefTable children;
    folder->EnumerateChildren(children, [&](const CDirRefTable&) { return !job->IsCancelled(); });
    for (const DirEntryRefCountPtr& child : children) {
        if (job->IsCancelled())
            return;
        if (!IsShown(*child, param))
            continue;
        if (!child->IsFolder()) {
            if (CDBQueryInterface::FitsWords(child->GetName(), param.query.text))
                found.Add(child);
        } else if (!child->IsLink()) { // may lead up again
            FindOnDisk(child, param, job, found);
        }
    }
}

bool CBrowseAndScanManager::Private::AskCatalog(
    const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job, CDirRefTable& listing)
{
    {
        const std::lock_guard guard(lock);
        masterList.clear();
        early.clear();
    }
    watch.Watch({});
    bool posted = param.kind != CBrowseParam::Kind::Search;
    const CatalogResult result
        = RunCatalogQuery(dataManager, param.query, param.viewData, [&](const CDirRefTable& found) {
              listing.AppendTable(found);
              if (!posted && !found.IsEmpty()) {
                  posted = true; // something to look at while the search goes on
                  job->Listener().Post(EntriesListedMsg{job, found});
              }
              return !job->IsCancelled();
          });
    if (result != CatalogResult::Done && !job->IsCancelled())
        job->SetFault(dataManager.IsConnected() ? orv::Str(29726) : dataManager.GetConnectError());
    if (param.query.onDiskToo) {
        CDirRefTable found;
        for (const DirEntryRefCountPtr& folder : param.query.folders)
            FindOnDisk(folder, param, job, found);
        listing.MergeNew(found);
    }
    return !job->IsCancelled();
}

// Sorts and groups, and leaves the results in the job.
void CBrowseAndScanManager::Private::Arrange(
    CDirRefTable listing, const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job)
{
    const ViewDataRequest& view = param.viewData;
    const std::stop_token quit = job->GetQuitToken();
    ViewFilterCallbacks filter;
    {
        const std::lock_guard guard(lock);
        filter = viewFilter;
    }
    const bool needsFacts = NeedsFileFacts(view.sort.field) || NeedsFileFacts(view.groupProperty);
    if (needsFacts && !LoadFileFacts(listing, quit))
        return;

    if (const CMetadataHandler* const fields = dataManager.IsConnected() ? dataManager.GetMetadataHandler() : nullptr)
        if (const auto request = MakeOrderLoadRequest(*fields, view); request.fields != 0 || !request.fieldIDs.empty())
            listing.LoadRecords(dataManager, request.fields, request.fieldIDs);

    if (!listing.SortEntries(view.sort, quit))
        return;
    auto groups = std::make_shared<CGroupTable>(view.groupProperty, view.groupLevel, view.groupReverse);
    if (filter.RegroupListing)
        filter.RegroupListing(*groups, listing);
    else
        groups->AddEntries(listing);
    if (job->IsCancelled())
        return;
    if (filter.SetGroupTable)
        filter.SetGroupTable(groups);
    job->SetResults(groups->GetUniqueEntries(), groups);
}

// ---- scanning

void CBrowseAndScanManager::Private::Scan(const std::shared_ptr<CFolderEnumJob>& job, const CScanParam& param)
{
    CScanner(dataManager, job, param).Run();
}

// ---- what others do in the folders that are shown

void CBrowseAndScanManager::Private::FolderChanged(FolderChanges changes)
{
    CDirRefTable now;
    if (changes.lookAgain)
        changes.folder->EnumerateChildren(now);

    BrowseListener who;
    {
        const std::lock_guard guard(lock);
        MasterListItem* const item = FindItem(changes.folder);
        if (!item) {
            early.push_back(std::move(changes));
            return;
        }
        if (changes.lookAgain) {
            changes.added.MergeNew(now);
            CDirRefTable gone = item->entries;
            for (int i = gone.GetCount(); i-- > 0;)
                if (now.Find(gone[i]) >= 0)
                    gone.RemoveAt(i);
            changes.removed.MergeNew(gone);
        }
        // A file that was replaced whole arrives as a new one.
        const CDirRefTable added = item->entries.MergeNew(changes.added);
        for (const DirEntryRefCountPtr& entry : changes.added)
            if (!changes.lookAgain && added.Find(entry) < 0)
                changes.changed.Add(entry);
        changes.added = added;
        for (const DirEntryRefCountPtr& entry : changes.removed)
            item->entries.RemoveAt(item->entries.Find(entry));
        who = listener;
    }
    if (!changes.added.IsEmpty() || !changes.removed.IsEmpty() || !changes.changed.IsEmpty()
        || !changes.renamed.IsEmpty() || changes.isGone)
        who.Post(FolderChangedMsg{std::move(changes)});
}

// ---- the manager

CBrowseAndScanManager::CBrowseAndScanManager(CDataManager& dataManager)
    : m_pPrivate(std::make_unique<Private>(dataManager))
{
}

CBrowseAndScanManager::~CBrowseAndScanManager()
{
    CancelAll();
    m_pPrivate->threads.QuitAll(true);
}

void CBrowseAndScanManager::SetViewFilter(ViewFilterCallbacks callbacks)
{
    const std::lock_guard lock(m_pPrivate->lock);
    m_pPrivate->viewFilter = std::move(callbacks);
}

std::shared_ptr<CFolderEnumJob> CBrowseAndScanManager::Browse(const CBrowseParam& param, BrowseListener listener)
{
    CancelAll();
    auto job = std::make_shared<CFolderEnumJob>(listener);
    {
        const std::lock_guard lock(m_pPrivate->lock);
        m_pPrivate->jobs.push_back(job);
        m_pPrivate->listener = std::move(listener);
    }
    m_pPrivate->Start(u"Browse"_s, job, [manager = m_pPrivate.get(), param, job] { manager->Browse(param, job); });
    return job;
}

void CBrowseAndScanManager::Scan(const std::shared_ptr<CFolderEnumJob>& job, const CScanParam& param)
{
    if (job && !job->IsCancelled())
        m_pPrivate->Start(
            u"Scan"_s, job, [manager = m_pPrivate.get(), param, job] { manager->Scan(job, param); },
            orv::ThreadPriority::BelowNormal);
}

std::shared_ptr<CFolderEnumJob> CBrowseAndScanManager::BrowseAndScan(
    const CBrowseParam& param, const CScanParam& scan, BrowseListener listener)
{
    CancelAll();
    auto job = std::make_shared<CFolderEnumJob>(std::move(listener));
    {
        const std::lock_guard lock(m_pPrivate->lock);
        m_pPrivate->jobs.push_back(job);
    }
    m_pPrivate->Start(u"Browse and scan"_s, job, [manager = m_pPrivate.get(), param, scan, job] {
        CDirRefTable listing;
        for (const DirEntryRefCountPtr& folder : param.entries)
            if (!manager->ListBelow(folder, param, job, listing))
                return;
        job->SetResults(std::move(listing), nullptr);
        manager->Scan(job, scan);
    });
    return job;
}

void CBrowseAndScanManager::CancelAll()
{
    std::vector<std::weak_ptr<CFolderEnumJob>> jobs;
    {
        const std::lock_guard lock(m_pPrivate->lock);
        jobs.swap(m_pPrivate->jobs);
    }
    for (const auto& weak : jobs)
        if (const auto job = weak.lock())
            job->Cancel();
}

bool CBrowseAndScanManager::CancelAllAndWait()
{
    std::vector<std::shared_ptr<CFolderEnumJob>> running;
    {
        const std::lock_guard lock(m_pPrivate->lock);
        for (const auto& weak : m_pPrivate->jobs)
            if (auto job = weak.lock())
                running.push_back(std::move(job));
    }
    CancelAll();
    const auto isFree
        = [&] { return std::none_of(running.begin(), running.end(), [](const auto& job) { return job->IsInWork(); }); };
    for (int i = 0; i < 2000 && !isFree(); ++i)
        std::this_thread::sleep_for(1ms);
    return isFree();
}

bool CBrowseAndScanManager::IsBusy() const
{
    const std::lock_guard lock(m_pPrivate->lock);
    return std::any_of(m_pPrivate->jobs.begin(), m_pPrivate->jobs.end(), [](const auto& weak) {
        const auto job = weak.lock();
        return job && job->GetState() < CFolderEnumJob::State::Finished;
    });
}

bool CBrowseAndScanManager::BrowseEntry(
    const DirEntryRefCountPtr& folder, CDirRefTable& entries, bool withSubfolders, const std::stop_token& quit)
{
    if (!folder || !folder->IsFolder())
        return false;
    const int first = entries.GetCount();
    folder->EnumerateChildren(entries, [&](const CDirRefTable&) { return !quit.stop_requested(); });
    if (withSubfolders)
        for (int i = first, count = entries.GetCount(); i < count && !quit.stop_requested(); ++i)
            if (const DirEntryRefCountPtr child = entries[i]; child->IsFolder() && !child->IsLink())
                BrowseEntry(child, entries, true, quit);
    return !quit.stop_requested();
}

bool CBrowseAndScanManager::BrowsePath(CDataManager& dataManager, const QString& path, CDirRefTable& entries,
    bool withSubfolders, const std::stop_token& quit)
{
    return BrowseEntry(dataManager.GetEntryForPath(path), entries, withSubfolders, quit);
}

void CBrowseAndScanManager::AddToMasterList(const DirEntryRefCountPtr& entry)
{
    const std::lock_guard lock(m_pPrivate->lock);
    if (auto* const item = m_pPrivate->FindItem(entry->GetParent()))
        item->entries.MergeNew(CDirRefTable({entry}));
}

void CBrowseAndScanManager::RemoveFromMasterList(const DirEntryRefCountPtr& entry)
{
    const std::lock_guard lock(m_pPrivate->lock);
    for (auto& item : m_pPrivate->masterList)
        item.entries.RemoveAt(item.entries.Find(entry));
}
