#include "Common/Catalog/Interfaces/CDBAssetInterface.h"

#include "Common/Catalog/Interfaces/Private/CDBFolderPath.h"
#include "Common/Catalog/Records/WaitingName.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Faces/FaceTables.h"
#include "Common/Catalog/Tables/Faces/PersonTables.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/FileTypeTables.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"
#include "Common/Catalog/Tables/Upkeep/SyncDeviceTables.h"

#include <chrono>
#include <thread>

using enum CatalogResult;

namespace {

// The caller's own reference to a record that doesn't exist
CatalogResult CheckReference(CDBTableBase& table, int64_t id)
{
    const CatalogResult found = table.CheckIDExists(id);
    return found == NoSuchRecord ? MissingReference : found;
}

// Who speaks about a picture whose file is just moving may have made a record that knows nothing of the file.
bool MayBeOfOneFile(const CDBAssetRec& one, const CDBAssetRec& other)
{
    const auto isUnknown
        = [](const CDBAssetRec& record) { return record.SIZE == 0 && IsFileTimeEmpty(record.FTMODIFIED); };
    return one.FILE_TP_ID == FolderItemType || isUnknown(one) || isUnknown(other)
        || (one.SIZE == other.SIZE && one.FTMODIFIED == other.FTMODIFIED);
}

} // namespace

// --- Adding, changing, deleting

CatalogResult CDBAssetInterface::AddAsset(CDBAssetRec& record)
{
    if (record.NAME.isEmpty())
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    record.ChangedFields = AssetField::ForAdding;
    return Tables().Get<CDBAssetTable>().AddRecord(record);
}

CatalogResult CDBAssetInterface::AddAssetDirect(CDBAssetRec& record)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBAssetTable>().AddRecordDirect(record);
}

CatalogResult CDBAssetInterface::EditAsset(CDBAssetRec& record)
{
    if (record.NAME.isEmpty())
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    CATALOG_TRY(CheckReference(Tables().Get<CDBFileTypeTable>(), record.FILE_TP_ID));
    return Tables().Get<CDBAssetTable>().EditRecord(record);
}

CatalogResult CDBAssetInterface::SetAssetFolder(int64_t assetID, int64_t folderID)
{
    if (assetID == 0 || folderID == 0)
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    CATALOG_TRY(CheckReference(Tables().Get<CDBFolderTable>(), folderID));
    return Tables().Get<CDBAssetTable>().SetAssetFolder(assetID, folderID);
}

CatalogResult CDBAssetInterface::DeleteAsset(int64_t assetID)
{
    return DeleteAssetNoFolderCheck(assetID);
}

// The asset's row goes last: whoever is stopped in between finds it again and can repeat the whole.
CatalogResult CDBAssetInterface::DeleteAssetNoFolderCheck(int64_t assetID)
{
    if (assetID == 0)
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    for (const auto& [id, table] : Tables().ThumbTables())
        CATALOG_TRY(IgnoreNotFound(table->DeleteImages(assetID)));
    CATALOG_TRY(Tables().Get<CDBLookupValueItemTable>().RemoveAssetValues(assetID));
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBJoinCategoryAssetTable>().DeleteAssetLinks(assetID)));
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBCollectionAssetTable>().DeleteAssetLinks(assetID)));
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBJoinKeywordAssetTable>().DeleteAssetLinks(assetID)));
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBFaceTable>().DeleteFacesOfAsset(assetID)));
    CATALOG_TRY(Tables().Get<CDBJoinSyncDeviceAssetTable>().MarkLinksOfAssetDeleted(assetID));
    return Tables().Get<CDBAssetTable>().DeleteAsset(assetID); // NotFound: there were only leftovers
}

CatalogResult CDBAssetInterface::DeleteAssetsByFolderID(int64_t folderID)
{
    CATALOG_TRY(CheckWritable());
    auto& assets = Tables().Get<CDBAssetTable>();
    CDBIDVector assetIDs;
    CATALOG_TRY(assets.VisitFolder(folderID, [&] {
        assetIDs.Add(assets.CurrentAssetID());
        return Success;
    }));
    for (const int64_t assetID : assetIDs)
        CATALOG_TRY(IgnoreNotFound(DeleteAssetNoFolderCheck(assetID)));
    return Success;
}

