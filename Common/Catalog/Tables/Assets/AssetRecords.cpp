// Single assets: added, read, changed and deleted.
#include "Common/Catalog/Records/CatalogChange.h"
#include "Common/Catalog/Tables/Assets/AssetColumns.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/Assets/WordTables.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/FileTypeTables.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Thumbnails/CDBDateInfoTable.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"
#include "Common/Catalog/Tables/Upkeep/ActivityTables.h"

#include <algorithm>

using enum CatalogResult;

namespace {

constexpr int s_keywordsText = 40154; // the field that keeps its values through a rescan

// What EditRecord stores; UpdateRecord stores everything but the folder and the date of the record.
constexpr AssetField::Mask s_editable = 0x101E'9FE0'07FF'FFFF;
constexpr AssetField::Mask s_updatable = ~(AssetField::FOLDER_ID | AssetField::RECCREDATE);
constexpr AssetField::Mask s_named = AssetField::FILE_TP_ID | AssetField::FOLDER_ID | AssetField::NAME;

// Of a field with several values; others have none.
CDBIDVector ItemsOf(const CDBFieldValueBase& value)
{
    if (const auto* strings = dynamic_cast<const CDBFieldValueMultiStringList*>(&value))
        return strings->GetValue();
    const auto* list = dynamic_cast<const CDBFieldValueMultiLookupList*>(&value);
    return list ? list->GetValue() : CDBIDVector();
}

void MarkAsStored(const CDBFieldValueRecMap& values)
{
    for (const auto& value : values) {
        if (std::exchange(value->modified, false))
            value->state = FieldValueState::Stored;
    }
}

// The time of the last scan goes in last: an asset without it, because a program was ended in between, is scanned
// again.
bool IsMarkedLast(const CDBAssetRec& record)
{
    const AssetField::Mask fields = record.ChangedFields | s_named;
    return (fields & AssetField::LMTSCNCMPL)
        && (!record.FieldValues.IsEmpty()
            || std::any_of(std::begin(AssetTexts), std::end(AssetTexts),
                [&](const AssetText& text) { return (fields & text.bit) && !(record.*text.text).isEmpty(); }));
}

} // namespace

// --- Reading

void CDBAssetTable::ReadAssetFields(CDBAssetRec& record, AssetField::Mask fields)
{
    if (fields & (AssetField::FolderPath | AssetField::Removable)) // follow from the folder
        fields |= AssetField::FOLDER_ID;
    record.ASSET_ID = CurrentID();
    record.TS = Stamp();
    const auto columns = AssetColumns();
    for (size_t i = 0; i < columns.size(); ++i) {
        if (fields & columns[i].bit)
            columns[i].read(*m_fields[i], record);
    }

    using namespace AssetField;
    if (fields & Memberships)
        record.InCategory = Tables().Get<CDBJoinCategoryAssetTable>().HasLinksForAsset(record.ASSET_ID);
    if (fields & (Memberships | InCollection))
        record.InCollection = Tables().Get<CDBCollectionAssetTable>().HasLinksForAsset(record.ASSET_ID);
    if (fields & (Memberships | HasKeywords | HasText))
        record.HasKeywords = Tables().Get<CDBJoinKeywordAssetTable>().HasLinksForAsset(record.ASSET_ID);
    if (fields & AssetField::HasText) {
        record.HasText = record.HasKeywords || !Get<QString>("CAPTION").isEmpty() || !Get<QString>("AUTHOR").isEmpty()
            || !Get<QString>("NOTES").isEmpty();
    }
    record.LoadedFields |= fields & ~(AssetField::FolderPath | AssetField::Removable);
}

CatalogResult CDBAssetTable::GetAssetInfo(
    int64_t assetID, AssetField::Mask fields, const CDBIDVector& fieldIDs, CDBAssetRec& record)
{
    CATALOG_TRY(SeekID(assetID));
    ReadAssetFields(record, fields);
    return fieldIDs.IsEmpty() ? Success : ReadFieldValues(record.FieldValues, fieldIDs, assetID);
}

