#include "Common/Catalog/Browse/CBrowseAndScanManager.h"

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/CMasterList.h"
#include "Common/Catalog/Browse/CScanner.h"
#include "Common/Catalog/Browse/CScanPause.h"
#include "Common/Catalog/Browse/FileFacts.h"
#include "Common/Catalog/Browse/IFaceWork.h"
#include "Common/Catalog/Browse/ViewLoadRequest.h"
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CGroupTable.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Metadata/Fields.h"
#include "Common/Platform/Files.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/LeftThreads.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// A listing that takes its time shows some screens meanwhile.
constexpr int FirstEntries = 1000;
constexpr auto Patience = 60ms, PatienceWithCatalog = 200ms;

bool IsShown(const IDirEntry& entry, const CBrowseParam& param)
{
    return param.hiddenToo || !entry.IsHidden();
}

// Where a person has put the pictures in the category or collection that is shown.
void LoadPlaces(const CDatabaseAccess& database, const CBrowseParam& param, const CDirRefTable& listing)
{
    const ListingSort::Manual manual = param.viewData.sort.manual;
    const bool isCategory = manual == ListingSort::Manual::Category;
    const std::vector<int64_t>& ids = isCategory ? param.query.categories : param.query.collections;
    if ((!isCategory && manual != ListingSort::Manual::Collection) || ids.empty())
        return;
    const auto places = ReadPlaces(database, manual, ids[0]).value_or(std::unordered_map<int64_t, int>());
    if (CReadWhileWanted::IsOver())
        return;
    for (const DirEntryRefCountPtr& entry : listing) {
        const auto found = places.find(entry->GetAssetID(LoadMode::Loaded));
        const int place = found != places.end() && found->second > 0 ? found->second : -1;
        if (isCategory)
            entry->SetCategorySortOrder(place, ids[0], StoreMode::Record);
        else
            entry->SetCollectionSortOrder(place, ids[0], StoreMode::Record);
    }
}

// What the catalog is to get of a tree.
bool ListForCatalog(
    const DirEntryRefCountPtr& folder, const CBrowseParam& param, CFolderEnumJob& job, CDirRefTable& listing)
{
    const CReadWhileWanted reading(job.GetQuitToken());
    CDirRefTable children;
    if (!CMasterList::ReadFolder(folder, job, {}, children))
        return false;
    for (const DirEntryRefCountPtr& child : children) {
        const bool isWanted = !param.onlyMedia || child->IsFolder() || child->IsImage() || child->IsMedia();
        if (isWanted && IsShown(*child, param))
            listing.Add(child);
        const bool isEntered = (param.withSubfolders && CMasterList::IsEntered(*child, param.hiddenToo))
            || (param.archivesToo && child->IsArchive() && IsShown(*child, param));
        if (isEntered && !child->IsExcluded() && !ListForCatalog(child, param, job, listing))
            return false;
    }
    return true;
}

} // namespace

class CBrowseAndScanManager::Private {
public:
    CDataManager& dataManager;

    mutable std::mutex lock; // guards what follows
    ViewFilterCallbacks viewFilter;
    std::vector<std::weak_ptr<CFolderEnumJob>> jobs;

    // Of the last browse.
    std::shared_ptr<CFolderEnumJob> shown;
    std::optional<CScanParam> shownScan; // once it is scanned, the catalog follows what happens in its folders
    CDirRefTable written, removed;       // since
    bool isFollowing = false;

    const std::shared_ptr<int> inUse = std::make_shared<int>(); // each worker has it, too

    orv::CThreadStore threads; // these two use the rest: last
    CMasterList masterList;

    explicit Private(CDataManager& data)
        : dataManager(data)
        , masterList(data, [this](FolderChanges changes) { FolderChanged(std::move(changes)); })
    {
    }

    std::shared_ptr<CFolderEnumJob> AddJob(BrowseListener listener)
    {
        auto job = std::make_shared<CFolderEnumJob>(std::move(listener));
        const std::lock_guard guard(lock);
        std::erase_if(jobs, [](const auto& weak) { return weak.expired(); });
        jobs.push_back(job);
        return job;
    }

    void Start(const QString& name, const std::shared_ptr<CFolderEnumJob>& job, std::function<void()> work,
        orv::ThreadPriority priority = orv::ThreadPriority::Normal)
    {
        job->BeginWork();
        threads.Start(
            name,
            [job, work = std::move(work), use = inUse](auto&) {
                work();
                job->EndWork();
            },
            priority);
    }

