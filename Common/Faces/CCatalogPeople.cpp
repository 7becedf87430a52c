#include "Common/Faces/CCatalogPeople.h"

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Faces/CFaceCatalog.h"
#include "Common/Faces/FaceEntries.h"
#include "Common/Faces/FaceRegions.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/PImage/Develop/Geometry/CDevelopMove.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Threads/LeftThreads.h"
#include "Common/Utils/PathUtils.h"

#include <algorithm>
#include <condition_variable>
#include <thread>
#include <unordered_set>

using namespace std::chrono_literals;
using ORVThread::CancelReason;
using ORVThread::JobRet;
using RegionResult = CFaceDataManager::RegionResult;
using Request = CDatabaseRequestManager;

namespace {

JobRet ToJobRet(CFaceDataManager::JobResult result)
{
    return result == CFaceDataManager::JobResult::Done     ? JobRet::Done
        : result == CFaceDataManager::JobResult::Cancelled ? JobRet::Cancelled
                                                           : JobRet::Failed;
}

// One picture needs a core and a set of networks; half of the machine is left to people.
int GetWorkerCount()
{
    return std::clamp(static_cast<int>(std::thread::hardware_concurrency()) / 2, 1, 4);
}

} // namespace

CCatalogPeople::CCatalogPeople(CDataManager& dataManager, const FaceSettings& settings)
    : m_dataManager(dataManager)
    , m_persons(dataManager)
    , m_faces(dataManager, m_persons, settings)
    , m_groups(dataManager, m_faces, m_persons)
{
}

CCatalogPeople::~CCatalogPeople()
{
    Stop();
}

void CCatalogPeople::Start()
{
    m_detection.Initialize(
        GetWorkerCount(), [this](DirEntryJob& job, const std::atomic<bool>& cancel) { return Detect(job, cancel); },
        true);
    m_thumbnails.Initialize(
        1,
        [this](DirEntryRefCountPtr& entry, const std::atomic<bool>& cancel) {
            return ToJobRet(m_faces.GenerateFaceThumbnails(entry, [&] { return cancel.load(); }));
        },
        true);
    SetSettings(m_faces.GetSettings());
    const std::lock_guard lock(m_loaderLock);
    Suspend(); // the start of the program comes first, also before the faces in a folder that is new
    m_loader.Run([this](const std::stop_token& quit) {
        std::mutex own;
        std::unique_lock waiting(own);
        std::condition_variable_any never;
        never.wait_for(waiting, quit, 3s, [] { return false; });
        Resume();
        if (!quit.stop_requested())
            m_persons.StartLoading();
        LoadWaiting(quit);
    });
    m_dataManager.SetFaceWork(shared_from_this());
}

void CCatalogPeople::Stop()
{
    m_dataManager.SetFaceWork(nullptr);
    StopLoading();
    m_notes.QuitAll(true);
    const auto isStuck = [](const IDirEntry& entry) { return orv::IsSilent(entry.GetPath()); };
    const bool isDetectionOver = m_detection.Destroy([&](const DirEntryJob& job) { return isStuck(*job.entry); });
    const bool areThumbnailsOver
        = m_thumbnails.Destroy([&](const DirEntryRefCountPtr& entry) { return isStuck(*entry); });
    if (!isDetectionOver || !areThumbnailsOver)
        orv::LeaveThread(weak_from_this().lock()); // in the destructor there is none: it waits
}

void CCatalogPeople::SetSettings(const FaceSettings& settings)
{
    m_faces.SetSettings(settings);
    const bool wasOn = m_isOn.exchange(settings.detection);
    if (wasOn && !settings.detection)
        m_detection.CancelAllJobs(CancelReason::Removed); // the catalog remembers them
    else if (!wasOn && settings.detection) {
        const std::lock_guard lock(m_loaderLock);
        m_loader.Run([this](const std::stop_token& quit) { LoadWaiting(quit); });
    }
}

void CCatalogPeople::StopLoading()
{
    const std::lock_guard lock(m_loaderLock);
    m_loader.Cancel(orv::CancellableTaskRunner::Wait::Yes);
}

// ---- the queues

JobRet CCatalogPeople::Detect(const DirEntryJob& job, const std::atomic<bool>& cancel)
{
    for (const QString folder = orv::GetParentPath(job.entry->GetPath()); orv::IsSilent(folder);) {
        if (cancel) // nothing would free us from such a disk, and the program's end waits for us
            return JobRet::Cancelled;
        std::this_thread::sleep_for(100ms);
    }
    if (!job.how.onRequest && !job.how.force && !IsAsCataloged(*job.entry))
        return JobRet::Failed; // the next scan tells whose record it is, and asks again
    const Cancelled cancelled = [&] { return cancel.load(); };
    const bool isFirst
        = !job.how.force && !IsFaceDetectionUpToDate(job.entry, m_faces.GetSettings().detectsInChangedFiles);
    const bool takesNames = m_faces.GetSettings().takesNames, wereLeft = AreNamesLeft(job.entry);
    if (job.readRegions || isFirst || (takesNames && wereLeft)) {
        const auto regions = ReadFaceRegions(job.entry);
        const bool areNews = regions && (wereLeft || !m_faces.KnowsRegions(job.entry, *regions));
        const bool areRefused = areNews && takesNames
            && m_faces.ImportFaceRegions(job.entry, *regions, cancelled) == RegionResult::Failed;
        if (!cancel && ReadFileMetadata(job.entry->GetPath(), 0)) // else its drive has gone, and they come with it
            SetNamesLeft(job.entry, areNews && (!takesNames || areRefused));
    }
    if (!m_faces.GetModelProblem().isEmpty() && !job.how.onRequest)
        return JobRet::Failed; // it waits until there are models
    return ToJobRet(m_faces.DetectFacesInFile(job.entry, job.how, cancelled));
}