CatalogResult CDBAssetTable::ReadFieldValues(CDBFieldValueRecMap& values, const CDBIDVector& fieldIDs, int64_t assetID)
{
    auto& fields = Tables().Get<CDBFieldSetFieldTable>();
    std::map<int64_t, std::vector<const CDBFieldSetFieldRec*>> inSubTables; // one look into each
    for (const int64_t fieldID : fieldIDs) {
        const CDBFieldSetFieldRec* field = fields.Find(fieldID);
        if (!field)
            return NotFound;
        if (field->FS_TABL_ID == FieldNotStored)
            continue;
        if (IsMultiValue(field->DATA_TYPE)) {
            CDBIDVector items;
            CATALOG_TRY(Tables().Get<CDBLookupValueItemTable>().GetValues(assetID, fieldID, items));
            CDBFieldValueBase& value = values.Obtain(field->DATA_TYPE, fieldID);
            if (auto* strings = dynamic_cast<CDBFieldValueMultiStringList*>(&value))
                strings->SetValue(std::move(items));
            else if (auto* list = dynamic_cast<CDBFieldValueMultiLookupList*>(&value))
                list->SetValue(std::move(items));
            value.modified = false;
            value.state = FieldValueState::Stored;
        } else if (field->FS_TABL_ID == FieldInAsset) {
            ReadValue(*field, values.Obtain(field->DATA_TYPE, fieldID));
        } else {
            inSubTables[field->FS_TABL_ID].push_back(field);
        }
    }
    for (const auto& [tableID, tableFields] : inSubTables) {
        if (CDBSubTableBase* table = GetSubTable(tableID))
            CATALOG_TRY(table->ReadValues(assetID, tableFields, values));
    }
    return Success;
}

CatalogResult CDBAssetTable::GetAssetFolderID(int64_t assetID, int64_t& folderID)
{
    folderID = 0;
    CATALOG_TRY(SeekID(assetID));
    folderID = Get<int64_t>("FOLDER_ID");
    return Success;
}

CatalogResult CDBAssetTable::GetShownFolderID(int64_t assetID, int64_t& folderID)
{
    CATALOG_TRY(GetAssetFolderID(assetID, folderID));
    if (IsOnline())
        folderID = 0;
    return Success;
}

CatalogResult CDBAssetTable::FindAssetByFolderAndName(int64_t folderID, const QString& name, int64_t& assetID)
{
    assetID = 0;
    int64_t otherCase = 0;
    CATALOG_TRY(VisitNamed(NameKey(name), "F_ID_TAG", folderID, [&] {
        if (assetID != 0 || CurrentFolderID() != folderID)
            return;
        const QString present = CurrentName();
        if (present == name)
            assetID = CurrentID();
        else if (otherCase == 0 && UpperUtf8(present) == UpperUtf8(name)) // the tag has only the beginning
            otherCase = CurrentID();
    }));
    if (assetID == 0 && otherCase != 0 && Tables().Get<CDBFolderTable>().IgnoresCase(folderID))
        assetID = otherCase;
    return assetID ? Success : NotFound;
}

// --- Writing

void CDBAssetTable::WriteAssetFields(const CDBAssetRec& record, AssetField::Mask fields)
{
    const auto columns = AssetColumns();
    for (size_t i = 0; i < columns.size(); ++i) {
        if (fields & columns[i].bit)
            columns[i].write(*m_fields[i], record);
    }
}

void CDBAssetTable::WriteOwnFieldValues(const CDBAssetRec& record)
{
    const auto& fields = Tables().Get<CDBFieldSetFieldTable>().GetFields();
    for (const auto& value : record.FieldValues) {
        const CDBFieldSetFieldRec* field = fields.Find(value->fieldID);
        if (value->modified && field && field->FS_TABL_ID == FieldInAsset && !IsMultiValue(field->DATA_TYPE))
            WriteValue(*field, *value);
    }
}

