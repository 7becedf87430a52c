#include "Common/Catalog/Model/CAsset.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Model/AssetFields.h"
#include "Common/Catalog/Model/CatalogValues.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Catalog/Model/PictureImport.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Metadata/CFieldChanges.h"
#include "Common/Metadata/MakerNotes.h"
#include "Common/RImage/Image.h"

#include <array>
#include <thread>

using namespace std::chrono_literals;

namespace {

// Always read together: one look at the row gives them all.
constexpr AssetField::Mask UsualFields = AssetField::ForReading;

// What has no value is as good as loaded when the catalog doesn't know the item.
constexpr AssetField::Mask AllFields = ~AssetField::Mask{0};

// They change without the row.
constexpr AssetField::Mask NotColumns
    = AssetField::Memberships | AssetField::HasText | AssetField::HasKeywords | AssetField::InCollection;

// Those that the picture's file can tell.
constexpr AssetField::Mask FileFields = AssetField::WIDTH | AssetField::HEIGHT | AssetField::BPP | AssetField::NUM_PAGES
    | AssetField::ATTRS | AssetField::EXIFDATE | AssetField::HASEMCPROF | AssetField::RPP | AssetField::RPPUSED
    | AssetField::DEVELOPED | AssetField::SNAPSHOTS | AssetField::IMGEDITED;

CAsset::FileFacts GetFactsFor(StoreMode mode)
{
    return mode == StoreMode::FileAndCatalog ? CAsset::FileFacts::AreRenewed : CAsset::FileFacts::AreKept;
}

} // namespace

bool CAsset::PrepareIdentity(CDBAssetRec& record, bool create) const
{
    record.NAME = m_entry.GetName();
    record.FOLDER_ID = m_entry.GetFolderID(create);
    if (record.FOLDER_ID == 0)
        return false;
    record.FILE_TP_ID = m_entry.GetFileTypeID();
    return true;
}

CDatabaseAccess* CAsset::GetDatabase() const
{
    return m_entry.GetDataManager() ? m_entry.GetDataManager()->GetDatabase() : nullptr;
}

bool CAsset::Ensure(AssetField::Mask fields, LoadMode mode, const CDBIDVector& fieldIDs)
{
    const auto isLoaded = [&] { // under the lock
        return (m_record.LoadedFields & fields) == fields
            && std::all_of(fieldIDs.begin(), fieldIDs.end(), [&](int64_t id) { return m_record.FieldValues.Find(id); });
    };
    bool loaded = false, isKnown = false, readsFile = mode >= LoadMode::FileAndStore;
    {
        const std::lock_guard lock(m_lock);
        loaded = isLoaded();
        isKnown = m_record.ASSET_ID != 0;
        if (mode == LoadMode::Loaded)
            return m_record.ASSET_ID != 0;
    }
    if (mode == LoadMode::CatalogAgain || (readsFile ? !isKnown : !loaded))
        AskCatalog(fields, fieldIDs);
    {
        const std::lock_guard lock(m_lock);
        readsFile = readsFile
            || (mode == LoadMode::CatalogOrFile && !m_isFileRead && m_record.HASEXIFSCN != TriState::Yes
                && ((fields & FileFields) != 0 || !fieldIDs.IsEmpty()));
    }
    if (readsFile) {
        ReadFile();
        if (mode == LoadMode::FileAndStore)
            Commit(false, FileFacts::AreRenewed);
    }
    const std::lock_guard lock(m_lock);
    return m_record.ASSET_ID != 0;
}

bool CAsset::AskCatalog(AssetField::Mask fields, const CDBIDVector& fieldIDs)
{
    CDatabaseAccess* const database = GetDatabase();
    if (!database || m_entry.IsExcluded())
        return false;

    std::vector<CDBAssetRec> records(1);
    std::unique_lock lock(m_lock);
    records[0].ASSET_ID = m_record.ASSET_ID;
    const auto stamp = m_record.TS;
    lock.unlock();
    const CCatalogAnswers answers;
    if (records[0].ASSET_ID == 0 && !PrepareIdentity(records[0], false)) {
        if (answers.AreComplete()) // else ask again next time
            Merge(CDBAssetRec(), AllFields);
        return false;
    }
    CDBIDVector stored;
    for (const int64_t id : fieldIDs)
        if (id > 0)
            stored.Add(id);
    if (database->Insist(CDatabaseRequestManager::LookUpAssets, records, fields | UsualFields, stored)
        != CatalogResult::Done)
        return false; // as above
    const bool found = !(records[0].LookupStatus & AssetLookup::Missing) && records[0].ASSET_ID != 0;
    if (!found) {
        Merge({.ASSET_ID = records[0].ASSET_ID, .LookupStatus = AssetLookup::Missing}, AllFields);
        return false;
    }
    Merge(records[0], fields | UsualFields);
    lock.lock();
    if (m_record.TS == stamp)        // else it was written meanwhile
        m_record.TS = records[0].TS; // the row's own, also in a catalog that was restored
    return true;
}

