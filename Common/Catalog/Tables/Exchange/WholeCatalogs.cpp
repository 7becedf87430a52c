// All tables at once: a copy of a catalog for another folder, and another catalog that is merged into this one.
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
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
