#include "Common/Catalog/Browse/CScanner.h"

#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/CScanPause.h"
#include "Common/Catalog/Browse/FileFacts.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Browse/IFaceWork.h"
#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/Catalog/Browse/ViewLoadRequest.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Model/AssetFields.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Records/ClockTime.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Threads/Parallel.h"
#include "Common/Utils/FindSpelling.h"
#include "Common/Utils/ResourceLibrary.h"

#include <set>

using Request = CDatabaseRequestManager;

namespace {

constexpr int BatchSize = 256;
constexpr int BatchesAtOnce = 4; // where nothing has changed, the catalog is asked on several connections

// On all processors. False when the token asked to stop.
bool ForEach(int count, const std::stop_token& quit, const std::function<void(int)>& work)
{
    return orv::ParallelRows(
               count, 1,
               [&](int first, int end) {
                   for (int i = first; i < end && !quit.stop_requested(); ++i)
                       work(i);
               },
               [&](int, int) { return !quit.stop_requested(); })
        && !quit.stop_requested();
}

} // namespace

CScanner::CScanner(CDataManager& dataManager, std::shared_ptr<CFolderEnumJob> job, const CScanParam& param)
    : m_dataManager(dataManager)
    , m_job(std::move(job))
    , m_param(param)
    , m_quit(m_job->GetScanToken())
    , m_pWriter(param.addToCatalog ? dataManager.GetCatalogWriter() : nullptr)
    , m_faceWork(m_pWriter ? dataManager.GetFaceWork() : nullptr)
{
    if (const CMetadataHandler* const fields = dataManager.GetMetadataHandler())
        m_loadRequest = MakeLoadRequest(*fields, param.viewData);
    m_loadRequest.fields |= AssetField::IMGEDITED | AssetField::DEVELOPED; // see FindLostOriginals
    if (m_faceWork)
        m_loadRequest.fields |= AssetField::LMTFACESCN | AssetField::RSVDBOOL2; // it asks for these of every file
}

void CScanner::Run()
{
    const CFaceWorkPause pause(m_faceWork);
    m_job->SetState(CFolderEnumJob::State::Scanning);
    m_entries = m_job->GetEntries();
    int done = 0;
    for (CDirRefTable batch = TakeNextBatch(); !batch.IsEmpty(); batch = TakeNextBatch()) {
        if (!Scan(batch))
            return;
        done = std::min(done + batch.GetCount(), m_entries.GetCount());
        m_job->Listener().Post(ScanProgressMsg{m_job, done, m_entries.GetCount()});
    }
    if (m_pWriter) {
        m_pWriter->WaitUntilStored(m_quit);
        FindOrphans();
        if (m_hasMoved)
            FindLostOriginals();
    }
    if (m_quit.stop_requested())
        return;
    m_job->SetState(CFolderEnumJob::State::Finished);
    m_job->Listener().Post(ScanCompletedMsg{m_job});
    if (m_pWriter && m_param.visibleEntries)
        ImproveThumbnails();
}

void CScanner::Update(const CDirRefTable& written, const CDirRefTable& removed)
{
    const CFaceWorkPause pause(m_faceWork);
    m_quit = m_job->GetQuitToken(); // who cancels a scan still wants new files in the catalog
    m_entries = written;
    const bool hadFault = !m_job->GetFault().isEmpty(); // it has been told
    QStringList pictures;
    for (const CDirRefTable* const files : {&written, &removed})
        for (const DirEntryRefCountPtr& sidecar : files->Filter(&IDirEntry::IsXmpFile))
            pictures += FindPicturesOf(sidecar->GetPath());
    for (const QString& picture : orv::GetSpelledPaths(pictures))
        m_entries.Add(m_dataManager.GetEntryForPath(picture));
    for (CDirRefTable batch = TakeNextBatch(); !batch.IsEmpty(); batch = TakeNextBatch())
        if (!Scan(batch))
            return;
    if (!m_pWriter)
        return;
    m_pWriter->WaitUntilStored(m_quit); // first those that came: they may be the ones that went
    m_job->Listener().Post(NewFilesScannedMsg{written, hadFault ? QString() : m_job->GetFault()});
    if (!CScanPause::WaitUntilOver(m_quit))
        return;
    CDirRefTable lost = removed;
    lost.LoadRecords(m_dataManager, AssetField::ISORPHAN);
    MarkLost(lost);
    if (m_param.visibleEntries)
        ImproveThumbnails();
}

