#include "Common/Faces/FaceEntries.h"

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/FileFacts.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Utils/FileFormats.h"

#include <functional>

namespace {

bool Change(const DirEntryRefCountPtr& entry, AssetField::Mask fields, const std::function<void(CDBAssetRec&)>& change)
{
    return entry->GetAssetID(LoadMode::CatalogOrFile) != 0
        && static_cast<CDirEntry&>(*entry).NoteInCatalog(fields, change);
}

} // namespace

bool CanDetectFaces(const IDirEntry& entry)
{
    constexpr uint16_t Others = FormatVideo | FormatAudio | FormatAnimated | FormatDocument;
    const QString name = entry.GetName();
    return entry.IsImage() && !(GetFormatFlags(name) & Others) && !name.endsWith(u".svg", Qt::CaseInsensitive)
        && !name.endsWith(u".svgz", Qt::CaseInsensitive) && !entry.IsHidden() && entry.IsCatalogable()
        && !CPrivateFolderRoot::IsPrivate(entry);
}

CDirRefTable FindUnsearched(CDataManager& dataManager, const CDirRefTable& files, bool changedToo)
{
    CDirRefTable pictures = files.Filter(CanDetectFaces);
    if (!pictures.LoadRecords(dataManager, AssetField::LMTFACESCN))
        return {};
    CDirRefTable unsearched;
    for (const DirEntryRefCountPtr& entry : pictures) {
        const CDBAssetRec* const record = entry->LockRecord();
        const FileTime searched = record ? record->LMTFACESCN : FileTime::None;
        entry->UnlockRecord();
        if (IsFileTimeEmpty(searched) || (changedToo && !SameTimeInMilliseconds(searched, GetScanStamp(*entry))))
            unsearched.Add(entry);
    }
    return unsearched;
}

bool IsFaceDetectionUpToDate(const DirEntryRefCountPtr& entry, bool changedToo)
{
    return FindUnsearched(*entry->GetDataManager(), CDirRefTable({entry}), changedToo).IsEmpty();
}

bool SetSearched(const DirEntryRefCountPtr& entry, orv::FileTime stamp)
{
    return Change(entry, AssetField::LMTFACESCN | AssetField::RSVDBOOL1, [=](CDBAssetRec& record) {
        record.LMTFACESCN = stamp;
        record.RSVDBOOL1 = TriState::No;
    });
}

bool SetQueued(const DirEntryRefCountPtr& entry, bool queued)
{
    return Change(entry, AssetField::RSVDBOOL1, [=](CDBAssetRec& record) { record.RSVDBOOL1 = ToTriState(queued); });
}

bool AskForSearch(CDataManager& dataManager, const CDirRefTable& entries, bool again)
{
    CDBIDVector assetIDs;
    for (const DirEntryRefCountPtr& entry : entries)
        if (const int64_t assetID = entry->GetAssetID(LoadMode::Loaded); assetID != 0)
            assetIDs.Add(assetID);
    const CDBAssetRec waiting{.RSVDBOOL1 = TriState::Yes,
        .LMTFACESCN = FileTime::None,
        .ChangedFields = AssetField::RSVDBOOL1 | (again ? AssetField::LMTFACESCN : AssetField::Mask())};
    CDatabaseAccess* const database = dataManager.GetDatabase();
    return database && database->ChangeAssets(assetIDs, waiting);
}

bool SetFacesPending(const DirEntryRefCountPtr& entry, bool pending)
{
    return Change(entry, AssetField::FACEEBDPD, [=](CDBAssetRec& record) { record.FACEEBDPD = ToTriState(pending); });
}

CDirRefTable FindWithNamesLeft(CDataManager& dataManager, const CDirRefTable& files)
{
    CDirRefTable pictures = files.Filter(CanDetectFaces);
    if (!pictures.LoadRecords(dataManager, AssetField::RSVDBOOL2))
        return {};
    return pictures.Filter([](const IDirEntry& entry) {
        const CDBAssetRec* const record = entry.LockRecord();
        const bool isLeft = record && record->RSVDBOOL2 == TriState::Yes;
        entry.UnlockRecord();
        return isLeft;
    });
}

bool AreNamesLeft(const DirEntryRefCountPtr& entry)
{
    return !FindWithNamesLeft(*entry->GetDataManager(), CDirRefTable({entry})).IsEmpty();
}

bool SetNamesLeft(const DirEntryRefCountPtr& entry, bool left)
{
    return AreNamesLeft(entry) == left
        || Change(entry, AssetField::RSVDBOOL2, [=](CDBAssetRec& record) { record.RSVDBOOL2 = ToTriState(left); });
}

DirEntryRefCountPtr FindEntryOfAsset(CDataManager& dataManager, int64_t assetID)
{
    CDatabaseAccess* const database = dataManager.GetDatabase();
    CDBAssetRec record;
    return database
            && database->Do(CDatabaseRequestManager::GetAssetInfo, assetID,
                AssetField::ForList | AssetField::FolderPath, CDBIDVector(), record)
        ? CRecordEntries(dataManager).GetEntry(record)
        : DirEntryRefCountPtr();
}