    // By a disk that no longer answers. Asked once they were told to stop: others do that in a moment.
    [[nodiscard]] bool AreWorkersHeld()
    {
        for (int i = 1; inUse.use_count() > 1; ++i) {
            std::this_thread::sleep_for(10ms);
            if (i % 30 == 0 && !masterList.IsSilent())
                return false;
            if (i == 60) // a busy machine may answer late once
                return true;
        }
        return false;
    }

    void Browse(const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job);
    static void ShowFirst(
        const CDirRefTable& found, const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job);
    bool ListFolders(const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job, CDirRefTable& listing);
    bool AskCatalog(const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job, CDirRefTable& listing);
    void FindOnDisk(const DirEntryRefCountPtr& folder, const CBrowseParam& param,
        const std::shared_ptr<CFolderEnumJob>& job, CDirRefTable& found);
    void Arrange(CDirRefTable listing, const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job);
    void Scan(const std::shared_ptr<CFolderEnumJob>& job, const CScanParam& param);
    void FolderChanged(FolderChanges changes);
    void StartFollowing(); // under the lock
    void Follow(const std::shared_ptr<CFolderEnumJob>& job, const CScanParam& param);
};

// ---- listing

void CBrowseAndScanManager::Private::Browse(const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job)
{
    const CFaceWorkPause pause(dataManager.GetFaceWork());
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
        byName = {.archivesFirst = byName.archivesFirst};
    first.SortEntries(byName);
    job->Listener().Post(EntriesListedMsg{job, std::move(first)});
}

bool CBrowseAndScanManager::Private::ListFolders(
    const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job, CDirRefTable& listing)
{
    bool isShown = false;
    const auto start = std::chrono::steady_clock::now();
    const auto progress = [&](const CDirRefTable& found) {
        if (!isShown && found.GetCount() >= FirstEntries && std::chrono::steady_clock::now() - start > Patience) {
            isShown = true;
            ShowFirst(found, param, job);
        }
        return !isShown;
    };
    return masterList.List(param, *job, progress, listing);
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
        } else if (CMasterList::IsEntered(*child, param.hiddenToo)) {
            FindOnDisk(child, param, job, found);
        }
    }
}

bool CBrowseAndScanManager::Private::AskCatalog(
    const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job, CDirRefTable& listing)
{
    masterList.Clear();
    const CReadWhileWanted reading(job->GetQuitToken());
    bool posted = false;
    const auto start = std::chrono::steady_clock::now();
    const CatalogResult result
        = RunCatalogQuery(dataManager, param.query, param.viewData, [&](const CDirRefTable& found) {
              listing.AppendTable(found);
              if (!posted && !listing.IsEmpty()
                  && (param.kind == CBrowseParam::Kind::Search
                      || std::chrono::steady_clock::now() - start > PatienceWithCatalog)) {
                  posted = true; // something to look at while the search goes on
                  ShowFirst(listing, param, job);
              }
              return !job->IsCancelled();
          });
    if (result != CatalogResult::Done && !job->IsCancelled())
        job->SetFault(dataManager.IsConnected() ? orv::Str(29726, "MirellDesk couldn't connect to the catalog.")
                                                : dataManager.GetConnectError());
    if (param.query.onDiskToo) {
        CDirRefTable found;
        for (const DirEntryRefCountPtr& folder : param.query.folders)
            FindOnDisk(folder, param, job, found);
        listing.MergeNew(KeepWhatCatalogAllows(dataManager, param.query, found, listing));
    }
    return !job->IsCancelled();
}