CDirRefTable CScanner::TakeNextBatch()
{
    CDirRefTable batch;
    const int size = m_isQuiet ? BatchesAtOnce * BatchSize : BatchSize;
    const auto take = [&](const DirEntryRefCountPtr& entry) {
        if (batch.GetCount() < size && m_taken.insert(entry).second)
            batch.Add(entry);
    };
    if (m_quit.stop_requested())
        return batch;
    if (m_param.visibleEntries && m_job->GetState() == CFolderEnumJob::State::Scanning)
        for (const DirEntryRefCountPtr& entry : m_param.visibleEntries())
            take(entry);
    if (!batch.IsEmpty())
        return batch; // small and quick
    for (; m_next < m_entries.GetCount() && batch.GetCount() < size; ++m_next)
        take(m_entries[m_next]);
    return batch;
}

bool CScanner::Scan(const CDirRefTable& batch)
{
    if (!CScanPause::WaitUntilOver(m_quit) || !LoadFileFacts(batch, m_quit, KnownFacts::AreRenewed))
        return false;
    CDirRefTable files, others; // of the others the catalog is only read
    for (const DirEntryRefCountPtr& listed : batch) {
        const CReadWhileWanted reading(m_quit);
        const DirEntryRefCountPtr entry = listed->IsLink() ? listed->GetLinkTarget(true) : listed;
        if (!entry || entry->IsExcluded())
            continue;
        const bool exists = entry->Exists(entry != listed);
        const bool isCompared
            = exists && !entry->IsFolder() && (m_param.readsPhotoDiscs || !entry->IsOnUnmountedVolume());
        (isCompared ? files : others).Add(entry);
        if (!exists)
            m_gone.Add(entry);
    }
    const bool isOfCatalog = m_job->GetListedFolders().IsEmpty() && !m_param.refresh; // its records came with it
    LoadRecordsInParts(
        m_dataManager, others, m_loadRequest, m_quit, isOfCatalog ? KnownFacts::AreKept : KnownFacts::AreRenewed);
    std::vector<CDirRefTable> parts(static_cast<size_t>((files.GetCount() + BatchSize - 1) / BatchSize));
    for (int i = 0; i < files.GetCount(); ++i)
        parts[static_cast<size_t>(i / BatchSize)].Add(files[i]);
    const auto compare = [&](int i) {
        CDirRefTable& part = parts[static_cast<size_t>(i)];
        part = FindChanged(part, m_pWriter);
    };
    if (!ForEach(static_cast<int>(parts.size()), m_quit, compare))
        return false;
    CDirRefTable changed;
    for (const CDirRefTable& part : parts)
        changed.AppendTable(part);
    m_new.AppendTable(changed.Filter([](const IDirEntry& entry) { return entry.GetAssetID(LoadMode::Loaded) == 0; }));
    m_isQuiet = changed.IsEmpty() && files.GetCount() >= BatchSize / 2;
    LoadValuesBesideRecords(batch, m_param.viewData.properties, m_quit);
    m_job->Listener().Post(EntriesScannedMsg{m_job, batch});
    if (m_faceWork) {
        files.RemoveEntries(changed);
        m_faceWork->OnFilesScanned(files, false);
    }
    if (!m_pWriter || changed.IsEmpty())
        return true;

    std::vector<std::optional<ScannedPicture>> read(static_cast<size_t>(changed.GetCount()));
    const auto readOne = [&](int i) {
        std::optional<ScannedPicture>& picture = read[static_cast<size_t>(i)];
        picture = Read(changed[i]);
        const RecordCopy followed
            = picture ? FollowEdited(changed[i], picture->import.record, m_quit) : RecordCopy::Nothing;
        if (followed == RecordCopy::Done) {
            FindChanged(CDirRefTable({changed[i]}), false); // the entry knows what was said now
            picture = Read(changed[i]);
        } else if (followed == RecordCopy::Refused) { // the next scan tries again
            TellOfUnstored();
            picture.reset();
        }
    };
    if (!ForEach(changed.GetCount(), m_quit, readOne))
        return false;
    std::vector<ScannedPicture> pictures;
    for (std::optional<ScannedPicture>& picture : read)
        if (picture) {
            if (picture->thumbnail.isEmbedded)
                m_small.Add(picture->entry);
            pictures.push_back(std::move(*picture));
        }
    const auto stored = [job = m_job, shown = m_param.viewData.properties,
                            faceWork = m_param.importExifMetadata ? m_faceWork : nullptr](
                            const CDirRefTable& entries, bool succeeded) {
        if (!succeeded)
            job->SetFault(orv::Str(111004, "The catalog didn't take some of the files."));
        else if (faceWork)
            faceWork->OnFilesScanned(entries, true);
        LoadValuesBesideRecords(entries, shown, job->GetQuitToken());
        if (!job->IsCancelled())
            job->Listener().Post(EntriesScannedMsg{job, entries});
    };
    m_pWriter->Store(std::move(pictures), stored, m_quit);
    return !m_quit.stop_requested();
}