bool CCatalogPeople::WriteFacesIntoFile(const DirEntryRefCountPtr& entry, const Cancelled& cancelled)
{
    using enum CFaceDataManager::RegionResult;
    const bool areLeft = AreNamesLeft(entry); // the file would lose them now
    if (areLeft || !IsFaceDetectionUpToDate(entry, false))
        if (const auto regions = ReadFaceRegions(entry); regions && (areLeft || !m_faces.KnowsRegions(entry, *regions)))
            if (const auto result = m_faces.ImportFaceRegions(entry, *regions, cancelled);
                result != Done && result != OtherCrop)
                return false;
    return SetNamesLeft(entry, false) && EmbedFaceRegions(entry, m_persons);
}

void CCatalogPeople::OnFilesScanned(const CDirRefTable& files, bool isNew)
{
    const FaceSettings settings = m_faces.GetSettings();
    if (!settings.detection || !m_faces.GetModelProblem().isEmpty()) {
        if (settings.takesNames)
            TakeNames(files, isNew);
        return;
    }
    CDirRefTable wanted
        = isNew ? files.Filter(CanDetectFaces) : FindUnsearched(m_dataManager, files, settings.detectsInChangedFiles);
    if (!isNew && settings.takesNames) {
        const CDirRefTable left = FindWithNamesLeft(m_dataManager, files);
        wanted.RemoveEntries(left);
        wanted.AppendTable(left);
    }
    Queue(wanted, {}, isNew);
}

// Nobody looks for faces, but those that files name come along.
void CCatalogPeople::TakeNames(const CDirRefTable& files, bool areNew)
{
    if (!areNew) { // since the program has ended, or a drive has gone
        for (const DirEntryRefCountPtr& entry : FindWithNamesLeft(m_dataManager, files))
            m_detection.AddJob({entry});
        return;
    }
    m_notes.Start(QStringLiteral("Names in files"), [this, pictures = files.Filter(CanDetectFaces)](auto& quit) {
        for (const DirEntryRefCountPtr& entry : pictures) {
            const bool isEnding = quit.IsQuitRequested(); // then the catalog remembers to look
            const auto regions = isEnding ? std::nullopt : ReadFaceRegions(entry);
            if ((isEnding || (regions && !m_faces.KnowsRegions(entry, *regions))) && SetNamesLeft(entry, true))
                m_detection.AddJob({entry});
        }
    });
}

void CCatalogPeople::OnFilesChanged(const CDirRefTable& gone, const CDirRefTable& written)
{
    m_groups.OnDirEntriesDeleted(gone);
    m_groups.OnDirEntriesReplaced(written);

    // What comes back from the trash gets another entry, and waits with that.
    std::unordered_set<uint32_t> deleted;
    for (const DirEntryRefCountPtr& entry : gone)
        deleted.insert(entry->GetUniqueID());
    for (const DirEntryRefCountPtr& entry : written)
        deleted.erase(entry->GetUniqueID()); // it was only moved
    if (!deleted.empty())
        m_detection.DropJobsIf([&](const DirEntryJob& job) {
            DirEntryRefCountPtr entry = job.entry;
            while (entry && !deleted.contains(entry->GetUniqueID()))
                entry = entry->GetParent();
            return static_cast<bool>(entry);
        });
}

void CCatalogPeople::OnPictureTurned(const DirEntryRefCountPtr& entry, int degrees)
{
    if (!m_faces.TurnFaces(entry, degrees))
        qWarning("the faces of a turned picture stay where they were");
    m_thumbnails.AddJob(entry);
}

void CCatalogPeople::OnPixelsMoved(const DirEntryRefCountPtr& entry, const PlaceMove& move)
{
    bool areBack = false;
    const auto follow = [&](const ORVCore::CRectRelative& box) {
        const QRectF before = ToPlace(box), now = move(before);
        areBack = areBack || (!orv::IsInPicture(before) && orv::IsInPicture(now));
        return ToBox(now);
    };
    if (!m_faces.MoveFaces(entry, follow))
        qWarning("the faces of a cropped or turned picture stay where they were");
    // Names that were cut off before this catalog saw the picture have come back in its file.
    if (const auto regions = ReadFaceRegions(entry); regions && !m_faces.KnowsRegions(entry, *regions))
        SetNamesLeft(entry, true);
    // Those that were given since the original was set aside have not.
    const bool isWritten = entry->CanSave() || COriginalsController::HasOriginal(entry->GetPath()); // a layered one
    if (areBack && isWritten && !SetFacesPending(entry))
        qWarning("a file may lack the names of faces that were cut off");
    m_thumbnails.AddJob(entry);
}