void CAsset::ReadFile()
{
    if ((!m_entry.IsImage() && !m_entry.IsMedia()) || !m_entry.Exists(true))
        return;
    const orv::FileTime modified = m_entry.GetModifiedTime(LoadMode::Loaded);
    const QString path = m_entry.GetPath();
    const auto image = orv::OpenImageShared(path);
    CDataManager* const dataManager = m_entry.GetDataManager();
    CDBFieldValueRecMap known;
    bool isInCatalog = false;
    {
        const std::lock_guard lock(m_lock);
        isInCatalog = m_record.ASSET_ID != 0;
        known.Merge(m_record.FieldValues);
    }
    const PictureImport import = ImportPicture(
        path, *image, dataManager ? dataManager->GetMetadataHandler() : nullptr, isInCatalog ? &known : nullptr);

    const std::lock_guard lock(m_lock);
    if (m_isFileRead && m_entry.HasFileInfo() && m_entry.GetModifiedTime(LoadMode::Loaded) != modified)
        return; // written again meanwhile: whoever saw that reads it
    AssetField::Mask fields = import.record.LoadedFields & ~(m_record.ChangedFields & ~m_fromFile);
    if (m_record.ASSET_ID != 0)
        fields &= ~OwnAssetFields; // what people said since then counts
    CopyAssetFields(import.record, m_record, fields);
    m_record.ChangedFields |= fields;
    m_fromFile |= fields;
    m_pMakerNote.reset();
    m_record.FieldValues.Merge(import.record.FieldValues);
    m_isFileRead = true;
}

// ---- metadata fields

bool CAsset::GetFieldValue(const CMetadataFieldDefn& field, MetadataValue& value, LoadMode mode)
{
    if (mode != LoadMode::Loaded)
        Ensure(0, mode, {GetFieldKey(field)});
    const std::lock_guard lock(m_lock);
    return ReadFieldValue(field, m_record.FieldValues, value);
}

bool CAsset::GetMakerNoteValue(const CMetadataFieldDefn& field, MetadataValue& value, LoadMode mode)
{
    std::unique_lock lock(m_lock);
    if (mode != LoadMode::Loaded && (!m_pMakerNote || mode >= LoadMode::CatalogAgain)) {
        lock.unlock();
        MetadataValue stored, maker, camera;
        QByteArray bytes;
        QString make, model;
        if (!m_entry.GetMetadata(MDSF_EXIF_STOREDMAKERNOTE, stored, mode) || !stored.GetBinary(bytes))
            return false;
        const LoadMode rest = mode == LoadMode::CatalogOrFile ? mode : LoadMode::Catalog;
        if (m_entry.GetMetadata(MDSF_EXIF_MAKE, maker, rest))
            maker.GetText(make);
        if (m_entry.GetMetadata(MDSF_EXIF_MODEL, camera, rest))
            camera.GetText(model);
        auto texts = std::make_unique<std::map<METADATA_TAG, QString>>();
        if (const auto note = LoadMakerNote(bytes, make, model))
            for (const MakerNoteItem& item : DecodeMakerNote(*note))
                (*texts)[item.field] = item.shown;
        lock.lock();
        m_pMakerNote = std::move(texts);
    }
    if (!m_pMakerNote)
        return ReadFieldValue(field, m_record.FieldValues, value); // when the file has just been read
    const auto found = m_pMakerNote->find(field.GetTag());
    return found != m_pMakerNote->end() && value.SetString(&field, found->second);
}

bool CAsset::SetFieldValue(const CMetadataFieldDefn& field, const MetadataValue& value, StoreMode mode)
{
    CFieldChanges changes;
    if (mode == StoreMode::FileAndCatalog && (!changes.Add(value) || !WriteFieldChanges(m_entry.GetPath(), changes)))
        return false;

    CDBFieldValueRecMap before;
    {
        const std::lock_guard lock(m_lock);
        before = m_record.FieldValues;
        if (field.catalogFieldID == 0 || !StoreFieldValue(field, value, m_record.FieldValues))
            return false;
    }
    if (mode == StoreMode::Record || Commit(true, GetFactsFor(mode)))
        return true;
    const std::lock_guard lock(m_lock);
    m_record.FieldValues = std::move(before);
    return false;
}