struct CScanner::Comparison {
    const TriState markOfOthers = GetMarkOfOthers(); // of thumbnails that were made otherwise than now
    CDirRefTable changed;                            // must be read
    CDirRefTable unknown, altered;                   // these may be other files than their records mean
    CDirRefTable successors;                         // of some that were gone
    CDirRefTable rewritten;                          // the others: new versions of the same pictures, or the next ones
    std::set<uint64_t> replaced;                     // when the files were born that the records mean
    std::vector<CDBAssetRec> reborn; // the same files from a backup or on a new disk, or that others have protected
};

CDirRefTable CScanner::FindChanged(const CDirRefTable& files, bool adopts) const
{
    Comparison found;
    if (!Compare(files, found))
        return {};
    // The time of birth alone tells them when others give them new names. What isn't stored now, the next scan stores.
    if (int32_t missing = 0; !found.reborn.empty())
        static_cast<void>(m_dataManager.GetDatabase()->Do(Request::UpdateAssets, found.reborn, false, false, missing));
    if (const CDirRefTable moved = adopts ? GiveOwnRecords(found) : CDirRefTable(); !moved.IsEmpty()) {
        found.unknown.RemoveEntries(moved);
        found.changed.RemoveEntries(moved);
        found.changed.AppendTable(FindChanged(moved, false));
    }
    found.changed.AppendTable(found.unknown);
    return found.changed;
}

// False without an answer of the catalog.
bool CScanner::Compare(const CDirRefTable& files, Comparison& found) const
{
    CDatabaseAccess* const database = m_dataManager.GetDatabase();
    if (!database || files.IsEmpty())
        return false;
    const CReadWhileWanted reading(m_quit); // a folder that isn't added now comes with the next scan
    std::vector<CDBAssetRec> asked(static_cast<size_t>(files.GetCount())), records;
    for (int i = 0; i < files.GetCount(); ++i) {
        if (m_quit.stop_requested())
            return false;
        CDBAssetRec& record = asked[static_cast<size_t>(i)];
        record.ASSET_ID = files[i]->GetAssetID(LoadMode::Loaded);
        record.FOLDER_ID = files[i]->GetFolderID(m_param.addToCatalog);
        record.NAME = files[i]->GetName();
        record.FTMODIFIED = GetScanStamp(*files[i]);
        record.SIZE = files[i]->GetFileSize(LoadMode::Loaded).value_or(0);
    }
    CDBAssetInterface::ScanOptions options;
    options.requireExifScan = m_param.importExifMetadata;
    options.requireEmbeddedData = m_param.importCatalogData;
    const auto compare = [&](CAssetDatabase* catalog) {
        records = asked; // an attempt that was given up has written into them
        return m_quit.stop_requested() ? CatalogResult::Cancelled
                                       : Request::GetScanInfo(catalog, records,
                                           m_loadRequest.fields | AssetField::FTCREATED | AssetField::ISREADONLY,
                                           CDBIDVector(m_loadRequest.fieldIDs), options);
    };
    if (const CatalogResult result = database->Insist(compare); result != CatalogResult::Done) {
        if (result != CatalogResult::Cancelled)
            TellOfUnstored();
        return false;
    }
    for (int i = 0; i < files.GetCount(); ++i)
        CompareFile(files[i], asked[static_cast<size_t>(i)].SIZE, records[static_cast<size_t>(i)], found);
    return true;
}