CatalogResult CDBAssetInterface::UpdateAssets(
    std::vector<CDBAssetRec>& records, bool addMissing, bool replaceMetadata, int32_t& missingCount)
{
    missingCount = 0;
    CATALOG_TRY(CheckWritable());
    std::vector<CDBAssetRec*> added;
    const CatalogResult updated = UpdateEach(records, addMissing, replaceMetadata, missingCount, added);
    const CatalogResult completed = Tables().Get<CDBAssetTable>().CompleteAdded(added);
    return Succeeded(updated) ? completed : updated;
}

// Leaves in `added` the new assets that aren't complete yet.
CatalogResult CDBAssetInterface::UpdateEach(std::vector<CDBAssetRec>& records, bool addMissing, bool replaceMetadata,
    int32_t& missingCount, std::vector<CDBAssetRec*>& added)
{
    auto& assets = Tables().Get<CDBAssetTable>();
    // Before one is updated that is there: it may be among them.
    const auto complete = [&] { return assets.CompleteAdded(std::exchange(added, {})); };
    for (CDBAssetRec& record : records) {
        record.LookupStatus = 0;
        const AssetField::Mask whenAdded = record.ChangedFields;
        const AssetField::Mask whenThere = record.ChangedFields & ~record.OnlyWhenAdded;
        record.ChangedFields = whenThere;
        CatalogResult updated = Success;
        if (record.ASSET_ID == 0)
            updated = assets.FindAssetByFolderAndName(record.FOLDER_ID, record.NAME, record.ASSET_ID);
        if (Succeeded(updated)) {
            CATALOG_TRY(complete());
            updated = assets.UpdateRecord(record, replaceMetadata);
        }
        CATALOG_TRY(IgnoreNotFound(updated));
        if (Succeeded(updated))
            continue;
        ++missingCount;
        if (!addMissing) {
            record.LookupStatus = AssetLookup::Missing;
            continue;
        }
        if (record.FILE_TP_ID == 0 || record.FOLDER_ID == 0 || record.NAME.isEmpty()) {
            record.LookupStatus = AssetLookup::CannotBeAdded;
            return NotFound;
        }
        record.ChangedFields = whenAdded;
        const CatalogResult alone = assets.AddRecordAlone(record);
        if (alone == AlreadyExists) { // by somebody else just now
            record.ChangedFields = whenThere;
            CATALOG_TRY(complete());
            CATALOG_TRY(assets.UpdateRecord(record, replaceMetadata));
            continue;
        }
        CATALOG_TRY(alone);
        added.push_back(&record);
        record.LookupStatus = AssetLookup::Added;
    }
    return Success;
}

CatalogResult CDBAssetInterface::UpdateFileAndImageTypes(const CDBUpdateFileAndImageTypeRec& changes)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBAssetTable>().UpdateFileAndImageTypes(changes);
}

CatalogResult CDBAssetInterface::FireUpdateAssetsNotification()
{
    Tables().NotifyChange(CatalogChange::Everything);
    return Success;
}

// --- Reading

CatalogResult CDBAssetInterface::GetAssetInfo(
    int64_t assetID, AssetField::Mask fields, const CDBIDVector& fieldIDs, CDBAssetRec& record)
{
    CATALOG_TRY(Tables().Get<CDBAssetTable>().GetAssetInfo(assetID, fields, fieldIDs, record));
    return CDBFolderPath(Tables()).Complete(record, fields);
}

CatalogResult CDBAssetInterface::GetAssetListInfo(const CDBIDVector& assetIDs, AssetField::Mask fields,
    const CDBIDVector& fieldIDs, CollectionClass<CDBAssetRec>& records)
{
    CDBFolderPath paths(Tables());
    for (const int64_t assetID : assetIDs) {
        auto record = std::make_unique<CDBAssetRec>();
        CATALOG_TRY(Tables().Get<CDBAssetTable>().GetAssetInfo(assetID, fields, fieldIDs, *record));
        CATALOG_TRY(paths.Complete(*record, fields));
        records.Add(assetID, std::move(record));
    }
    return Success;
}

