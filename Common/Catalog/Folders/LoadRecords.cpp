// Fills the catalog records of a whole listing with few requests.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"

namespace {

constexpr size_t RecordsPerRequest = 500; // a request is short enough for others to come between

} // namespace

bool CDirRefTable::LoadRecords(CDataManager& dataManager, uint64_t fields, const std::vector<int64_t>& fieldIds)
{
    CDatabaseAccess* const database = dataManager.GetDatabase();
    if (!database)
        return false;

    std::unordered_map<const IDirEntry*, int64_t> folderIDs; // asked once for each folder
    std::vector<CDBAssetRec> records;
    std::vector<IDirEntry*> asked;
    const auto ask = [&] {
        if (records.empty())
            return true;
        if (database->Insist(CDatabaseRequestManager::LookUpAssets, records, fields, CDBIDVector(fieldIds))
            != CatalogResult::Done)
            return false;
        for (size_t i = 0; i < asked.size(); ++i) {
            records[i].LoadedFields |= fields; // of a missing item, too: the catalog has no values for it
            asked[i]->MergeRecord(records[i]);
        }
        records.clear();
        asked.clear();
        return true;
    };

    for (const DirEntryRefCountPtr& listed : *this) {
        const DirEntryRefCountPtr entry = listed->IsLink() ? listed->GetLinkTarget() : listed; // the link holds it
        if (!entry)
            continue;
        CDBAssetRec record;
        record.ASSET_ID = entry->GetAssetID(LoadMode::Loaded);
        if (record.ASSET_ID == 0) {
            const DirEntryRefCountPtr folder = entry->GetParent();
            const auto [known, isNew] = folderIDs.try_emplace(folder.Get());
            if (isNew && folder) {
                const CCatalogAnswers answers;
                known->second = folder->GetCatalogFolderID(false);
                if (!answers.AreComplete())
                    return false;
            }
            if (known->second == 0)
                continue;
            record.FOLDER_ID = known->second;
            record.NAME = entry->GetName();
        }
        records.push_back(std::move(record));
        asked.push_back(entry.Get());
        if (records.size() == RecordsPerRequest && !ask())
            return false;
    }
    return ask();
}