void CScanner::CompareFile(
    const DirEntryRefCountPtr& file, int64_t size, const CDBAssetRec& record, Comparison& found) const
{
    if (record.LookupStatus & AssetScan::NoFolderOrName) {
        if (m_pWriter)
            TellOfUnstored();
        return;
    }
    if (record.LookupStatus & AssetScan::NotInCatalog) {
        if (record.ASSET_ID != 0 && record.ASSET_ID == file->GetAssetID(LoadMode::Loaded))
            file->ForgetRecord(); // deleted by another program
        found.unknown.Add(file);
        return;
    }
    file->MergeRecord(record);
    // Others are still copying it, perhaps another picture to the name of this one: whole, it tells.
    if (size == 0 && record.SIZE > 0)
        return;
    // Read first: a file into which we are just writing counts as altered then, not as one from a backup.
    const FileTime born = file->GetCreatedTime(LoadMode::Loaded);
    // With a sidecar that is newer than both, the stamp tells nothing of it.
    const bool isAltered
        = record.SIZE != size || !SameTimeInMilliseconds(record.FTMODIFIED, file->GetModifiedTime(LoadMode::Loaded));
    if (m_param.refresh || isAltered || record.LookupStatus & AssetScan::NeedsScan
        || record.ISTHMBROT == found.markOfOthers || (m_param.importLeftOut && record.HASORVDBSC == TriState::No))
        found.changed.Add(file);
    const bool isReborn = !SameTimeInMilliseconds(record.FTCREATED, born);
    if (isAltered) {
        found.altered.Add(file);
        (record.ChangedFields & AssetField::ISORPHAN ? found.successors : found.rewritten).Add(file);
        if (isReborn)
            found.replaced.insert(Milliseconds(record.FTCREATED));
    } else if (const TriState isReadOnly = ToTriState(file->IsReadOnly());
               (isReborn && born != FileTime::None) || record.ISREADONLY != isReadOnly) {
        if (isReborn)
            NoteCopied(record);
        found.reborn.push_back({.ASSET_ID = record.ASSET_ID,
            .ISREADONLY = isReadOnly,
            .FTCREATED = born == FileTime::None ? record.FTCREATED : born,
            .ChangedFields = AssetField::FTCREATED | AssetField::ISREADONLY});
    }
}

// Those that others have moved, renamed or replaced: from now on their records are about them.
CDirRefTable CScanner::GiveOwnRecords(Comparison& found) const
{
    CDirRefTable moved, refused, altered = found.altered;
    altered.AppendTable(found.unknown);
    if (!altered.IsEmpty())
        if (const CScanPause::CStep step(m_quit); step) { // what we are just moving brings its own along
            moved = AdoptRecords(FindBornAt(m_entries, found.replaced, m_quit), m_quit);
            moved.IntersectWith(altered);
            altered.RemoveEntries(moved);
            moved.AppendTable(AdoptRecords(altered, m_quit, &refused));
            found.successors.RemoveEntries(moved);
            found.rewritten.RemoveEntries(moved);
            m_hasMoved = m_hasMoved || !moved.IsEmpty();
        }
    if (!refused.IsEmpty()) { // the next scan tries again
        TellOfUnstored();
        for (CDirRefTable* const files : {&found.unknown, &found.changed, &found.successors, &found.rewritten})
            files->RemoveEntries(refused);
    }
    moved.AppendTable(SetApartFromOthers(found.successors, Others::WereGone, m_quit));
    moved.AppendTable(SetApartFromOthers(found.rewritten, Others::MayBeThese, m_quit));
    return moved;
}

void CScanner::TellOfUnstored() const
{
    m_job->SetFault(orv::Str(111004, "The catalog didn't take some of the files."));
}

// Nothing of a file that can't be read just now: it keeps what the catalog has, and the next scan tries again.
std::optional<ScannedPicture> CScanner::Read(const DirEntryRefCountPtr& entry) const
{
    QString reason;
    for (int attempt = 0; attempt < 2 && !m_quit.stop_requested(); ++attempt) {
        ScannedPicture picture = ReadOnce(entry);
        const CDBAssetRec& record = picture.import.record;
        if (!entry->IsImage() && !entry->IsMedia())
            return picture;
        if (!entry->Exists(true))
            return {};
        if (record.WIDTH <= 0)
            if (const auto file = ReadFileMetadata(entry->GetPath(), 0); !file) {
                if (file.error().code == 0) // a sentence for people
                    reason = QString::fromStdString(file.error().message);
                break;
            }
        if (entry->GetFileSize(LoadMode::Loaded) == record.SIZE && GetScanStamp(*entry) == record.LMTSCNCMPL)
            return picture;
    }
    // People are asked for the password of an archive, or have said that they don't know it.
    if (m_quit.stop_requested() || reason == orv::Str(227004, "its password isn't known"))
        return {};
    const QString path = entry->GetDisplayPath();
    m_job->SetFault(reason.isEmpty() || orv::CArchives::Get().FindArchiveOf(entry->GetPath()).isEmpty()
            ? orv::Str(111002, "The file “%1” can't be read.").arg(path)
            : orv::Str(227005, "“%1” can't be opened: %2.").arg(path, reason));
    return {};
}