bool CAsset::GetAssignments(const CMetadataFieldDefn& field, MetadataValue& value, LoadMode mode)
{
    const METADATA_TAG tag = field.GetTag();
    bool known = false;
    int changes = 0;
    {
        const std::lock_guard lock(m_lock);
        known = m_assignments.contains(tag) && !m_assignments[tag].mayBeOld;
        changes = m_membershipChanges;
    }
    if (const int64_t id = GetAssetID(mode);
        id != 0 && mode != LoadMode::Loaded && (!known || mode == LoadMode::CatalogAgain)) {
        using Request = CDatabaseRequestManager;
        std::map<int64_t, LinkStatus> status;
        const auto ask = [&](const auto& request) { return GetDatabase()->Insist(request, CDBIDVector{id}, status); };
        const CatalogResult answer = tag == MDSF_DB_KEYWORDS ? ask(Request::GetKeywordStatusList)
            : tag == MDSF_DB_CATEGORIES                      ? ask(Request::GetCategoryStatusList)
                                                             : ask(Request::GetCollectionStatusList);
        if (answer != CatalogResult::Done)
            return false;
        MetadataValue::Assignments assignments;
        for (const auto& [node, how] : status)
            assignments.push_back({node, static_cast<int64_t>(how)});
        MetadataValue named;
        QStringList names;
        if (named.SetKeywordList(&field, assignments, m_entry.GetDataManager()))
            named.GetStrings(names); // so that the names are known when a list paints them
        const std::lock_guard lock(m_lock);
        m_assignments[tag] = {std::move(assignments), m_membershipChanges != changes};
    }
    const std::lock_guard lock(m_lock);
    const auto found = m_assignments.find(tag);
    return found != m_assignments.end() && !found->second.items.empty()
        && value.SetKeywordList(&field, found->second.items, m_entry.GetDataManager());
}

void CAsset::Merge(const CDBAssetRec& loaded, AssetField::Mask fields)
{
    const std::lock_guard lock(m_lock);
    const bool isMissing = loaded.ASSET_ID == 0 || loaded.LookupStatus & AssetLookup::Missing;
    if (isMissing && loaded.ASSET_ID != m_record.ASSET_ID)
        return; // was asked before it got the record that it has now
    const int64_t assetID = isMissing ? 0 : loaded.ASSET_ID;
    if (assetID != 0 && assetID == m_record.ASSET_ID && loaded.TS < m_record.TS)
        fields &= ~m_record.LoadedFields | NotColumns; // was read before our last write; others may have been, too
    else
        m_record.TS = loaded.TS;
    m_record.ASSET_ID = assetID;
    if (assetID != 0) // the catalog knows better than the file what people said
        m_record.ChangedFields &= ~(m_fromFile & OwnAssetFields & fields);
    if (fields & AssetField::LMTSCNCMPL && loaded.LMTSCNCMPL != m_record.LMTSCNCMPL)
        m_pMakerNote.reset();
    CopyAssetFields(loaded, m_record, fields & ~m_record.ChangedFields);
    m_record.FieldValues.Merge(loaded.FieldValues);
    if (fields & AssetField::Memberships) {
        ++m_membershipChanges;
        for (auto& [tag, assigned] : m_assignments)
            assigned.mayBeOld = true;
    }
}

void CAsset::Reset()
{
    const std::lock_guard lock(m_lock);
    // What somebody says just now stays, and goes into the new record.
    const AssetField::Mask said = m_settersAtWork > 0 ? m_record.ChangedFields & ~m_fromFile : 0;
    CDBAssetRec record;
    CopyAssetFields(m_record, record, said);
    record.LoadedFields = record.ChangedFields = said;
    m_record = std::move(record);
    m_assignments.clear();
    m_isFileRead = false;
    m_fromFile = 0;
    m_pMakerNote.reset();
}

int64_t CAsset::GetAssetID(LoadMode mode)
{
    {
        const std::lock_guard lock(m_lock);
        if (m_record.ASSET_ID != 0 || mode == LoadMode::Loaded)
            return m_record.ASSET_ID;
    }
    if (!Ensure(AssetField::NAME, LoadMode::CatalogAgain) && mode == LoadMode::CatalogOrFile)
        Commit(true);
    const std::lock_guard lock(m_lock);
    return m_record.ASSET_ID;
}

bool CAsset::Set(AssetField::Mask fields, StoreMode mode, const std::function<void(CDBAssetRec&)>& change)
{
    CDBAssetRec before;
    {
        const std::lock_guard lock(m_lock);
        CopyAssetFields(m_record, before, fields);
        before.LoadedFields = m_record.LoadedFields & fields;
        before.ChangedFields = m_record.ChangedFields;
        change(m_record);
        m_record.LoadedFields |= fields;
        m_record.ChangedFields |= fields;
        m_fromFile &= ~fields;
        ++m_settersAtWork;
    }
    const bool isStored = mode == StoreMode::Record || Commit(true, GetFactsFor(mode));
    const std::lock_guard lock(m_lock);
    --m_settersAtWork;
    if (isStored)
        return true;
    CopyAssetFields(before, m_record, fields);
    m_record.LoadedFields = (m_record.LoadedFields & ~fields) | before.LoadedFields;
    m_record.ChangedFields = before.ChangedFields;
    return false;
}

