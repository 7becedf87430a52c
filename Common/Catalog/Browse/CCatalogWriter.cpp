#include "Common/Catalog/Browse/CCatalogWriter.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Model/AssetFields.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Records/ClockTime.h"
#include "Common/Catalog/Requests/WriteBack.h"

using namespace std::chrono_literals;
using Request = CDatabaseRequestManager;

namespace {

constexpr size_t MostWaiting = 8;  // batches
constexpr auto WriteBackTime = 1s; // else the program's end would wait for half a minute of scanning

// What the entry's record says before the file's news are in it.
struct Before {
    bool hasWhatTheFileSaid = false; // its keywords, rating and so on were taken over once
    AssetField::Mask emptyFields = 0;
};

Before LookAtRecord(const ScannedPicture& picture)
{
    const IDirEntry& entry = *picture.entry;
    const CDBAssetRec& record = *entry.LockRecord();
    const bool wasIncomplete = record.WIDTH <= 0 && record.SIZE < picture.import.record.SIZE; // still being copied
    // What couldn't be read until now told no date, and got the one of its file.
    const bool hasDateOfFile = record.WIDTH <= 0 && picture.import.record.WIDTH > 0
        && SameTimeInMilliseconds(record.ORVDATE, ToClockTime(picture.import.record.FTMODIFIED));
    const Before before{record.HASORVDBSC == TriState::Yes && !wasIncomplete,
        GetEmptyOwnFields(record) | (hasDateOfFile ? AssetField::ORVDATE : 0)};
    entry.UnlockRecord();
    return before;
}

// When the row was written that the entry shows.
orv::FileTime GetStamp(const IDirEntry& entry)
{
    const orv::FileTime stamp = entry.LockRecord()->TS;
    entry.UnlockRecord();
    return stamp;
}

// The file has been written again since it was read, and whoever saw that reads it again.
bool IsOutdated(const ScannedPicture& picture)
{
    return picture.entry->GetModifiedTime(LoadMode::Loaded) != picture.import.record.FTMODIFIED;
}

CDBAssetRec MakeRecord(const ScannedPicture& picture, const Before& before)
{
    using namespace AssetField;
    const IDirEntry& entry = *picture.entry;
    CDBAssetRec record = picture.import.record;
    record.ASSET_ID = entry.GetAssetID(LoadMode::Loaded);
    record.NAME = entry.GetName();
    record.FOLDER_ID = entry.GetFolderID(true);
    record.FILE_TP_ID = entry.GetFileTypeID();
    record.ISORPHAN = TriState::No;
    record.ChangedFields |= record.LoadedFields | FILE_TP_ID | ISORPHAN;
    record.LoadedFields = record.ChangedFields;

    // What people said in the catalog counts, and so does their silence once they have seen what the file said.
    const Mask mayBeFilled = before.hasWhatTheFileSaid ? (picture.isDated ? Mask{ORVDATE} : 0) : OwnAssetFields;
    record.OnlyWhenAdded = picture.import.ownFields & ~(record.ASSET_ID != 0 ? before.emptyFields & mayBeFilled : 0);
    return record;
}

} // namespace

orv::FileTime GetScanned(const IDirEntry& entry)
{
    const CDBAssetRec* const record = entry.LockRecord();
    const orv::FileTime scanned = record ? record->LMTSCNCMPL : orv::FileTime::None;
    entry.UnlockRecord();
    return scanned;
}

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

void CCatalogWriter::Store(std::vector<ScannedPicture> pictures, Stored stored, const std::stop_token& quit)
{
    std::unique_lock lock(m_lock);
    m_changed.wait(lock, quit, [this] { return m_stopping || m_waiting.size() < MostWaiting; });
    m_waiting.push_back({std::move(pictures), std::move(stored)});
    m_changed.notify_all();
}