CatalogResult CDBAssetInterface::LookUpAssets(
    std::vector<CDBAssetRec>& records, AssetField::Mask fields, const CDBIDVector& fieldIDs)
{
    auto& assets = Tables().Get<CDBAssetTable>();
    CDBFolderPath paths(Tables());
    for (CDBAssetRec& record : records) {
        record.LookupStatus = 0;
        CatalogResult found = Success;
        if (record.ASSET_ID == 0)
            found = assets.FindAssetByFolderAndName(record.FOLDER_ID, record.NAME, record.ASSET_ID);
        if (Succeeded(found))
            found = assets.GetAssetInfo(record.ASSET_ID, fields, fieldIDs, record);
        if (found == NotFound) {
            record.LookupStatus = AssetLookup::Missing;
            continue;
        }
        CATALOG_TRY(found);
        CATALOG_TRY(paths.Complete(record, fields));
    }
    return Success;
}

CatalogResult CDBAssetInterface::GetAssetInfoAllFields(
    const CDBIDVector& assetIDs, CollectionClass<CDBAssetRec>& records)
{
    constexpr int attempts = 6;
    constexpr std::chrono::milliseconds pause(300);
    for (const int64_t assetID : assetIDs) {
        auto record = std::make_unique<CDBAssetRec>();
        CDBIDVector fieldIDs;
        CATALOG_TRY(InitAllFields(record->FieldValues, fieldIDs));
        CatalogResult found = NotFound;
        for (int attempt = 0; found == NotFound && attempt < attempts; ++attempt) {
            if (attempt > 0)
                std::this_thread::sleep_for(pause);
            found = GetAssetInfo(assetID, AssetField::ForReading, fieldIDs, *record);
        }
        CATALOG_TRY(found);
        records.Add(assetID, std::move(record));
    }
    return Success;
}

CatalogResult CDBAssetInterface::GetAssetBasicInfo(
    const CDBIDVector& assetIDs, const CDBIDVector& browseFieldIDs, std::vector<CDBAssetBasicRec>& records)
{
    auto& assets = Tables().Get<CDBAssetTable>();
    std::vector<std::string> columns;
    CATALOG_TRY(assets.GetBrowseColumns(browseFieldIDs, columns));
    for (const int64_t assetID : assetIDs)
        CATALOG_TRY(assets.GetBrowseInfo(assetID, columns, records.emplace_back()));
    return Success;
}

CatalogResult CDBAssetInterface::GetAssetFolderID(int64_t assetID, int64_t& folderID)
{
    return Tables().Get<CDBAssetTable>().GetAssetFolderID(assetID, folderID);
}

CatalogResult CDBAssetInterface::GetAssetIDsForEmbedPending(
    CDBIDVector& catalogData, CDBIDVector& faces, CDBIDVector& both)
{
    return Tables().Get<CDBAssetTable>().GetAssetIDsForEmbedPending(catalogData, faces, both);
}

CatalogResult CDBAssetInterface::GetOfflineEditList(
    bool pending, AssetField::Mask fields, const CDBIDVector& fieldIDs, CollectionClass<CDBAssetRec>& records)
{
    auto& assets = Tables().Get<CDBAssetTable>();
    CDBIDVector assetIDs;
    CATALOG_TRY(assets.VisitOfflineEdits(pending, [&] {
        assetIDs.Add(assets.CurrentAssetID());
        return Success;
    }));
    return GetAssetListInfo(assetIDs, fields, fieldIDs, records);
}

CatalogResult CDBAssetInterface::GetRatingStatusList(const CDBIDVector& assetIDs, std::map<int32_t, int32_t>& status)
{
    return Tables().Get<CDBAssetTable>().GetRatingStatusList(assetIDs, status);
}

bool CDBAssetInterface::HasAsset(int64_t folderID, const QString& name)
{
    int64_t assetID = 0;
    return Succeeded(Tables().Get<CDBAssetTable>().FindAssetByFolderAndName(folderID, name, assetID));
}

// --- Metadata fields

CatalogResult CDBAssetInterface::InitFields(CDBFieldValueRecMap& values, const CDBIDVector& fieldIDs)
{
    for (const int64_t fieldID : fieldIDs) {
        const CDBFieldSetFieldRec* field = Tables().Get<CDBFieldSetFieldTable>().Find(fieldID);
        if (!field)
            return NotFound;
        values.Obtain(field->DATA_TYPE, fieldID);
    }
    return Success;
}