ScannedPicture CScanner::ReadOnce(const DirEntryRefCountPtr& entry) const
{
    ScannedPicture picture;
    picture.entry = entry;
    CDBAssetRec facts;
    PutFileFacts(*entry, facts);
    facts.LMTSCNCMPL = GetScanStamp(*entry);

    PictureImport& import = picture.import;
    const bool isPicture = facts.SIZE > 0 && (entry->IsImage() || entry->IsMedia());
    const CDBAssetRec& known = *entry->LockRecord();
    const bool wasLeftOut = known.HASORVDBSC == TriState::No, hasCameraData = known.HASEXIFSCN == TriState::Yes;
    entry->UnlockRecord();
    // Somebody didn't want what the file says. That counts until they want it, or have the file read again.
    const bool takesOwnWords = m_param.importCatalogData && (m_param.refresh || m_param.importLeftOut || !wasLeftOut);
    const bool takesCameraData = m_param.importExifMetadata || hasCameraData; // what isn't stored again goes
    if (isPicture) {
        const QString path = entry->GetPath();
        const auto image = orv::OpenImageShared(path);
        if (m_param.makeThumbnails)
            picture.thumbnail = MakeStoredThumbnail(*entry, *image,
                m_param.refresh || m_param.readsPhotoDiscs ? ThumbnailKind::Good : ThumbnailKind::Quick, m_quit);
        if (m_quit.stop_requested())
            return picture;
        const CDBFieldValueRecMap anything; // may stand in the catalog
        CMetadataHandler* const fields = m_dataManager.GetMetadataHandler();
        import = takesCameraData || takesOwnWords
            ? ImportPicture(path, *image, fields, entry->GetAssetID(LoadMode::Loaded) ? &anything : nullptr)
            : ImportPictureHeader(*image, fields);
    } else if (takesOwnWords && !entry->IsXmpFile()) { // which speaks of another file
        import = ImportSidecar(entry->GetPath());
    }

    using namespace AssetField;
    CDBAssetRec& record = import.record;
    picture.ownWords = takesOwnWords || !isPicture ? TriState::Yes : takesCameraData ? TriState::No : TriState::Unset;
    if (!takesOwnWords) {
        const Mask unwanted = import.ownFields & ~(ORVDATE | GEOLUNDONE); // these tell of the picture itself
        import.keywords = import.categories = import.collections = {};
        import.ownFields &= ~unwanted;
        record.LoadedFields &= ~unwanted;
    }
    if (!takesCameraData) {
        record.FieldValues = {};
        record.EXIFDATE = FileTime::None;
    }
    CopyAssetFields(facts, record, facts.ChangedFields | LMTSCNCMPL);
    record.HASEXIFSCN = ToTriState(takesCameraData || !isPicture);
    // Unset: it would be turned if the person wanted that.
    record.ISTHMBROT = import.isUpright ? TriState::No : TurnsPictures() ? TriState::Yes : TriState::Unset;
    record.LoadedFields |= HASEXIFSCN | ISTHMBROT;
    if (isPicture && m_param.dbDateMode == 1 && !(import.ownFields & ORVDATE)) {
        record.ORVDATE = IsFileTimeEmpty(record.EXIFDATE) ? ToClockTime(record.FTMODIFIED) : record.EXIFDATE;
        record.LoadedFields |= ORVDATE;
        import.ownFields |= ORVDATE;
        picture.isDated = true;
    }
    return picture;
}