void CCatalogWriter::StoreThumbnail(const DirEntryRefCountPtr& entry, EncodedThumbnail thumbnail, orv::FileTime scanned)
{
    const std::lock_guard lock(m_lock);
    if (m_waiting.size() >= 100 * MostWaiting)
        return;
    std::vector<ScannedPicture> one(1);
    one[0].entry = entry;
    one[0].thumbnail = std::move(thumbnail);
    one[0].import.record.LMTSCNCMPL = scanned;
    m_waiting.push_back({.pictures = std::move(one), .stored = {}, .thumbnailsOnly = true});
    m_changed.notify_all();
}

void CCatalogWriter::WaitUntilStored(const std::stop_token& quit)
{
    std::unique_lock lock(m_lock);
    m_changed.wait(lock, quit, [this] { return m_stopping || (m_waiting.empty() && !m_isWriting); });
}

void CCatalogWriter::Work()
{
    auto writtenBack = std::chrono::steady_clock::now();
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
        if (const auto now = std::chrono::steady_clock::now(); now - writtenBack > WriteBackTime) {
            StartWritingBack(m_dataManager.GetCatalogPath());
            writtenBack = now;
        }
        lock.lock();
        m_isWriting = false;
        m_changed.notify_all();
    }
}

void CCatalogWriter::Write(Batch& batch)
{
    if (batch.thumbnailsOnly) {
        std::erase_if(batch.pictures, [](const ScannedPicture& picture) {
            return GetScanned(*picture.entry) != picture.import.record.LMTSCNCMPL;
        });
        WriteThumbnails(batch.pictures);
        return;
    }
    CatalogResult result = WriteRecords(batch.pictures);
    if (result == CatalogResult::NoSuchRecord) { // another program has taken their folder out of the catalog
        for (const ScannedPicture& picture : batch.pictures)
            picture.entry->GetParent()->GetFolder()->ForgetRecord();
        result = WriteRecords(batch.pictures);
    }
    // Those that were written already are found again. While others hold the catalog for long, questions stay without
    // an answer, as when its disk is away.
    constexpr int MostUnanswered = 10;
    for (int unanswered = 0; IsBusy(result) || (result == CatalogResult::QueryFailed && ++unanswered < MostUnanswered);
         result = WriteRecords(batch.pictures)) {
        std::unique_lock lock(m_lock);
        if (m_changed.wait_for(lock, 50ms, [this] { return m_stopping; }))
            return;
    }
    if (result != CatalogResult::Done)
        qWarning("scanned pictures couldn't be stored: %d", static_cast<int>(result));
    CDirRefTable entries;
    for (const ScannedPicture& picture : batch.pictures)
        entries.Add(picture.entry);
    if (batch.stored)
        batch.stored(entries, result == CatalogResult::Done);
}