CatalogResult CDBAssetInterface::InitAllFields(CDBFieldValueRecMap& values, CDBIDVector& fieldIDs)
{
    for (const CDBFieldSetFieldRec& field : Tables().Get<CDBFieldSetFieldTable>().GetFields()) {
        if (field.FS_TABL_ID > 0 || IsMultiValue(field.DATA_TYPE)) {
            fieldIDs.Add(field.FLD_SET_ID);
            values.Obtain(field.DATA_TYPE, field.FLD_SET_ID);
        }
    }
    return Success;
}

// --- Copies

CatalogResult CDBAssetInterface::CopyFaces(int64_t sourceID, int64_t copyID, bool& thumbnailMissing)
{
    std::vector<CDBFaceRec> faces;
    CATALOG_TRY(Tables().Get<CDBFaceTable>().GetFacesOfAsset(sourceID, faces));
    auto& thumbnails = Tables().Get<CDBFaceThumbTable>();
    for (CDBFaceRec& face : faces) {
        const DB_FaceTable_FaceID original = face.FACE_ID;
        face.ASSET_ID = copyID;
        CATALOG_TRY(Tables().Get<CDBFaceTable>().AddRecord(face));
        if (face.ISMANUAL) {
            auto& persons = Tables().Get<CDBManualFacePersonTable>();
            CDBManualFacePersonRec link{.FACE_ID = face.FACE_ID};
            CATALOG_TRY(persons.FindPersonByFaceID(original, link.PERSON_ID));
            if (link.PERSON_ID.value != 0)
                CATALOG_TRY(persons.AddRecord(link));
        }
        CDBFaceThumbnailRec thumbnail;
        const CatalogResult found = thumbnails.GetImage(original.value, thumbnail);
        CATALOG_TRY(IgnoreNotFound(found));
        if (Succeeded(found)) {
            thumbnail.FACE_ID = face.FACE_ID.value;
            CATALOG_TRY(thumbnails.AddRecord(thumbnail));
        } else {
            thumbnailMissing = true;
        }
    }
    return Success;
}

CatalogResult CDBAssetInterface::CopyLinks(CDBAssetLinkTable& links, int64_t sourceID, int64_t copyID)
{
    CollectionClass<CDBAssetLinkRec> present;
    CATALOG_TRY(links.GetAssetLinks(sourceID, present));
    for (CDBAssetLinkRec& link : present) {
        link.ASSET_ID = copyID;
        // Its keyword may be gone, or the copy, because another program has just deleted it.
        if (const CatalogResult added = links.AddLink(link); added != AlreadyExists && added != NoSuchRecord)
            CATALOG_TRY(added);
    }
    return Success;
}

CatalogResult CDBAssetInterface::CopyAllLinks(int64_t sourceID, int64_t copyID)
{
    CATALOG_TRY(CopyLinks(Tables().Get<CDBJoinCategoryAssetTable>(), sourceID, copyID));
    CATALOG_TRY(CopyLinks(Tables().Get<CDBCollectionAssetTable>(), sourceID, copyID));
    return CopyLinks(Tables().Get<CDBJoinKeywordAssetTable>(), sourceID, copyID);
}

