#include "Common/Catalog/Model/RecordMoves.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Model/AssetFields.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/TrashNotes.h"

#include <cerrno>

using Request = CDatabaseRequestManager;
using enum CatalogResult;

namespace {

// Not when its drive is away, doesn't answer or won't let us look.
bool IsLost(const IDirEntry& entry)
{
    if (entry.IsOnUnmountedVolume())
        return false;
    const auto info = orv::GetFileInfo(entry.GetPath());
    return !info && (info.error().code == ENOENT || info.error().code == ENOTDIR);
}

DirEntryRefCountPtr GetEntry(CDataManager& dataManager, const CDBAssetRec& record)
{
    return dataManager.GetEntryFactory().GetChildEntry(
        dataManager.GetEntryForPlace(record.FolderRootID, record.FolderPath), record.NAME);
}

// The record as it was read, with its FOLDER_ID.
CatalogResult Move(CDBAssetRec record, const IDirEntry& entry)
{
    const int64_t folderID = entry.GetFolderID(true);
    if (std::exchange(record.FOLDER_ID, folderID) != folderID) {
        record.SORT_ORDER = -1; // was its place among others
        record.ChangedFields |= AssetField::SORT_ORDER;
    }
    record.NAME = entry.GetName();
    record.FILE_TP_ID = entry.GetFileTypeID();
    PutFileFacts(entry, record);
    return entry.GetDataManager()->GetDatabase()->Insist(Request::MoveAsset, record);
}

bool MoveToCopy(CDataManager& dataManager, const CDBAssetRec& lost)
{
    std::vector<std::vector<CDBAssetRec>> alike;
    if (!HoldsWork(lost) || !dataManager.GetDatabase()->Do(Request::FindAssetsLike, std::vector{lost}, alike))
        return false;
    for (const CDBAssetRec& other : alike[0]) {
        const DirEntryRefCountPtr copy = GetEntry(dataManager, other);
        if (other.ASSET_ID == lost.ASSET_ID || other.NAME != lost.NAME || HoldsWork(other) || !copy
            || !copy->Exists(true))
            continue;
        const bool moved = MoveRecord(lost.ASSET_ID, *copy);
        copy->ForgetRecord();
        copy->GetAssetID(LoadMode::Catalog);
        return moved;
    }
    return false;
}

} // namespace

bool HoldsWork(const CDBAssetRec& record)
{
    return record.ORVDBUPOFF == TriState::Yes || record.TAGGED == TriState::Yes;
}

bool MoveRecord(int64_t assetID, const IDirEntry& entry)
{
    const CDatabaseAccess& database = *entry.GetDataManager()->GetDatabase();
    CatalogResult result = RecordChanged;
    for (int attempt = 0; attempt < 10 && (result == RecordChanged || result == AlreadyExists); ++attempt) {
        if (int64_t other = 0; result == AlreadyExists
            && database.Do(Request::GetAssetID, entry.GetFolderID(true), entry.GetName(), other) && other != assetID)
            static_cast<void>(database.Insist(Request::DeleteAsset, other)); // the next attempt tells
        CDBAssetRec record;
        result = database.Insist(Request::GetAssetInfo, assetID, AssetField::FOLDER_ID, CDBIDVector(), record);
        if (result == Done)
            result = Move(record, entry);
    }
    return result == Done;
}

CDirRefTable AdoptRecords(const CDirRefTable& files, const std::stop_token& quit)
{
    CDirRefTable adopted;
    if (files.IsEmpty())
        return adopted;
    CDataManager& dataManager = *files[0]->GetDataManager();
    std::vector<CDBAssetRec> facts;
    for (const DirEntryRefCountPtr& file : files) {
        facts.emplace_back().NAME = file->GetName();
        PutFileFacts(*file, facts.back());
    }
    std::vector<std::vector<CDBAssetRec>> alike;
    if (dataManager.GetDatabase()->Insist(Request::FindAssetsLike, facts, alike) != Done)
        return adopted;

    for (size_t i = 0; i < facts.size() && !quit.stop_requested(); ++i) {
        const DirEntryRefCountPtr& file = files[static_cast<int>(i)];
        if (!file->IsFolder() && TrashNotes::Restore(file)) {
            adopted.Add(file);
            continue;
        }
        const auto agreement = [&](const CDBAssetRec& record) {
            return std::tuple(record.NAME == facts[i].NAME,
                SameTimeInMilliseconds(record.FTCREATED, facts[i].FTCREATED), HoldsWork(record));
        };
        std::ranges::stable_sort(alike[i], std::greater(), agreement);
        for (const CDBAssetRec& record : alike[i]) {
            const DirEntryRefCountPtr old = GetEntry(dataManager, record);
            if (!old || file->IsFolder() || !IsLost(*old))
                continue;
            if (Move(record, *file) == Done) { // else another file or program was first
                old->ForgetRecord();
                adopted.Add(file);
                break;
            }
        }
    }
    return adopted;
}

CDirRefTable MarkOrphans(const CDirRefTable& entries, const std::stop_token& quit)
{
    using namespace AssetField;
    constexpr Mask fields = FOLDER_ID | NAME | SIZE | FTMODIFIED | FTCREATED | ORVDBUPOFF | TAGGED | ISORPHAN;
    CDirRefTable orphans;
    for (const DirEntryRefCountPtr& entry : entries) {
        if (quit.stop_requested())
            break;
        const int64_t assetID = entry->IsLink() ? 0 : entry->GetAssetID(LoadMode::Loaded);
        if (assetID == 0 || !IsLost(*entry))
            continue;
        CDataManager& dataManager = *entry->GetDataManager();
        const CDatabaseAccess& database = *dataManager.GetDatabase();
        CDBAssetRec record;
        if (!database.Do(Request::GetAssetInfo, assetID, fields, CDBIDVector(), record))
            continue;
        const bool hasMoved = record.FOLDER_ID != entry->GetFolderID(false) || record.NAME != entry->GetName();
        if (hasMoved || MoveToCopy(dataManager, record)) {
            entry->ForgetRecord();
            continue;
        }
        CDBAssetRec mark = record;
        mark.ISORPHAN = TriState::Yes;
        mark.ChangedFields = ISORPHAN;
        mark.FILE_TP_ID = entry->GetFileTypeID();
        if (record.ISORPHAN == TriState::Yes || database.Do(Request::EditAsset, mark)) { // else the next scan does it
            entry->MergeRecord(mark);
            orphans.Add(entry);
        }
    }
    return orphans;
}
