#include "Common/Catalog/Browse/CCatalogWriter.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"

using namespace std::chrono_literals;
using Request = CDatabaseRequestManager;

namespace {

constexpr size_t MostWaiting = 8; // batches

CDBAssetRec MakeRecord(const ScannedPicture& picture)
{
    const IDirEntry& entry = *picture.entry;
    CDBAssetRec record = picture.import.record;
    record.ASSET_ID = entry.GetAssetID(LoadMode::Loaded);
    record.NAME = entry.GetName();
    record.FOLDER_ID = entry.GetFolderID(true);
    record.FILE_TP_ID = entry.GetFileTypeID();
    record.SIZE = entry.GetFileSize(LoadMode::Loaded).value_or(0);
    record.FTMODIFIED = record.LMTSCNCMPL = entry.GetModifiedTime(LoadMode::Loaded);
    record.FTCREATED = entry.GetCreatedTime(LoadMode::Loaded);
    record.FTACCESSED = entry.GetAccessedTime(LoadMode::Loaded);
    record.ISREADONLY = ToTriState(entry.IsReadOnly());
    record.ISHIDDEN = ToTriState(entry.IsHidden());
    record.ISORPHAN = TriState::No;
    using namespace AssetField;
    record.ChangedFields = record.LoadedFields | NAME | FILE_TP_ID | SIZE | FTMODIFIED | LMTSCNCMPL | FTCREATED
        | FTACCESSED | ISREADONLY | ISHIDDEN | ISORPHAN;
    record.OnlyWhenAdded = picture.import.ownFields; // what people said in the catalog counts
    return record;
}

bool HasItsAssignments(const IDirEntry& entry)
{
    const CDBAssetRec* const record = entry.LockRecord();
    const bool has = record && record->HASORVDBSC == TriState::Yes;
    entry.UnlockRecord();
    return has;
}

} // namespace

CCatalogWriter::CCatalogWriter(CDataManager& dataManager)
    : m_dataManager(dataManager)
    , m_thread([this] { Work(); })
{
}

CCatalogWriter::~CCatalogWriter()
{
    {
        const std::lock_guard lock(m_lock);
        m_stopping = true;
    }
    m_changed.notify_all();
    m_thread.join();
}

void CCatalogWriter::Store(std::vector<ScannedPicture> pictures, Stored stored)
{
    std::unique_lock lock(m_lock);
    m_changed.wait(lock, [this] { return m_stopping || m_waiting.size() < MostWaiting; });
    m_waiting.push_back({std::move(pictures), std::move(stored)});
    m_changed.notify_all();
}

void CCatalogWriter::StoreThumbnail(const DirEntryRefCountPtr& entry, EncodedThumbnail thumbnail)
{
    const std::lock_guard lock(m_lock);
    if (m_waiting.size() >= 100 * MostWaiting)
        return;
    std::vector<ScannedPicture> one(1);
    one[0].entry = entry;
    one[0].thumbnail = std::move(thumbnail);
    m_waiting.push_back({.pictures = std::move(one), .stored = {}, .thumbnailsOnly = true});
    m_changed.notify_all();
}

void CCatalogWriter::WaitUntilStored()
{
    std::unique_lock lock(m_lock);
    m_changed.wait(lock, [this] { return m_stopping || (m_waiting.empty() && !m_isWriting); });
}

void CCatalogWriter::Work()
{
    std::unique_lock lock(m_lock);
    while (true) {
        m_changed.wait(lock, [this] { return m_stopping || !m_waiting.empty(); });
        if (m_stopping)
            return;
        Batch batch = std::move(m_waiting.front());
        m_waiting.pop_front();
        m_isWriting = true;
        m_changed.notify_all();
        lock.unlock();
        Write(batch);
        lock.lock();
        m_isWriting = false;
        m_changed.notify_all();
    }
}

void CCatalogWriter::Write(Batch& batch)
{
    if (batch.thumbnailsOnly) {
        WriteThumbnails(batch.pictures);
        return;
    }
    while (!WriteRecords(batch.pictures)) {
        std::unique_lock lock(m_lock); // another program has the tables
        if (m_changed.wait_for(lock, 50ms, [this] { return m_stopping; }))
            return;
    }
    CDirRefTable entries;
    for (const ScannedPicture& picture : batch.pictures)
        entries.Add(picture.entry);
    if (batch.stored)
        batch.stored(entries);
}

