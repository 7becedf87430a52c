#include "Common/Catalog/Model/EntryAssets.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Model/AssetFields.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Metadata/MetadataValue.h"

#include <unordered_set>

using Request = CDatabaseRequestManager;

namespace {

constexpr AssetField::Mask AssignmentFields = AssetField::Memberships | AssetField::HasText | AssetField::ORVDBUPOFF;

// Those that can have a record; for a link, what it leads to.
CDirRefTable FindOwners(const CDirRefTable& entries)
{
    CDirRefTable real, owners;
    for (const DirEntryRefCountPtr& entry : entries)
        if (const DirEntryRefCountPtr owner = entry->IsLink() ? entry->GetLinkTarget() : entry;
            owner && !owner->IsExcluded())
            real.Add(owner);
    owners.MergeNew(real);
    return owners;
}

CatalogedEntries ThoseWithIDs(const CDirRefTable& owners)
{
    CatalogedEntries assets;
    for (const DirEntryRefCountPtr& entry : owners)
        if (const int64_t id = entry->GetAssetID(LoadMode::Loaded)) {
            assets.entries.Add(entry);
            assets.ids.Add(id);
        }
    return assets;
}

CDirRefTable ThoseWithoutIDs(const CDirRefTable& owners)
{
    return owners.Filter([](const IDirEntry& entry) { return entry.GetAssetID(LoadMode::Loaded) == 0; });
}

CDirRefTable FindUnknown(const CDirRefTable& owners)
{
    return ThoseWithoutIDs(owners).Filter([](const IDirEntry& entry) { return entry.Exists(true); });
}

// False when the catalog refuses.
bool FollowOthers(CDataManager& dataManager, CDirRefTable& owners, const std::stop_token& quit)
{
    if (owners.IsEmpty() || !owners.LoadRecords(dataManager, AssetField::NAME) || !SetApartBeforeScan(owners))
        return false;
    CDirRefTable refused;
    AdoptRecords(FindUnknown(owners), quit, &refused);
    return refused.IsEmpty();
}

// Adds what the catalog doesn't have yet. False when the token asked to stop or the catalog failed.
bool ObtainRecords(CDataManager& dataManager, CDirRefTable& owners, const std::stop_token& quit)
{
    if (!FollowOthers(dataManager, owners, quit))
        return false;
    CDirRefTable unknown = FindUnknown(owners);
    std::vector<CDBAssetRec> records;
    for (const DirEntryRefCountPtr& entry : unknown) {
        if (quit.stop_requested())
            return false;
        CDBAssetRec& record = records.emplace_back();
        record.FOLDER_ID = entry->GetFolderID(true);
        record.NAME = entry->GetName();
        record.FILE_TP_ID = entry->GetFileTypeID();
        PutFileFacts(*entry, record);
    }
    int32_t missing = 0;
    if (!records.empty()
        && dataManager.GetDatabase()->Insist(Request::UpdateAssets, records, true, false, missing)
            == CatalogResult::Done)
        unknown.LoadRecords(dataManager, AssetField::NAME);
    for (const DirEntryRefCountPtr& entry : ThoseWithoutIDs(owners)) // somebody is just moving them or their folder
        if (quit.stop_requested() || entry->GetAssetID(LoadMode::CatalogOrFile) == 0)
            return false;
    return !quit.stop_requested();
}

void ShowAssignments(CDataManager& dataManager, CDirRefTable entries)
{
    entries.LoadRecords(dataManager, AssignmentFields);
    for (const DirEntryRefCountPtr& entry : entries) // a list may show their names
        for (const METADATA_TAG tag : {MDSF_DB_KEYWORDS, MDSF_DB_CATEGORIES, MDSF_DB_COLLECTIONS})
            if (MetadataValue names; entry->GetMetadata(tag, names, LoadMode::Loaded))
                entry->GetMetadata(tag, names, LoadMode::Catalog);
    if (const auto& tell = BrowseHost().OnDirEntriesChanged; tell && !entries.IsEmpty())
        tell(entries);
}

} // namespace

CatalogedEntries FindAssets(const CDirRefTable& entries)
{
    const CDirRefTable owners = FindOwners(entries);
    CDirRefTable unknown = ThoseWithoutIDs(owners);
    const bool areWhole = unknown.IsEmpty() || unknown.LoadRecords(*unknown[0]->GetDataManager(), AssetField::NAME);
    CatalogedEntries assets = ThoseWithIDs(owners);
    assets.areWhole = areWhole;
    return assets;
}

void FollowOthers(const CDirRefTable& files)
{
    CDirRefTable owners
        = files.Filter([](const IDirEntry& file) { return !file.IsFolder() && !file.IsLink() && !file.IsExcluded(); });
    if (!owners.IsEmpty() && owners[0]->GetDataManager()->GetDatabase())
        static_cast<void>(FollowOthers(*owners[0]->GetDataManager(), owners, {})); // else the next scan tries again
}

bool ChangeTree(CDataManager& dataManager, CDBSearchCriteria members, const std::function<bool()>& request)
{
    CDatabaseAccess& database = *dataManager.GetDatabase();
    members.flags |= SearchFlag::WithSubcategories | SearchFlag::WithSubcollections;
    members.resultFields = 0;
    CollectionClass<CDBAssetRec> records;
    if (database.Insist(Request::GetAssetList, members, records) != CatalogResult::Done)
        return false;

    CDBIDVector ids;
    for (const CDBAssetRec& record : records)
        ids.Add(record.ASSET_ID);
    if (!database.SetEntriesChanged(ids) || !request()) // the mark first: without it the change isn't looked after
        return false;
    if (ids.IsEmpty())
        return true;
    const std::unordered_set<int64_t> changed(ids.begin(), ids.end());
    const CDirRefTable held
        = dataManager.GetEntryFactory().FindEntriesBelow(dataManager.GetSpecialEntry(EntryKind::Computer));
    ShowAssignments(dataManager,
        held.Filter([&](const IDirEntry& entry) { return !entry.IsLink() && changed.contains(entry.GetAssetID()); }));
    return true;
}

bool ChangeAssignments(CDataManager& dataManager, const CatalogedEntries& assets, const AssignmentRequest& request)
{
    if (!assets.areWhole)
        return false;
    if (assets.ids.IsEmpty())
        return true;
    if (!dataManager.GetDatabase()->SetEntriesChanged(assets.ids) || !request(assets.ids)) // the mark first, as above
        return false;
    ShowAssignments(dataManager, assets.entries);
    return true;
}

bool AddAssignments(CDataManager& dataManager, const CDirRefTable& entries, const std::stop_token& quit,
    const AssignmentRequest& request)
{
    CDirRefTable owners = FindOwners(entries);
    for (int attempt = 0; attempt < 5; ++attempt) {
        if (!ObtainRecords(dataManager, owners, quit))
            return false;
        const bool done = ChangeAssignments(dataManager, ThoseWithIDs(owners), request);
        if (!done)
            owners.LoadRecords(dataManager, AssetField::NAME);
        if (ThoseWithoutIDs(owners).IsEmpty()) // else they got other records, as their folder is just moving
            return done;
    }
    return false;
}