// Sorts and groups, and leaves the results in the job.
void CBrowseAndScanManager::Private::Arrange(
    CDirRefTable listing, const CBrowseParam& param, const std::shared_ptr<CFolderEnumJob>& job)
{
    const ViewDataRequest& view = param.viewData;
    const std::stop_token quit = job->GetQuitToken();
    const CReadWhileWanted reading(quit);
    const CCatalogAnswers answers;
    ViewFilterCallbacks filter;
    {
        const std::lock_guard guard(lock);
        filter = viewFilter;
    }
    if (OrderNeedsFileFacts(view) && !LoadFileFacts(listing, quit))
        return;

    if (const CMetadataHandler* const fields = dataManager.IsConnected() ? dataManager.GetMetadataHandler() : nullptr)
        if (const auto request = MakeOrderLoadRequest(*fields, view); request.fields != 0 || !request.fieldIDs.empty())
            LoadRecordsInParts(dataManager, listing, request, quit);
    LoadValuesBesideRecords(listing, {view.sort.field, view.groupProperty}, quit);
    if (dataManager.IsConnected())
        LoadPlaces(*dataManager.GetDatabase(), param, listing);

    if (!listing.SortEntries(view.sort, quit))
        return;
    if (view.sort.manual != ListingSort::Manual::None)
        job->SetWholeOrder(listing);
    auto groups = std::make_shared<CGroupTable>(view.groupProperty, view.groupLevel, view.groupReverse);
    if (filter.RegroupListing)
        filter.RegroupListing(*groups, listing);
    else
        groups->AddEntries(listing);
    if (job->IsCancelled())
        return;
    if (!answers.AreComplete() && dataManager.IsConnected()) // rated pictures may stand under "Not rated"
        job->SetFault(orv::Str(29726, "MirellDesk couldn't connect to the catalog."));
    static_cast<void>(groups->GetViewableEntries()); // here, and not on the window's thread
    if (filter.SetGroupTable)
        filter.SetGroupTable(groups);
    CDirRefTable toScan = groups->GetUniqueEntries();
    if (filter.FindDoubtful && param.kind == CBrowseParam::Kind::Folders)
        toScan.MergeNew(filter.FindDoubtful(listing));
    job->SetResults(std::move(toScan), groups);
}

// ---- scanning

void CBrowseAndScanManager::Private::Scan(const std::shared_ptr<CFolderEnumJob>& job, const CScanParam& param)
{
    CScanner(dataManager, job, param).Run();
    job->SetState(CFolderEnumJob::State::Finished); // also when only the scan was cancelled
}

// ---- what others do in the folders that are shown

void CBrowseAndScanManager::Private::FolderChanged(FolderChanges changes)
{
    // First of all: others may have exchanged names, and what the windows then store in the records would hide that
    // they are about other files.
    CDirRefTable changed = changes.changed;
    changed.MergeNew(changes.exchanged);
    if (!changed.IsEmpty() && dataManager.IsConnected()) {
        CDirRefTable files = changed;
        files.AppendTable(changes.added);
        bool areOfOthers = false;
        if (const CScanPause::CStep step(files);
            step && files.LoadRecords(dataManager, AssetField::SIZE | AssetField::FTMODIFIED | AssetField::FTCREATED)) {
            AdoptRecords(files);
            areOfOthers = true;
        }
        changed.IntersectWith(files);
        if (areOfOthers)
            SetApartFromOthers(changed, Others::MayBeThese);
    }
    const std::lock_guard guard(lock);
    if (!shown)
        return;
    written.MergeNew(changes.added);
    written.MergeNew(changes.changed);
    written.MergeNew(changes.exchanged);
    removed.MergeNew(changes.removed);
    StartFollowing();
    shown->Listener().Post(FolderChangedMsg{std::move(changes)});
}

void CBrowseAndScanManager::Private::StartFollowing()
{
    if (isFollowing || !shownScan || shown->IsCancelled() || (written.IsEmpty() && removed.IsEmpty()))
        return;
    isFollowing = true;
    Start(
        u"Scan changes"_s, shown, [this, job = shown, param = *shownScan] { Follow(job, param); },
        orv::ThreadPriority::BelowNormal);
}

void CBrowseAndScanManager::Private::Follow(const std::shared_ptr<CFolderEnumJob>& job, const CScanParam& param)
{
    std::this_thread::sleep_for(20ms); // a move between two folders is told twice
    std::unique_lock guard(lock);
    if (job == shown) {
        const CDirRefTable came = std::exchange(written, {}), went = std::exchange(removed, {});
        guard.unlock();
        CScanner(dataManager, job, param).Update(came, went);
        guard.lock();
    }
    isFollowing = false;
    StartFollowing();
}

// ---- the manager

CBrowseAndScanManager::CBrowseAndScanManager(CDataManager& dataManager)
    : m_pPrivate(std::make_unique<Private>(dataManager))
{
}

CBrowseAndScanManager::~CBrowseAndScanManager()
{
    CancelAll();
    m_pPrivate->threads.QuitAll(false);
    if (!m_pPrivate->AreWorkersHeld())
        m_pPrivate->threads.QuitAll(true);
    if (m_pPrivate->inUse.use_count() > 1 || m_pPrivate->masterList.IsHeldAtEnd()) { // they are left running
        m_pPrivate->masterList.Clear();
        orv::LeaveThread(std::move(m_pPrivate));
    }
}

