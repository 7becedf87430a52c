// All tables at once: a copy of a catalog for another folder, and another catalog that is merged into this one.
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/Assets/WordTables.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Faces/FaceTables.h"
#include "Common/Catalog/Tables/Faces/PersonTables.h"
#include "Common/Catalog/Tables/Fields/FileTypeTables.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Thumbnails/CDBDateInfoTable.h"
#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"
#include "Common/Catalog/Tables/Trees/CategoryTables.h"
#include "Common/Catalog/Tables/Trees/CollectionTables.h"
#include "Common/Catalog/Tables/Trees/KeywordTables.h"
#include "Common/Catalog/Tables/Upkeep/AcceleratorTables.h"
#include "Common/Catalog/Tables/Upkeep/ActivityTables.h"
#include "Common/Catalog/Tables/Upkeep/BackupTables.h"
#include "Common/Catalog/Tables/Upkeep/ImportTables.h"
#include "Common/Catalog/Tables/Upkeep/SyncDeviceTables.h"

#include <algorithm>

using enum CatalogResult;

CatalogResult CDBTableManager::ExportTables(const QString& folder, CDBProgress* progress)
{
    // Devices and backups belong to this catalog, not to its copy.
    const CDBTableBase* const own[] = {&Get<CDBSyncDeviceTable>(), &Get<CDBJoinSyncDeviceAssetTable>(),
        &Get<CDBBackupRootTable>(), &Get<CDBBackupUnitTable>(), &Get<CDBJoinBackupAssetTable>()};
    for (CDBTableBase* table : GetAllTables())
        CATALOG_TRY(table->CopyToFolder({.folder = folder, .progress = progress}, std::ranges::count(own, table) > 0));
    return WriteVersionFile(folder);
}

// The folders of these assets up to the tops, and the items that show them.
CatalogResult CDBTableManager::AddFoldersAbove(xbase::IdSet& assetIDs, xbase::IdSet& folderIDs) const
{
    auto& assets = Get<CDBAssetTable>();
    auto& folders = Get<CDBFolderTable>();
    std::vector<int64_t> waiting;
    assetIDs.settle();
    for (const int64_t id : assetIDs.ids) {
        int64_t folderID = 0;
        const CatalogResult found = assets.GetAssetFolderID(id, folderID);
        if (found == NotFound)
            continue;
        CATALOG_TRY(found);
        waiting.push_back(folderID);
        // An empty folder is one, too.
        if (assets.IsFolderItem() && Succeeded(folders.FindChildFolder(folderID, assets.CurrentName(), folderID)))
            waiting.push_back(folderID);
    }
    CDBIDSet seen;
    while (!waiting.empty()) {
        CDBFolderRec folder;
        const int64_t id = waiting.back();
        waiting.pop_back();
        if (id == 0 || !seen.insert(id).second)
            continue;
        CATALOG_TRY(folders.GetRecord(id, folder));
        folderIDs.add(id);
        waiting.push_back(folder.PRNT_ID);
        int64_t itemID = 0;
        CATALOG_TRY(IgnoreNotFound(assets.FindAssetByFolderAndName(folder.PRNT_ID, folder.NAME, itemID)));
        if (itemID != 0)
            assetIDs.add(itemID);
    }
    return Success;
}