QStringList CDBAssetTable::GetWords(const CDBFieldValueBase& value)
{
    if (const auto* text = dynamic_cast<const CDBFieldValueString*>(&value))
        return CreateFTSWordList(text->GetValue());
    if (const auto* memo = dynamic_cast<const CDBFieldValueMemo*>(&value))
        return CreateFTSWordList(memo->GetValue());
    QStringList words;
    for (const int64_t itemID : ItemsOf(value)) {
        CDBLookupListItemRec item;
        if (Succeeded(Tables().Get<CDBLookupListItemTable>().GetRecord(itemID, item)))
            words += CreateFTSWordList(item.VALUE);
    }
    return words;
}

CatalogResult CDBAssetTable::StoreFieldValues(CDBAssetRec& record)
{
    const auto& fields = Tables().Get<CDBFieldSetFieldTable>().GetFields();
    auto& words = Tables().Get<CDBJoinAssetFTSSearchWordTable>();
    std::map<int64_t, std::vector<const CDBFieldSetFieldRec*>> inSubTables;
    for (const auto& value : record.FieldValues) {
        if (!value->modified)
            continue;
        const CDBFieldSetFieldRec* field = fields.Find(value->fieldID);
        if (!field)
            return NotFound;
        if (field->FS_TABL_ID == FieldNotStored)
            continue;

        if (IsMultiValue(field->DATA_TYPE))
            CATALOG_TRY(
                Tables().Get<CDBLookupValueItemTable>().SetValues(record.ASSET_ID, field->FLD_SET_ID, ItemsOf(*value)));
        else if (field->FS_TABL_ID != FieldInAsset)
            inSubTables[field->FS_TABL_ID].push_back(field);
        if (field->IS_FULLTXT == TriState::Yes) {
            const int64_t fieldID = field->FLD_SET_ID;
            CATALOG_TRY(words.RemoveJoinRecsByAssetID(record.ASSET_ID, [=](int64_t id) { return id == fieldID; }));
            CATALOG_TRY(words.AddJoinRecsByAssetID(record.ASSET_ID, GetWords(*value), fieldID));
        }
    }
    for (const auto& [tableID, tableFields] : inSubTables) {
        if (CDBSubTableBase* table = GetSubTable(tableID))
            CATALOG_TRY(table->WriteValues(record.ASSET_ID, tableFields, record.FieldValues));
    }
    MarkAsStored(record.FieldValues);
    return Success;
}

CatalogResult CDBAssetTable::StoreFirstFieldValues(const std::vector<CDBAssetRec*>& records)
{
    const auto& fields = Tables().Get<CDBFieldSetFieldTable>().GetFields();
    auto& wordTable = Tables().Get<CDBFTSSearchWordTable>();
    std::vector<CDBLookupValueItemRec> items;
    std::vector<CDBAssetWordRec> words;
    std::map<QString, int64_t> wordIDs; // pictures of one camera have most words in common
    std::map<int64_t, std::vector<CDBSubTableBase::ValuesOfAsset>> inSubTables;
    for (const CDBAssetRec* record : records) {
        for (const auto& value : record->FieldValues) {
            if (!value->modified)
                continue;
            const CDBFieldSetFieldRec* field = fields.Find(value->fieldID);
            if (!field || field->FS_TABL_ID == FieldNotStored) // somebody may have removed the field just now
                continue;

            const int64_t fieldID = field->FLD_SET_ID;
            if (IsMultiValue(field->DATA_TYPE)) {
                for (const int64_t itemID : ItemsOf(*value))
                    if (itemID != 0)
                        items.push_back({.FLD_SET_ID = fieldID, .ASSET_ID = record->ASSET_ID, .LLITEM_ID = itemID});
            } else if (field->FS_TABL_ID != FieldInAsset) {
                auto& assets = inSubTables[field->FS_TABL_ID];
                if (assets.empty() || assets.back().assetID != record->ASSET_ID)
                    assets.push_back({record->ASSET_ID, &record->FieldValues, {}});
                assets.back().fields.push_back(field);
            }
            if (field->IS_FULLTXT == TriState::Yes)
                for (const QString& word : GetWords(*value)) {
                    int64_t& wordID = wordIDs[word];
                    if (wordID == 0)
                        CATALOG_TRY(wordTable.ObtainWordID(word, wordID));
                    words.push_back({record->ASSET_ID, wordID, fieldID});
                }
        }
    }
    CATALOG_TRY(Tables().Get<CDBLookupValueItemTable>().AddFirstValues(std::move(items)));
    CATALOG_TRY(Tables().Get<CDBJoinAssetFTSSearchWordTable>().AddJoinRecs(std::move(words)));
    for (const auto& [tableID, assets] : inSubTables) {
        if (CDBSubTableBase* table = GetSubTable(tableID))
            CATALOG_TRY(table->WriteFirstValues(assets));
    }
    for (CDBAssetRec* record : records)
        MarkAsStored(record->FieldValues);
    return Success;
}

