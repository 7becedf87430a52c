#include "Common/Catalog/Browse/CScanner.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/FileFacts.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/Catalog/Browse/ViewLoadRequest.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Threads/Parallel.h"

using Request = CDatabaseRequestManager;

namespace {

constexpr int BatchSize = 256;

} // namespace

CScanner::CScanner(CDataManager& dataManager, std::shared_ptr<CFolderEnumJob> job, const CScanParam& param)
    : m_dataManager(dataManager)
    , m_job(std::move(job))
    , m_param(param)
    , m_entries(m_job->GetEntries())
{
    if (const CMetadataHandler* const fields = dataManager.GetMetadataHandler())
        m_loadRequest = MakeLoadRequest(*fields, param.viewData);
}

void CScanner::Run()
{
    m_job->SetState(CFolderEnumJob::State::Scanning);
    const std::stop_token quit = m_job->GetQuitToken();
    CCatalogWriter* const writer = m_param.addToCatalog ? m_dataManager.GetCatalogWriter() : nullptr;

    for (CDirRefTable batch = TakeNextBatch(); !batch.IsEmpty(); batch = TakeNextBatch()) {
        if (!LoadFileFacts(batch, quit))
            return;
        const CDirRefTable changed = FindChanged(batch);
        Report(batch);
        if (!writer || changed.IsEmpty())
            continue;

        std::vector<ScannedPicture> pictures(static_cast<size_t>(changed.GetCount()));
        const bool complete = orv::ParallelRows(
            changed.GetCount(), 1,
            [&](int first, int end) {
                for (int i = first; i < end && !quit.stop_requested(); ++i)
                    pictures[static_cast<size_t>(i)] = Read(changed[i]);
            },
            [&](int, int) { return !quit.stop_requested(); });
        if (!complete || quit.stop_requested())
            return;
        for (const ScannedPicture& picture : pictures)
            if (picture.thumbnail.isEmbedded)
                m_small.Add(picture.entry);
        writer->Store(std::move(pictures), [job = m_job](const CDirRefTable& entries) {
            if (!job->IsCancelled())
                job->Listener().Post(EntriesScannedMsg{job, entries});
        });
    }
    if (writer && !quit.stop_requested())
        writer->WaitUntilStored();
    if (quit.stop_requested())
        return;
    m_job->SetState(CFolderEnumJob::State::Finished);
    m_job->Listener().Post(ScanCompletedMsg{m_job});
    if (writer && m_param.visibleEntries)
        ImproveThumbnails(*writer, quit);
}

// While a window shows the folder: the small previews make room for good thumbnails.
void CScanner::ImproveThumbnails(CCatalogWriter& writer, const std::stop_token& quit)
{
    const auto& wanted = BrowseHost().GetHighQualityThumbnails;
    if (wanted && !wanted())
        return;
    const auto improve = [&](const DirEntryRefCountPtr& entry) {
        const auto image = orv::OpenImageShared(entry->GetPath());
        EncodedThumbnail better = MakeStoredThumbnail(*entry, *image, ThumbnailKind::Good, quit);
        if (!quit.stop_requested() && !better.bytes.isEmpty())
            writer.StoreThumbnail(entry, std::move(better));
    };
    const bool complete = orv::ParallelRows(
        m_small.GetCount(), 1,
        [&](int first, int end) {
            for (int i = first; i < end && !quit.stop_requested(); ++i)
                improve(m_small[i]);
        },
        [&](int, int) { return !quit.stop_requested(); });
    if (complete && !quit.stop_requested())
        m_job->Listener().Post(EntriesScannedMsg{m_job, m_small});
}

CDirRefTable CScanner::TakeNextBatch()
{
    CDirRefTable batch;
    const auto take = [&](const DirEntryRefCountPtr& entry) {
        if (batch.GetCount() < BatchSize && m_taken.insert(entry).second)
            batch.Add(entry);
    };
    if (m_job->IsCancelled())
        return batch;
    if (m_param.visibleEntries)
        for (const DirEntryRefCountPtr& entry : m_param.visibleEntries())
            take(entry);
    if (!batch.IsEmpty())
        return batch; // small and quick
    for (; m_next < m_entries.GetCount() && batch.GetCount() < BatchSize; ++m_next)
        take(m_entries[m_next]);
    return batch;
}

CDirRefTable CScanner::FindChanged(const CDirRefTable& batch)
{
    CDirRefTable changed;
    CDatabaseAccess* const database = m_dataManager.GetDatabase();
    if (!database)
        return changed;

    CDirRefTable asked;
    std::vector<CDBAssetRec> records;
    for (const DirEntryRefCountPtr& entry : batch) {
        const DirEntryRefCountPtr real = entry->IsLink() ? entry->GetLinkTarget() : entry;
        if (!real || real->IsFolder() || !real->Exists() || real->IsExcluded() || real->IsOnUnmountedVolume())
            continue;
        CDBAssetRec record;
        record.FOLDER_ID = real->GetFolderID(m_param.addToCatalog);
        record.NAME = real->GetName();
        record.FTMODIFIED = real->GetModifiedTime(LoadMode::Catalog);
        records.push_back(std::move(record));
        asked.Add(real);
    }
    CDBAssetInterface::ScanOptions options;
    options.requireExifScan = options.requireEmbeddedData = m_param.importExifMetadata;
    if (records.empty()
        || !database->Do(
            Request::GetScanInfo, records, m_loadRequest.fields, CDBIDVector(m_loadRequest.fieldIDs), options))
        return changed;

    for (size_t i = 0; i < records.size(); ++i) {
        const DirEntryRefCountPtr& entry = asked[static_cast<int>(i)];
        if (records[i].ASSET_ID != 0)
            entry->MergeRecord(records[i]);
        if (records[i].LookupStatus & (AssetScan::NeedsScan | AssetScan::NotInCatalog))
            changed.Add(entry);
    }
    return changed;
}

ScannedPicture CScanner::Read(const DirEntryRefCountPtr& entry) const
{
    ScannedPicture picture;
    picture.entry = entry;
    if (!entry->IsImage() && !entry->IsVideo()) { // nothing to read, now or later
        picture.import.record.HASEXIFSCN = TriState::Yes;
        picture.import.record.LoadedFields = AssetField::HASEXIFSCN;
        return picture;
    }

    const QString path = entry->GetPath();
    const auto image = orv::OpenImageShared(path);
    if (m_param.makeThumbnails)
        picture.thumbnail = MakeStoredThumbnail(*entry, *image, ThumbnailKind::Quick, m_job->GetQuitToken());
    if (m_param.importExifMetadata && !m_job->IsCancelled()) {
        const CDBFieldValueRecMap anything; // may stand in the catalog
        picture.import = ImportPicture(path, *image, m_dataManager.GetMetadataHandler(),
            entry->GetAssetID(LoadMode::Loaded) ? &anything : nullptr);
    }
    return picture;
}

void CScanner::Report(const CDirRefTable& entries)
{
    m_done += entries.GetCount();
    m_job->Listener().Post(EntriesScannedMsg{m_job, entries});
    m_job->Listener().Post(ScanProgressMsg{m_job, m_done, m_entries.GetCount()});
}
