#include "Common/Catalog/Model/EntryAssets.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"

std::optional<CatalogedEntries> ObtainAssets(
    CDataManager& dataManager, const CDirRefTable& entries, const std::stop_token& quit)
{
    CDatabaseAccess* const database = dataManager.GetDatabase();
    if (!database)
        return {};

    CDirRefTable wanted;
    std::vector<CDBAssetIDRequest> files; // by the place in `wanted`
    for (const DirEntryRefCountPtr& entry : entries) {
        if (quit.stop_requested())
            return {};
        if (entry->IsExcluded())
            continue;
        CDBAssetIDRequest file;
        file.folderID = entry->GetFolderID(true);
        file.name = entry->GetName();
        file.fileTypeID = entry->GetFileTypeID();
        files.push_back(std::move(file));
        wanted.Add(entry);
    }
    if (files.empty() || !database->Do(CDatabaseRequestManager::GetAssetIDList, files, true) || quit.stop_requested())
        return {};

    CatalogedEntries assets;
    for (size_t i = 0; i < files.size(); ++i)
        if (files[i].assetID != 0) {
            assets.entries.Add(wanted[static_cast<int>(i)]);
            assets.ids.Add(files[i].assetID);
        }
    return assets;
}

CatalogedEntries FindAssets(const CDirRefTable& entries)
{
    CatalogedEntries assets;
    for (const DirEntryRefCountPtr& entry : entries)
        if (const int64_t id = entry->IsExcluded() ? 0 : entry->GetAssetID(LoadMode::Catalog); id != 0) {
            assets.entries.Add(entry);
            assets.ids.Add(id);
        }
    return assets;
}

bool ChangeAssignments(CDataManager& dataManager, const CatalogedEntries& assets, const AssignmentRequest& request)
{
    if (assets.ids.IsEmpty())
        return true;
    if (!request(assets.ids))
        return false;
    dataManager.GetDatabase()->SetEntriesChanged(assets.ids);
    CDirRefTable entries = assets.entries;
    entries.LoadRecords(dataManager, AssetField::Memberships | AssetField::HasText | AssetField::ORVDBUPOFF);
    if (const auto& tell = BrowseHost().OnDirEntriesChanged)
        tell(entries);
    return true;
}