CatalogResult CDBAssetTable::StoreWords(const CDBAssetRec& record, AssetField::Mask fields, bool replace)
{
    auto& words = Tables().Get<CDBJoinAssetFTSSearchWordTable>();
    for (const auto& [bit, text, wordFieldID] : AssetTexts) {
        if (!(fields & bit))
            continue;
        if (replace)
            CATALOG_TRY(words.RemoveJoinRecsByAssetID(
                record.ASSET_ID, [id = wordFieldID](int64_t fieldID) { return fieldID == id; }));
        if (!(record.*text).isEmpty())
            CATALOG_TRY(words.AddJoinRecsByAssetID(record.ASSET_ID, CreateFTSWordList(record.*text), wordFieldID));
    }
    return Success;
}

void CDBAssetTable::NotifyDates(AssetField::Mask fields)
{
    uint32_t changes = 0;
    for (const auto& [bit, change] : {std::pair(AssetField::FTCREATED, CatalogChange::CreationDates),
             std::pair(AssetField::FTMODIFIED, CatalogChange::ModificationDates),
             std::pair(AssetField::ORVDATE, CatalogChange::CatalogDates),
             std::pair(AssetField::EXIFDATE, CatalogChange::ExifDates)}) {
        if (fields & bit)
            changes |= change;
    }
    Tables().NotifyChange(changes);
}

CatalogResult CDBAssetTable::MarkScanned(CDBAssetRec& record)
{
    CATALOG_TRY(SeekID(record.ASSET_ID));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockRow());
    const bool hasAll = SameTimeInMilliseconds(record.TS, Stamp()); // nobody has said anything since it was written
    WriteAssetFields(record, AssetField::LMTSCNCMPL);
    CATALOG_TRY(WriteRow());
    if (hasAll)
        record.TS = Stamp();
    return Success;
}

CatalogResult CDBAssetTable::AddRecord(CDBAssetRec& record)
{
    CATALOG_TRY(AddRecordAlone(record));
    return CompleteAdded({&record});
}

CatalogResult CDBAssetTable::AddRecordAlone(CDBAssetRec& record)
{
    CATALOG_TRY(Tables().Get<CDBFolderTable>().CheckIDExists(record.FOLDER_ID));
    CATALOG_TRY(Tables().Get<CDBFileTypeTable>().CheckIDExists(record.FILE_TP_ID));
    if (record.NAME.isEmpty())
        return BadArgument;
    const auto& known = Tables().Get<CDBFieldSetFieldTable>().GetFields();
    for (const auto& value : record.FieldValues)
        if (value->modified && !known.Find(value->fieldID))
            return NotFound;

    const AssetField::Mask fields = record.ChangedFields | s_named;
    {
        const Unlocker unlocker(*this);
        CATALOG_TRY(LockAppend());
        int64_t present = 0;
        if (const CatalogResult found = FindAssetByFolderAndName(record.FOLDER_ID, record.NAME, present);
            found != NotFound) {
            if (!Succeeded(found))
                return found;
            record.ASSET_ID = present;
            return AlreadyExists;
        }
        record.RECCREDATE = record.ORVDBLMT = GetCurrentFileTime();
        CATALOG_TRY(AppendRow([&] {
            if (!Data().hasAutoIncrement())
                Set("ASSET_ID", record.ASSET_ID);
            WriteAssetFields(record,
                (IsMarkedLast(record) ? fields & ~AssetField::LMTSCNCMPL : fields) | AssetField::RECCREDATE
                    | AssetField::ORVDBLMT);
            WriteOwnFieldValues(record);
        }));
        record.ASSET_ID = CurrentID();
        record.TS = Stamp();
    }
    // Whoever deletes a folder looks for its files once more afterwards. What comes still later is found here.
    if (Tables().Get<CDBFolderTable>().CheckIDExists(record.FOLDER_ID) == NoSuchRecord) {
        if (SeekID(record.ASSET_ID) == Success && Get<int64_t>("FOLDER_ID") == record.FOLDER_ID)
            CATALOG_TRY(IgnoreNotFound(DeleteRecordByID(record.ASSET_ID)));
        record.ASSET_ID = 0;
        return NoSuchRecord;
    }
    return StoreWords(record, fields, false);
}