CatalogResult CDBAssetInterface::CompleteAsset(int64_t assetID, int64_t otherID)
{
    CATALOG_TRY(CheckWritable());
    using Rec = CDBAssetRec;
    constexpr AssetField::Mask development = AssetField::RPP | AssetField::RPPUSED | AssetField::RAWDATE;
    constexpr AssetField::Mask fields = AssetField::FILE_TP_ID | AssetField::SIZE | AssetField::FTMODIFIED
        | AssetField::RATING | AssetField::LABEL | AssetField::CAPTION | AssetField::AUTHOR | AssetField::NOTES
        | AssetField::SNAPSHOTS | AssetField::ORVDATE | AssetField::TAGGED | AssetField::ORVDBUPOFF
        | AssetField::LMTFACESCN | AssetField::FACEEBDPD | development;
    Rec own, other;
    CATALOG_TRY(GetAssetInfo(assetID, fields, {}, own));
    CATALOG_TRY(GetAssetInfo(otherID, fields, {}, other));
    if (!MayBeOfOneFile(own, other))
        return Success;

    Rec lacking{.ASSET_ID = assetID};
    const auto take = [&](auto Rec::*member, AssetField::Mask bit) {
        if (own.*member != Rec().*member || other.*member == Rec().*member)
            return false;
        lacking.*member = other.*member;
        lacking.ChangedFields |= bit;
        return true;
    };
    take(&Rec::RATING, AssetField::RATING);
    take(&Rec::SNAPSHOTS, AssetField::SNAPSHOTS);
    take(&Rec::ORVDATE, AssetField::ORVDATE);
    for (const auto& [text, bit] : {std::pair(&Rec::LABEL, AssetField::LABEL), {&Rec::CAPTION, AssetField::CAPTION},
             {&Rec::AUTHOR, AssetField::AUTHOR}, {&Rec::NOTES, AssetField::NOTES}})
        take(text, bit);
    if (take(&Rec::RPP, development)) {
        lacking.RPPUSED = other.RPPUSED;
        lacking.RAWDATE = other.RAWDATE;
    }
    if (other.TAGGED == TriState::Yes) {
        lacking.TAGGED = TriState::Yes;
        lacking.ChangedFields |= AssetField::TAGGED;
    }
    if (other.ORVDBUPOFF == TriState::Yes) { // what came along isn't in the file yet
        lacking.ORVDBUPOFF = TriState::Yes;
        lacking.ChangedFields |= AssetField::ORVDBUPOFF;
    }
    std::vector<CDBFaceRec> faces;
    CATALOG_TRY(Tables().Get<CDBFaceTable>().GetFacesOfAsset(assetID, faces));
    if (faces.empty()) {
        bool thumbnailMissing = false;
        CATALOG_TRY(CopyFaces(otherID, assetID, thumbnailMissing));
        take(&Rec::LMTFACESCN, AssetField::LMTFACESCN);
        take(&Rec::FACEEBDPD, AssetField::FACEEBDPD);
    }
    if (lacking.ChangedFields != 0)
        CATALOG_TRY(Tables().Get<CDBAssetTable>().UpdateRecord(lacking, false));
    return CopyAllLinks(otherID, assetID);
}

CatalogResult CDBAssetInterface::ReplaceAsset(int64_t assetID, int64_t otherID)
{
    if (assetID == otherID) // another program that joins the same folders has moved it there
        return Success;
    if (assetID == 0) { // Nothing takes its place. InUse: somebody has just said something about it.
        CATALOG_TRY(CheckWritable());
        CATALOG_TRY(Tables().Get<CDBAssetTable>().DeleteReplaced(otherID, 0));
        return IgnoreNotFound(DeleteAssetNoFolderCheck(otherID));
    }
    using namespace AssetField;
    constexpr Mask fields = FILE_TP_ID | SIZE | FTMODIFIED | LMTSCNCMPL | RATING | LABEL | CAPTION | AUTHOR | NOTES
        | TAGGED | ORVDBUPOFF | ORVDBLMT;
    auto& assets = Tables().Get<CDBAssetTable>();
    CDBAssetRec present, replaced;
    if (Succeeded(assets.GetAssetInfo(assetID, fields, {}, present))
        && Succeeded(assets.GetAssetInfo(otherID, fields | NAME | FACEEBDPD, {}, replaced))
        && !MayBeOfOneFile(present, replaced) && (HoldsWork(replaced) || replaced.FACEEBDPD == TriState::Yes)) {
        CDBAssetRec waiting{.ASSET_ID = otherID, .ChangedFields = NAME};
        waiting.NAME = GetWaitingName(GetFileName(replaced), otherID); // its file may turn up elsewhere
        return assets.UpdateRecord(waiting, false);
    }
    CATALOG_TRY(IgnoreNotFound(CompleteAsset(assetID, otherID)));
    const auto takeWhatWasSaidLast = [&](bool isDeleted) -> CatalogResult {
        CDBAssetRec own, said;
        CATALOG_TRY(assets.GetAssetInfo(assetID, fields, {}, own));
        CATALOG_TRY(
            isDeleted ? assets.GetDeletedAsset(otherID, fields, said) : assets.GetAssetInfo(otherID, fields, {}, said));
        if (!MayBeOfOneFile(own, said))
            return Success;
        if (isDeleted)
            CATALOG_TRY(CopyAllLinks(otherID, assetID));
        if (said.ORVDBUPOFF != TriState::Yes || said.ORVDBLMT <= own.ORVDBLMT)
            return Success;

        said.ASSET_ID = assetID;
        said.ChangedFields = ORVDBUPOFF | ORVDBLMT | (said.RATING != 0 ? RATING : 0)
            | (said.LABEL.isEmpty() ? 0 : LABEL) | (said.TAGGED == TriState::Yes ? TAGGED : 0);
        const bool mayQuoteFile = !IsFileTimeEmpty(said.LMTSCNCMPL); // whose texts may be older
        for (const auto& [text, bit] :
            {std::pair(&CDBAssetRec::CAPTION, CAPTION), {&CDBAssetRec::AUTHOR, AUTHOR}, {&CDBAssetRec::NOTES, NOTES}})
            if (!(said.*text).isEmpty() && (!mayQuoteFile || (own.*text).isEmpty()))
                said.ChangedFields |= bit;
        return assets.UpdateRecord(said, false);
    };
    // While both are there, as this program may be ended; and once more, as somebody may speak until its row is gone.
    CATALOG_TRY(IgnoreNotFound(takeWhatWasSaidLast(false)));
    CATALOG_TRY(assets.DeleteReplaced(otherID, assetID));
    CATALOG_TRY(IgnoreNotFound(takeWhatWasSaidLast(true)));
    return IgnoreNotFound(DeleteAssetNoFolderCheck(otherID));
}