// Records of listed entries that are gone, and those in the listed folders that no listed entry has.
void CScanner::FindOrphans()
{
    if (!CScanPause::WaitUntilOver(m_quit))
        return;
    std::unordered_set<int64_t> seen;
    for (const DirEntryRefCountPtr& entry : m_entries)
        seen.insert(entry->GetAssetID(LoadMode::Loaded));

    const CDatabaseAccess& database = *m_dataManager.GetDatabase();
    CDBSearchCriteria listed{.resultFields = AssetField::NAME | AssetField::FolderPath | AssetField::ISORPHAN};
    CDBSearchCriteria vanished = listed;
    vanished.flags = SearchFlag::WithSubfolders;
    CDBSearchCriteria beside = vanished;
    CDirRefTable folders(m_job->GetListedFolders()), above;
    if (!m_new.IsEmpty() && folders.GetCount() == 1) // others may have given it a new name
        above.Add(folders[0]->GetParent());
    folders.AppendTable(above);
    for (const DirEntryRefCountPtr& folder : folders) {
        const int64_t id
            = m_quit.stop_requested() || folder->IsOnUnmountedVolume() ? 0 : folder->GetCatalogFolderID(false);
        CollectionClass<CDBFolderRec> children;
        if (id == 0 || database.Insist(Request::GetChildList, id, children) != CatalogResult::Done)
            continue;
        if (above.Find(folder) < 0)
            listed.folderIDs.Add(id);
        for (const CDBFolderRec& child : children)
            if (const auto entry = m_dataManager.GetEntryFactory().GetChildEntry(folder, child.NAME);
                entry && !entry->Exists())
                (above.Find(folder) < 0 ? vanished : beside).folderIDs.Add(child.FOLDER_ID);
    }

    CDirRefTable suspects = m_gone, renamed; // these may also be those of a folder that nobody has looked at yet
    CDirRefTable* found = &suspects;
    CRecordEntries entries(m_dataManager);
    const auto take = [&](const CollectionClass<CDBAssetRec>& records) {
        for (const CDBAssetRec& record : records)
            if (record.ISORPHAN != TriState::Yes && !seen.contains(record.ASSET_ID))
                found->Add(entries.GetEntry(record));
        return !m_quit.stop_requested();
    };
    for (CDBSearchCriteria* const criteria : {&listed, &vanished, &beside}) {
        found = criteria == &beside ? &renamed : &suspects;
        criteria->masks = QStringLiteral("");
        criteria->flags |= SearchFlag::SkipFolders;
        if (!criteria->folderIDs.IsEmpty()
            && database.Insist(Request::StreamAssetList, *criteria, take) != CatalogResult::Done)
            return; // the next scan finds them
    }
    if (const CDirRefTable orphans = MarkLost(suspects, renamed); !orphans.IsEmpty() && !m_gone.IsEmpty())
        m_job->Listener().Post(EntriesScannedMsg{m_job, m_gone});
}

CDirRefTable CScanner::MarkLost(const CDirRefTable& entries, const CDirRefTable& renamed)
{
    const CDirRefTable orphans = MarkOrphans(entries, m_quit);
    CDirRefTable lost = orphans;
    lost.AppendTable(renamed);
    if (const CDirRefTable followed = FollowRewritten(lost, m_new, m_quit); !followed.IsEmpty() && Scan(followed))
        m_pWriter->WaitUntilStored(m_quit);
    return orphans;
}

// Of pictures that have their old names again: their originals may have gone elsewhere meanwhile.
void CScanner::FindLostOriginals()
{
    for (const DirEntryRefCountPtr& entry : m_entries) {
        const CScanPause::CStep step(m_quit);
        if (!step)
            return;
        if (entry->CanSave())
            COriginalsController::FindOriginal(*entry);
    }
}

// While a window shows the folder: the small previews make room for good thumbnails.
void CScanner::ImproveThumbnails()
{
    const auto& wanted = BrowseHost().GetHighQualityThumbnails;
    if (m_small.IsEmpty() || (wanted && !wanted()))
        return;
    const bool complete = ForEach(m_small.GetCount(), m_quit, [&](int i) {
        const orv::FileTime scanned = GetScanned(*m_small[i]);
        const auto image = orv::OpenImageShared(m_small[i]->GetPath());
        EncodedThumbnail better = MakeStoredThumbnail(*m_small[i], *image, ThumbnailKind::Good, m_quit);
        if (!m_quit.stop_requested() && !better.bytes.isEmpty())
            m_pWriter->StoreThumbnail(m_small[i], std::move(better), scanned);
    });
    if (!complete)
        return;
    m_pWriter->WaitUntilStored(m_quit); // the windows take them from the catalog
    m_job->Listener().Post(EntriesScannedMsg{m_job, m_small, true});
}