CatalogResult CDBAssetTable::CompleteAdded(const std::vector<CDBAssetRec*>& records)
{
    if (Data().hasAutoIncrement()) {
        CATALOG_TRY(StoreFirstFieldValues(records));
    } else { // an id may have been there before, with values
        for (CDBAssetRec* record : records)
            CATALOG_TRY(StoreFieldValues(*record));
    }
    for (CDBAssetRec* record : records) {
        if (IsMarkedLast(*record))
            CATALOG_TRY(IgnoreNotFound(MarkScanned(*record))); // deleted meanwhile: the others count
        NotifyDates(std::exchange(record->ChangedFields, 0) | s_named);
    }
    return Success;
}

CatalogResult CDBAssetTable::AddRecordDirect(CDBAssetRec& record)
{
    record.RECCREDATE = record.ORVDBLMT = GetCurrentFileTime();
    const Unlocker unlocker(*this);
    CATALOG_TRY(AppendRow([&] {
        Set("ASSET_ID", record.ASSET_ID);
        WriteAssetFields(record, ~AssetField::Mask{0});
    }));
    record.ASSET_ID = CurrentID();
    record.TS = Stamp();
    return Success;
}

// The row is the current one and locked.
CatalogResult CDBAssetTable::WriteChanges(CDBAssetRec& record, AssetField::Mask fields)
{
    WriteAssetFields(record, fields);
    WriteOwnFieldValues(record);
    CATALOG_TRY(WriteRow());
    record.FOLDER_ID = Get<int64_t>("FOLDER_ID");
    record.TS = Stamp();
    Unlock();
    CATALOG_TRY(StoreFieldValues(record));
    CATALOG_TRY(StoreWords(record, fields, true));
    record.ChangedFields = 0;
    NotifyDates(fields);
    return Success;
}

CatalogResult CDBAssetTable::EditRecord(CDBAssetRec& record)
{
    CATALOG_TRY(SeekID(record.ASSET_ID));
    const AssetField::Mask fields = record.ChangedFields & s_editable;
    if (fields & AssetField::FOLDER_ID)
        CATALOG_TRY(Tables().Get<CDBFolderTable>().CheckIDExists(record.FOLDER_ID));
    if (fields & AssetField::FILE_TP_ID)
        CATALOG_TRY(Tables().Get<CDBFileTypeTable>().CheckIDExists(record.FILE_TP_ID));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockRow());
    if (Data().deleted()) // just now
        return NotFound;
    if (!SameTimeInMilliseconds(record.TS, Stamp()))
        return RecordChanged;
    CATALOG_TRY(WriteChanges(record, fields));
    return fields & AssetField::FOLDER_ID ? Tables().Get<CDBFolderTable>().CheckIDExists(record.FOLDER_ID) : Success;
}