void CBrowseAndScanManager::SetViewFilter(ViewFilterCallbacks callbacks)
{
    const std::lock_guard lock(m_pPrivate->lock);
    m_pPrivate->viewFilter = std::move(callbacks);
}

std::shared_ptr<CFolderEnumJob> CBrowseAndScanManager::Browse(const CBrowseParam& param, BrowseListener listener)
{
    auto job = m_pPrivate->AddJob(std::move(listener));
    auto before = job; // cancelled and let go after the lock
    {
        const std::lock_guard lock(m_pPrivate->lock);
        m_pPrivate->shown.swap(before);
        m_pPrivate->shownScan.reset();
        m_pPrivate->written.RemoveAll();
        m_pPrivate->removed.RemoveAll();
    }
    if (before)
        before->Cancel(); // what a person has read again goes on
    m_pPrivate->Start(u"Browse"_s, job, [manager = m_pPrivate.get(), param, job] { manager->Browse(param, job); });
    return job;
}

void CBrowseAndScanManager::Scan(const std::shared_ptr<CFolderEnumJob>& job, const CScanParam& param)
{
    if (!job || job->IsCancelled())
        return;
    m_pPrivate->Start(
        u"Scan"_s, job, [manager = m_pPrivate.get(), param, job] { manager->Scan(job, param); },
        orv::ThreadPriority::BelowNormal);
    const std::lock_guard lock(m_pPrivate->lock);
    if (job == m_pPrivate->shown) {
        m_pPrivate->shownScan = param;
        m_pPrivate->shownScan->refresh = false;
        m_pPrivate->StartFollowing();
    }
}

// With what lies in chosen folders, as if they were opened.
std::shared_ptr<CFolderEnumJob> CBrowseAndScanManager::StartScan(
    const CDirRefTable& entries, const CScanParam& param, BrowseListener listener)
{
    auto job = m_pPrivate->AddJob(std::move(listener));
    const auto scan = [manager = m_pPrivate.get(), entries, param, job] {
        CDirRefTable all = entries;
        for (const DirEntryRefCountPtr& entry : entries) {
            const DirEntryRefCountPtr folder = entry->IsLink() ? entry->GetLinkTarget(true) : entry;
            if (folder && CMasterList::IsEntered(*folder, true) && !ListForCatalog(folder, {}, *job, all))
                return;
        }
        job->SetResults(std::move(all), nullptr);
        manager->Scan(job, param);
    };
    m_pPrivate->Start(u"Scan"_s, job, scan, orv::ThreadPriority::BelowNormal);
    return job;
}

bool CBrowseAndScanManager::ScanEntries(
    CDataManager& dataManager, const CDirRefTable& entries, const CScanParam& param, const std::stop_token& quit)
{
    const auto job = std::make_shared<CFolderEnumJob>();
    const std::stop_callback cancel(quit, [&] { job->Cancel(); });
    job->SetResults(entries, nullptr);
    CScanner(dataManager, job, param).Run();
    return !job->IsCancelled() && job->GetFault().isEmpty();
}

std::shared_ptr<CFolderEnumJob> CBrowseAndScanManager::BrowseAndScan(
    const std::vector<CBrowseParam>& folders, const CScanParam& scan, BrowseListener listener)
{
    std::unique_lock lock(m_pPrivate->lock);
    const std::shared_ptr<CFolderEnumJob> shown = m_pPrivate->shown;
    lock.unlock();
    if (shown)
        shown->Cancel(); // what a person has read again goes on
    auto job = m_pPrivate->AddJob(std::move(listener));
    m_pPrivate->Start(u"Browse and scan"_s, job, [manager = m_pPrivate.get(), folders, scan, job] {
        CDirRefTable listing;
        for (const CBrowseParam& param : folders)
            for (const DirEntryRefCountPtr& folder : param.entries)
                if (!ListForCatalog(folder, param, *job, listing))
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

void CBrowseAndScanManager::Rest()
{
    CancelAllAndWait();
    m_pPrivate->masterList.Clear();
}

void CBrowseAndScanManager::AddToMasterList(const DirEntryRefCountPtr& entry)
{
    m_pPrivate->masterList.Add(entry);
}

void CBrowseAndScanManager::RemoveFromMasterList(const DirEntryRefCountPtr& entry)
{
    m_pPrivate->masterList.Remove(entry);
}