// What people say isn't lost because a scan or another program writes the same picture just now.
bool CAsset::Commit(bool addIfMissing, FileFacts facts)
{
    const auto patienceEnds = std::chrono::steady_clock::now() + (addIfMissing ? 10s : 0s);
    for (;;) {
        const CatalogResult result = TryCommit(addIfMissing, facts);
        const bool isOutdated = result == CatalogResult::RecordChanged || result == CatalogResult::DuplicateKey
            || result == CatalogResult::AlreadyExists;
        if (result == CatalogResult::Done && facts == FileFacts::AreRenewed)
            NoteWritten(m_entry);
        if (!(IsBusy(result) || isOutdated) || std::chrono::steady_clock::now() >= patienceEnds)
            return result == CatalogResult::Done;
        if (isOutdated)
            AskCatalog(AssetField::NAME, {}); // changed fields keep their new values
        else
            std::this_thread::sleep_for(50ms);
    }
}

CatalogResult CAsset::TryCommit(bool addIfMissing, FileFacts facts)
{
    CDatabaseAccess* const database = GetDatabase();
    if (!database || m_entry.IsExcluded())
        return CatalogResult::NotFound;

    // One write of an asset at a time, or an older value could be stored last.
    static std::array<std::mutex, 61> turns;
    const std::lock_guard turn(turns[reinterpret_cast<uintptr_t>(this) % turns.size()]);
    std::vector<CDBAssetRec> records(1);
    {
        const std::lock_guard lock(m_lock);
        records[0] = m_record;
        records[0].OnlyWhenAdded = m_fromFile & OwnAssetFields;
    }
    CDBAssetRec sent;
    CopyAssetFields(records[0], sent, records[0].ChangedFields);
    const bool isNew = records[0].ASSET_ID == 0 && addIfMissing;
    CFolderRoots* const roots = isNew ? m_entry.GetDataManager()->GetFolderRoots() : nullptr;
    if (roots && roots->HasLostDriveOf(m_entry.GetPath()) && !m_entry.Exists(true))
        return CatalogResult::NotFound; // the place is on the disk below now
    if (!PrepareIdentity(records[0], addIfMissing))
        return CatalogResult::NotFound;
    if (isNew && m_entry.Exists(true)) {
        const CDirRefTable file({DirEntryRefCountPtr(const_cast<CDirEntry*>(&m_entry))});
        CDirRefTable refused;
        if (!AdoptRecords(file, {}, &refused).IsEmpty()
            || GetAssetID(LoadMode::Loaded) != 0) // another thread has found its record meanwhile
            return CatalogResult::RecordChanged;
        if (!refused.IsEmpty())
            return CatalogResult::NotFound;
    }
    if (records[0].ASSET_ID == 0 || facts == FileFacts::AreRenewed)
        PutFileFacts(m_entry, records[0]); // by these it is known again when others move it

    int32_t missing = 0;
    const CatalogResult result
        = database->Ask(CDatabaseRequestManager::UpdateAssets, records, addIfMissing, false, missing);
    if (records[0].LookupStatus & AssetLookup::CannotBeAdded)
        return CatalogResult::Busy; // its file type or folder is just being added
    if (const DirEntryRefCountPtr folder = m_entry.GetParent(); result == CatalogResult::NoSuchRecord && folder) {
        folder->GetFolder()->ForgetRecord(); // another program has taken it out of the catalog
        return CatalogResult::Busy;
    }
    if (result != CatalogResult::Done)
        return result;
    if (records[0].LookupStatus & AssetLookup::Missing)
        return CatalogResult::NotFound;
    // Moved or renamed while it was written: a new record was made for the old place.
    if (CDBAssetRec now; records[0].LookupStatus & AssetLookup::Added && PrepareIdentity(now, true)
        && (now.FOLDER_ID != records[0].FOLDER_ID || now.NAME != records[0].NAME))
        MoveRecord(records[0].ASSET_ID, m_entry);

    const std::lock_guard lock(m_lock);
    m_record.ASSET_ID = records[0].ASSET_ID;
    m_record.FOLDER_ID = records[0].FOLDER_ID;
    m_record.TS = records[0].TS;
    const AssetField::Mask written = FindEqualFields(sent, m_record, sent.LoadedFields); // else changed again meanwhile
    m_record.ChangedFields &= ~written;
    m_fromFile &= ~written;
    for (const auto& value : m_record.FieldValues)
        value->modified = false;
    return CatalogResult::Done;
}