CatalogResult CDBAssetTable::UpdateRecord(CDBAssetRec& record, bool replaceMetadata)
{
    if (record.ASSET_ID == 0)
        CATALOG_TRY(FindAssetByFolderAndName(record.FOLDER_ID, record.NAME, record.ASSET_ID));
    const AssetField::Mask fields = record.ChangedFields & s_updatable;
    CATALOG_TRY(SeekID(record.ASSET_ID));
    if (fields & AssetField::FILE_TP_ID)
        CATALOG_TRY(Tables().Get<CDBFileTypeTable>().CheckIDExists(record.FILE_TP_ID));
    // Without its mark until all is written: a program that is ended meanwhile leaves it to the next scan.
    const AssetField::Mask mark = replaceMetadata ? fields & AssetField::LMTSCNCMPL : 0;
    if (mark) {
        CDBAssetRec unscanned{.ASSET_ID = record.ASSET_ID};
        CATALOG_TRY(MarkScanned(unscanned));
    }
    if (replaceMetadata)
        CATALOG_TRY(RemoveScannedMetadata(record.ASSET_ID));

    const Unlocker unlocker(*this);
    CATALOG_TRY(LockRow());
    if (Data().deleted()) // just now
        return NotFound;
    if (replaceMetadata && !(fields & AssetField::EXIFDATE))
        Set("EXIFDATE", FileTime::None);
    CATALOG_TRY(WriteChanges(record, fields & ~mark));
    return mark ? MarkScanned(record) : Success;
}

CatalogResult CDBAssetTable::RemoveScannedMetadata(int64_t assetID)
{
    for (const auto& [tableID, table] : m_subTables)
        CATALOG_TRY(table->DeleteAsset(assetID));
    auto& fields = Tables().Get<CDBFieldSetFieldTable>();
    CATALOG_TRY(Tables().Get<CDBJoinAssetFTSSearchWordTable>().RemoveJoinRecsByAssetID(assetID, [&](int64_t fieldID) {
        const CDBFieldSetFieldRec* field = fields.Find(fieldID);
        return field && field->FS_TABL_ID > 0;
    }));
    const CDBFieldSetFieldRec* keywords = fields.FindByText(s_keywordsText);
    return Tables().Get<CDBLookupValueItemTable>().RemoveAssetValues(assetID, keywords ? keywords->FLD_SET_ID : 0);
}

CatalogResult CDBAssetTable::SetAssetFolder(int64_t assetID, int64_t folderID)
{
    CATALOG_TRY(SeekID(assetID));
    CATALOG_TRY(Tables().Get<CDBFolderTable>().CheckIDExists(folderID));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend()); // nobody adds the name meanwhile
    int64_t present = 0;
    CATALOG_TRY(IgnoreNotFound(FindAssetByFolderAndName(folderID, CurrentName(), present)));
    if (present != 0 && present != assetID)
        return AlreadyExists;
    CATALOG_TRY(SeekID(assetID));
    CATALOG_TRY(LockRow());
    const int64_t oldFolderID = CurrentFolderID();
    Set("FOLDER_ID", folderID);
    CATALOG_TRY(WriteRow());
    // Whoever dissolves a folder looks for its files once more afterwards. What comes still later stays where it was.
    const CatalogResult stillThere = Tables().Get<CDBFolderTable>().CheckIDExists(folderID);
    if (stillThere != NoSuchRecord)
        return stillThere;
    Set("FOLDER_ID", oldFolderID);
    CATALOG_TRY(WriteRow());
    return NoSuchRecord;
}

CatalogResult CDBAssetTable::SetFaceEmbedPending(const CDBIDVector& assetIDs, TriState value)
{
    const Unlocker unlocker(*this);
    for (const int64_t assetID : assetIDs) {
        if (!Succeeded(SeekID(assetID)))
            continue;
        CATALOG_TRY(LockRow());
        Set("FACEEBDPD", value);
        CATALOG_TRY(WriteRow());
    }
    return Success;
}

CatalogResult CDBAssetTable::DeleteAsset(int64_t assetID)
{
    for (const auto& [tableID, table] : m_subTables)
        CATALOG_TRY(table->DeleteAsset(assetID));
    const CatalogResult deleted = DeleteRecordByID(assetID);
    CATALOG_TRY(IgnoreNotFound(deleted));
    CATALOG_TRY(Tables().Get<CDBJoinAssetFTSSearchWordTable>().RemoveJoinRecsByAssetID(assetID));
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBJoinActivityAssetTable>().DeleteLinksOfAsset(assetID)));
    CATALOG_TRY(Tables().Get<CDBDateInfoTable>().ClearAssetID(assetID));
    Tables().NotifyChange(CatalogChange::Everything);
    return deleted;
}