CatalogResult CDBTableManager::ExportSelection(
    const QString& folder, const CDBIDVector& assetIDs, CDBProgress* progress)
{
    // What is said about the chosen pictures goes with them, and nothing about others. The rows that name a chosen
    // thing choose further ones: the words of a picture, the persons on its faces.
    struct Choice {
        CDBTableBase* table;
        std::string column, chosenBy;
        std::vector<const char*> chooses = {};
    };
    std::vector<Choice> choices{{&Get<CDBAssetTable>(), "ASSET_ID", "ASSET_ID"},
        {&Get<CDBFolderTable>(), "FOLDER_ID", "FOLDER_ID", {"FOLD_RT_ID"}},
        {&Get<CDBFolderRootTable>(), "FOLD_RT_ID", "FOLD_RT_ID"},
        {&Get<CDBLookupValueItemTable>(), "ASSET_ID", "ASSET_ID"},
        {&Get<CDBJoinCategoryAssetTable>(), "ASSET_ID", "ASSET_ID"},
        {&Get<CDBCollectionAssetTable>(), "ASSET_ID", "ASSET_ID"},
        {&Get<CDBJoinKeywordAssetTable>(), "ASSET_ID", "ASSET_ID"},
        {&Get<CDBJoinActivityAssetTable>(), "ASSET_ID", "ASSET_ID"},
        {&Get<CDBJoinAssetFTSSearchWordTable>(), "ASSET_ID", "ASSET_ID", {"FTSWORD_ID"}},
        {&Get<CDBFTSSearchWordTable>(), "FTSWORD_ID", "FTSWORD_ID"},
        {&Get<CDBFaceTable>(), "ASSET_ID", "ASSET_ID", {"FACE_ID", "DESC_ID"}},
        {&Get<CDBFaceThumbTable>(), "FACE_ID", "FACE_ID"}, {&Get<CDBFaceDescriptorTable>(), "DESC_ID", "DESC_ID"},
        {&Get<CDBRecognizedPersonTable>(), "DESC_ID_R", "DESC_ID", {"PERSON_ID"}},
        {&Get<CDBManualFacePersonTable>(), "FACE_ID", "FACE_ID", {"PERSON_ID"}},
        {&Get<CDBPersonTable>(), "PERSON_ID", "PERSON_ID"}, {&Get<CDBPersonThumbTable>(), "PERSON_ID", "PERSON_ID"}};
    for (const auto& [id, table] : Get<CDBAssetTable>().SubTables())
        choices.push_back({table.get(), "ASSET_ID", "ASSET_ID"});
    for (const auto& [id, table] : m_thumbTables)
        choices.push_back({table.get(), "ASSET_ID", "ASSET_ID"});
    std::vector<const CDBTableBase*> empty{&Get<CDBSyncDeviceTable>(), &Get<CDBJoinSyncDeviceAssetTable>(),
        &Get<CDBBackupRootTable>(), &Get<CDBBackupUnitTable>(), &Get<CDBJoinBackupAssetTable>(),
        &Get<CDBImportRootTable>(), &Get<CDBImportTable>()};
    for (const auto& [id, table] : m_accelTables)
        empty.push_back(table.get());

    std::map<std::string, xbase::IdSet> chosen;
    CDBIDVector expanded;
    CATALOG_TRY(Get<CDBAssetTable>().ExpandAssetSelection(assetIDs, expanded));
    for (const int64_t id : expanded)
        chosen["ASSET_ID"].add(id);
    CATALOG_TRY(AddFoldersAbove(chosen["ASSET_ID"], chosen["FOLDER_ID"]));

    const CopyTarget target{.folder = folder, .progress = progress};
    for (const Choice& choice : choices)
        CATALOG_TRY(
            choice.table->CopySubsetTo(target, choice.column.c_str(), chosen[choice.chosenBy], [&](xbase::Data4& copy) {
                for (const char* column : choice.chooses)
                    chosen[column].add(copy.field(column)->asLong());
            }));
    xbase::IdSet all;
    all.all = true;
    CATALOG_TRY(Get<CDBDateInfoTable>().CopySubsetTo(target, "DATEINFOID", all, [&](xbase::Data4& copy) {
        if (xbase::Field4& picture = *copy.field("ASSET_ID"); !chosen["ASSET_ID"].has(picture.asLong()))
            picture.assignLong(0);
    }));
    for (CDBTableBase* table : GetAllTables())
        if (table != &Get<CDBDateInfoTable>() && std::ranges::count(choices, table, &Choice::table) == 0)
            CATALOG_TRY(table->CopyToFolder(target, std::ranges::count(empty, table) > 0));
    return WriteVersionFile(folder);
}

CatalogResult CDBTableManager::ImportTables(CDBTableManager& source, uint32_t flags, CDBProgress* progress)
{
    // Each table stands after those that it refers to.
    CatalogResult result = Success;
    const auto merge = [&]<class... Table>(std::type_identity<Table>...) {
        ((result = Succeeded(result) ? Get<Table>().MergeFromTable(source.Get<Table>(), flags, progress) : result),
            ...);
        return result;
    };
    const auto mergeNumbered = [&](const auto& ours, const auto& theirs) {
        for (const auto& [id, table] : ours)
            if (const auto same = theirs.find(id); same != theirs.end() && Succeeded(result))
                result = table->MergeFromTable(*same->second, flags, progress);
        return result;
    };
    using std::type_identity;
    CATALOG_TRY(merge(type_identity<CDBActivityTable>(), type_identity<CDBAssetTypeTable>(),
        type_identity<CDBFileTypeTable>(), type_identity<CDBJoinAssetTypeFileTypeTable>(),
        type_identity<CDBLookupListTable>(), type_identity<CDBLookupListItemTable>(),
        type_identity<CDBCategoryRootTable>(), type_identity<CDBCategoryTable>(),
        type_identity<CDBCollectionRootTable>(), type_identity<CDBCollectionTable>(),
        type_identity<CDBCollectionQueryTable>(), type_identity<CDBKeywordTable>(), type_identity<CDBFolderRootTable>(),
        type_identity<CDBFolderTable>(), type_identity<CDBImportRootTable>(), type_identity<CDBImportTable>(),
        type_identity<CDBPersonTable>(), type_identity<CDBPersonThumbTable>(), type_identity<CDBAssetTable>()));
    CATALOG_TRY(mergeNumbered(m_accelTables, source.m_accelTables));
    CATALOG_TRY(mergeNumbered(m_thumbTables, source.m_thumbTables));

    // What the faces of known pictures are called now has to go into their files, too.
    CATALOG_TRY(merge(type_identity<CDBFaceDescriptorTable>(), type_identity<CDBRecognizedPersonTable>()));
    xbase::IdSet renamed;
    CATALOG_TRY(Get<CDBRecognizedPersonTable>().GetMergeMarkedAssets(renamed));
    CATALOG_TRY(merge(type_identity<CDBFaceTable>()));
    CDBIDVector toEmbed(std::vector<int64_t>(renamed.ids.begin(), renamed.ids.end()));
    for (const int64_t id : Get<CDBFaceTable>().GetMergeMarkedAssets().ids)
        toEmbed.Add(id);
    CATALOG_TRY(merge(type_identity<CDBManualFacePersonTable>(), type_identity<CDBFaceThumbTable>(),
        type_identity<CDBDateInfoTable>(), type_identity<CDBSyncDeviceTable>(),
        type_identity<CDBJoinSyncDeviceAssetTable>(), type_identity<CDBJoinCategoryAssetTable>(),
        type_identity<CDBCollectionAssetTable>(), type_identity<CDBJoinKeywordAssetTable>()));
    return toEmbed.IsEmpty() ? Success : Get<CDBAssetTable>().SetFaceEmbedPending(toEmbed, TriState::Yes);
}