CatalogResult CCatalogWriter::WriteRecords(std::vector<ScannedPicture>& pictures)
{
    std::erase_if(pictures, [](const ScannedPicture& picture) { // since it was read
        return !picture.entry->Exists() || picture.entry->IsExcluded() || IsOutdated(picture);
    });
    CDirRefTable known;
    for (const ScannedPicture& picture : pictures)
        if (picture.entry->GetAssetID(LoadMode::Loaded) != 0)
            known.Add(picture.entry);
    if (!known.LoadRecords(
            m_dataManager, OwnAssetFields | AssetField::HASORVDBSC | AssetField::WIDTH | AssetField::SIZE))
        return CatalogResult::QueryFailed;

    CDatabaseAccess& database = *m_dataManager.GetDatabase();
    std::vector<Before> before;
    std::vector<CDBAssetRec> records;
    const CCatalogAnswers answers;
    for (const ScannedPicture& picture : pictures) {
        records.push_back(MakeRecord(picture, before.emplace_back(LookAtRecord(picture))));
        if (!answers.AreComplete()) // it seems to have no folder or no type
            return CatalogResult::QueryFailed;
    }
    int32_t missing = 0;
    if (const CatalogResult written = database.Ask(Request::UpdateAssets, records, true, true, missing);
        written != CatalogResult::Done)
        return written;

    // A program that is killed here leaves pictures whose mark is missing: the next scan brings the rest.
    std::vector<const ScannedPicture*> fresh;
    std::vector<CDBAssetRec> marks;
    for (size_t i = 0; i < pictures.size(); ++i) {
        if (!(records[i].LookupStatus & AssetLookup::Added))
            records[i].LoadedFields &= ~records[i].OnlyWhenAdded; // the entry knows what people have said
        if (IsOutdated(pictures[i])) { // just now: what we wrote may have come after the news
            pictures[i].entry->GetWidth(LoadMode::FileAndStore);
        } else {
            pictures[i].entry->MergeRecord(records[i]);
            if (GetStamp(*pictures[i].entry) != records[i].TS) // rated meanwhile: each knows what the other doesn't
                pictures[i].entry->GetWidth(LoadMode::CatalogAgain);
        }
        if (before[i].hasWhatTheFileSaid || pictures[i].ownWords == TriState::Unset)
            continue;
        fresh.push_back(&pictures[i]);
        marks.push_back({.ASSET_ID = records[i].ASSET_ID,
            .HASORVDBSC = pictures[i].ownWords,
            .ChangedFields = AssetField::HASORVDBSC});
    }
    const bool isAssigned = TakeOverAssignments(fresh);
    WriteThumbnails(pictures);
    if (!isAssigned)
        return CatalogResult::QueryFailed;
    return marks.empty() ? CatalogResult::Done : database.Insist(Request::UpdateAssets, marks, false, false, missing);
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
        static_cast<void>(m_dataManager.GetDatabase()->Insist(Request::SetThumbnailBatch, largest, thumbnails));
}

// New pictures bring their keywords, categories and collections along.
bool CCatalogWriter::TakeOverAssignments(const std::vector<const ScannedPicture*>& pictures)
{
    CDatabaseAccess& database = *m_dataManager.GetDatabase();
    QStringList unknown; // a collection may bring thousands
    for (const ScannedPicture* const picture : pictures)
        for (const QString& name : picture->import.keywords)
            if (!m_keywords.contains(name))
                unknown << name;
    if (!unknown.isEmpty())
        m_keywords.merge(ObtainKeywords(m_dataManager, unknown));

    CDirRefTable assigned;
    bool succeeded = true;
    const auto assign = [&](QStringList PictureImport::*names, std::map<QString, int64_t>& known, const auto& obtain,
                            const auto& add) {
        std::map<QString, CDBIDVector> assets; // by name
        for (const ScannedPicture* const picture : pictures)
            for (const QString& name : picture->import.*names) {
                assets[name].Add(picture->entry->GetAssetID(LoadMode::Loaded));
                if (assigned.GetAt(assigned.GetCount() - 1) != picture->entry)
                    assigned.Add(picture->entry);
            }
        for (const auto& [name, ids] : assets) {
            int64_t& id = known[name];
            if (id != 0 && add(id, ids) == CatalogResult::Done)
                continue;
            const CCatalogAnswers answers;
            id = obtain(m_dataManager, name); // new, or deleted by a person meanwhile
            if (id != 0)
                static_cast<void>(add(id, ids));
            else if (answers.AreComplete())
                qWarning("a name in a picture's file can't be one of the catalog");
            succeeded = answers.AreComplete() && succeeded;
        }
    };
    assign(&PictureImport::keywords, m_keywords, ObtainKeyword, [&](int64_t id, const CDBIDVector& assets) {
        return database.Insist(Request::AddAssetsToKeywords, CDBIDVector{id}, assets);
    });
    assign(&PictureImport::categories, m_categories, ObtainCategory, [&](int64_t id, const CDBIDVector& assets) {
        return database.Insist(Request::AddAssetsToCategory, id, assets);
    });
    assign(&PictureImport::collections, m_collections, ObtainCollection, [&](int64_t id, const CDBIDVector& assets) {
        return database.Insist(Request::AddAssetsToCollection, id, assets);
    });
    assigned.LoadRecords(m_dataManager, AssetField::Memberships | AssetField::HasText);
    return succeeded;
}