bool CCatalogWriter::WriteRecords(std::vector<ScannedPicture>& pictures)
{
    CDatabaseAccess& database = *m_dataManager.GetDatabase();
    std::vector<CDBAssetRec> records;
    for (const ScannedPicture& picture : pictures)
        records.push_back(MakeRecord(picture));
    int32_t missing = 0;
    const CatalogResult written = database.Ask(Request::UpdateAssets, records, true, true, missing);
    if (IsBusy(written))
        return false; // those that were written already are found again
    if (written != CatalogResult::Done)
        qWarning("scanned pictures couldn't be stored: %d", static_cast<int>(written));

    // A program that is killed here leaves pictures whose mark is missing: the next scan brings the rest.
    std::vector<CDBAssetRec> complete;
    for (size_t i = 0; i < pictures.size(); ++i) {
        const ScannedPicture& picture = pictures[i];
        if (records[i].ASSET_ID == 0)
            continue;
        if (!(records[i].LookupStatus & AssetLookup::Added))
            records[i].LoadedFields &= ~records[i].OnlyWhenAdded; // the entry knows what people have said
        picture.entry->MergeRecord(records[i]);
        if (HasItsAssignments(*picture.entry))
            continue;
        TakeOverAssignments(picture);
        CDBAssetRec& mark = complete.emplace_back();
        mark.ASSET_ID = records[i].ASSET_ID;
        mark.HASORVDBSC = TriState::Yes;
        mark.ChangedFields = mark.LoadedFields = AssetField::HASORVDBSC;
    }
    WriteThumbnails(pictures);
    if (!complete.empty() && !database.Do(Request::UpdateAssets, complete, false, false, missing))
        qWarning("scanned pictures will be scanned again");
    return true;
}

void CCatalogWriter::WriteThumbnails(const std::vector<ScannedPicture>& pictures)
{
    constexpr int64_t largest = 1; // its definition
    std::vector<CDBThumbnailRec> thumbnails;
    for (const ScannedPicture& picture : pictures) {
        const int64_t assetID = picture.entry->GetAssetID(LoadMode::Loaded);
        if (assetID == 0 || picture.thumbnail.bytes.isEmpty())
            continue;
        CDBThumbnailRec& thumbnail = thumbnails.emplace_back();
        thumbnail.ASSET_ID = assetID;
        thumbnail.THM_DEF_ID = largest;
        thumbnail.WIDTH = picture.thumbnail.size.width();
        thumbnail.HEIGHT = picture.thumbnail.size.height();
        thumbnail.THUMBNAIL = picture.thumbnail.bytes;
        thumbnail.IS_EMBED = picture.thumbnail.isEmbedded;
    }
    if (!thumbnails.empty()) // what isn't stored is made again when it is shown
        m_dataManager.GetDatabase()->Do(Request::SetThumbnailBatch, largest, thumbnails);
}

// A new picture brings its keywords, categories and collections along.
void CCatalogWriter::TakeOverAssignments(const ScannedPicture& picture)
{
    CDatabaseAccess& database = *m_dataManager.GetDatabase();
    const CDBIDVector asset{picture.entry->GetAssetID(LoadMode::Loaded)};
    const auto assign
        = [&](const QStringList& names, std::map<QString, int64_t>& known, const auto& obtain, const auto& add) {
              for (const QString& name : names) {
                  int64_t& id = known[name];
                  if (id != 0 && add(id))
                      continue;
                  id = obtain(m_dataManager, name); // new, or deleted by a person meanwhile
                  if (id == 0 || !add(id))
                      known.erase(name);
              }
          };
    assign(picture.import.keywords, m_keywords, ObtainKeyword,
        [&](int64_t id) { return database.Do(Request::AddAssetsToKeywords, CDBIDVector{id}, asset); });
    assign(picture.import.categories, m_categories, ObtainCategory,
        [&](int64_t id) { return database.Do(Request::AddAssetsToCategory, id, asset); });
    assign(picture.import.collections, m_collections, ObtainCollection,
        [&](int64_t id) { return database.Do(Request::AddAssetsToCollection, id, asset); });
}