CatalogResult CDBAssetInterface::CopyAsset(int64_t sourceID, int64_t folderID, const QString& name, bool withFaces,
    CDBAssetRec& copy, bool& faceThumbnailMissing)
{
    faceThumbnailMissing = false;
    if (sourceID == 0 || folderID == 0 || name.isEmpty())
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    const CDBConnectionCore::NotificationHold hold(m_core); // the caller tells of all his copies at once

    CDBIDVector fieldIDs;
    for (const CDBFieldSetFieldRec& field : Tables().Get<CDBFieldSetFieldTable>().GetFields()) {
        if (field.FS_TABL_ID != FieldNotStored && !CDBAssetTable::IsFixedColumn(field))
            fieldIDs.Add(field.FLD_SET_ID);
    }
    copy = {};
    const CatalogResult read = GetAssetInfo(sourceID, AssetField::ForAdding, fieldIDs, copy);
    copy.ASSET_ID = 0; // until there is one, be it without its links
    CATALOG_TRY(read);
    copy.FOLDER_ID = folderID;
    copy.NAME = name;
    for (const auto& value : copy.FieldValues)
        value->modified = value->state == FieldValueState::Stored;
    if (!withFaces) {
        copy.LMTFACESCN = FileTime::None;
        copy.FACEEBDPD = TriState::Unset;
    }
    // Last: by a record without them whoever comes later sees that it isn't whole.
    CDBAssetRec facts{.SIZE = std::exchange(copy.SIZE, 0),
        .FTMODIFIED = std::exchange(copy.FTMODIFIED, FileTime::None),
        .ChangedFields = AssetField::SIZE | AssetField::FTMODIFIED};
    CATALOG_TRY(AddAsset(copy));

    CATALOG_TRY(CopyAllLinks(sourceID, copy.ASSET_ID));
    if (withFaces)
        CATALOG_TRY(CopyFaces(sourceID, copy.ASSET_ID, faceThumbnailMissing));
    for (const auto& [id, table] : Tables().ThumbTables()) {
        CDBThumbnailRec thumbnail;
        const CatalogResult found = table->GetImage(sourceID, thumbnail);
        CATALOG_TRY(IgnoreNotFound(found));
        if (!Succeeded(found))
            continue;
        thumbnail.ASSET_ID = copy.ASSET_ID;
        CATALOG_TRY(table->AddRecord(thumbnail));
    }
    facts.ASSET_ID = copy.ASSET_ID;
    CATALOG_TRY(Tables().Get<CDBAssetTable>().UpdateRecord(facts, false));
    copy.SIZE = facts.SIZE;
    copy.FTMODIFIED = facts.FTMODIFIED;
    copy.TS = facts.TS;
    return Success;
}