void CCatalogPeople::OnPixelsChanged(const CDirRefTable& pictures)
{
    const auto count = static_cast<size_t>(pictures.GetCount());
    m_changed += count;
    const auto note = [this, pictures, count](auto&) { // to the end, also when the program ends
        for (const DirEntryRefCountPtr& entry : pictures)
            if (CanDetectFaces(*entry) && m_faces.AskForNewSearch(entry))
                m_detection.AddJob({entry, {.force = true}});
        m_changed -= count;
    };
    if (m_notes.Start(QStringLiteral("Pictures with new pixels"), note) == 0)
        m_changed -= count;
}

void CCatalogPeople::QueueDetection(const CDirRefTable& files, CFaceDataManager::DetectionJob how, bool readRegions)
{
    const CDirRefTable wanted = how.force
        ? files.Filter(CanDetectFaces)
        : FindUnsearched(m_dataManager, files, m_faces.GetSettings().detectsInChangedFiles);
    Queue(wanted, how, readRegions);
}

void CCatalogPeople::Queue(const CDirRefTable& files, CFaceDataManager::DetectionJob how, bool readRegions)
{
    if (files.IsEmpty())
        return;
    if (!AskForSearch(m_dataManager, files, how.force))
        qWarning("pictures that wait to be searched for faces are forgotten at the end of the program");
    if (!how.force && !how.onRequest) {
        for (const DirEntryRefCountPtr& entry : files)
            m_detection.AddJob({entry, how, readRegions});
        return;
    }
    for (int i = files.GetCount(); i > 0; --i) // each becomes the first
        m_detection.AddPriorityJob({files[i - 1], how, readRegions});
}

void CCatalogPeople::QueueFirst(const DirEntryRefCountPtr& entry, CFaceDataManager::DetectionJob how)
{
    if (entry && CanDetectFaces(*entry))
        m_detection.AddPriorityJob({entry, how});
}

void CCatalogPeople::CancelDetection()
{
    StopLoading();
    m_detection.ClearLoading();
    m_detection.CancelAllJobs(CancelReason::Removed);
    std::vector<CDBAssetRec> waiting;
    if (CDatabaseAccess* const database = m_dataManager.GetDatabase();
        database && database->Do(Request::GetQueuedAssets, AssetField::NAME, waiting)) {
        CDBIDVector assetIDs;
        for (const CDBAssetRec& record : waiting)
            assetIDs.Add(record.ASSET_ID);
        database->ChangeAssets(assetIDs, {.RSVDBOOL1 = TriState::No, .ChangedFields = AssetField::RSVDBOOL1});
    }
}

auto CCatalogPeople::GetProgress() const -> Progress
{
    return {m_changed + m_detection.GetJobCount(), m_detection.IsLoading()};
}

void CCatalogPeople::Suspend()
{
    m_detection.Suspend();
    m_thumbnails.Suspend();
}

void CCatalogPeople::Resume()
{
    m_thumbnails.Resume();
    m_detection.Resume();
}

// What the catalog knows to be waiting.
void CCatalogPeople::LoadWaiting(const std::stop_token& quit)
{
    CDatabaseAccess* const database = quit.stop_requested() ? nullptr : m_dataManager.GetDatabase();
    CRecordEntries entries(m_dataManager);
    std::vector<CDBAssetRec> queued;
    constexpr AssetField::Mask ForEntry = AssetField::ForList | AssetField::FolderPath;
    if (database && m_isOn && database->Do(Request::GetQueuedAssets, ForEntry, queued))
        for (const CDBAssetRec& record : queued)
            if (const DirEntryRefCountPtr entry
                = quit.stop_requested() ? DirEntryRefCountPtr() : entries.GetEntry(record))
                m_detection.AddJob({entry, {}, true});
    m_detection.ClearLoading();

    CollectionClass<CDBAssetRec> bare;
    if (database && !quit.stop_requested() && database->Do(Request::GetFacesWithoutThumbnailsAssetList, bare, ForEntry))
        for (const CDBAssetRec& record : bare)
            if (const DirEntryRefCountPtr entry
                = quit.stop_requested() ? DirEntryRefCountPtr() : entries.GetEntry(record);
                entry && orv::WaitForDisk(entry->GetPath(), quit)
                && IsAsCataloged(*entry)) // else they may be the faces of another picture: the next start asks again
                m_thumbnails.AddJob(entry);
    m_thumbnails.ClearLoading();
}

bool CCatalogPeople::RemoveAllFaceData()
{
    m_groups.StopClustering();
    CancelDetection();
    const CFaceWorkPause pause(shared_from_this());
    const bool succeeded = m_faces.RemoveAllFaceData();
    m_persons.Reload();
    return succeeded;
}
