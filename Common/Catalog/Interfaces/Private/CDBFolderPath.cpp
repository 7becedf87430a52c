#include "Common/Catalog/Interfaces/Private/CDBFolderPath.h"

#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"

CatalogResult CDBFolderPath::Read(int64_t folderID, Folder& folder)
{
    CDBFolderRec record;
    CATALOG_TRY(m_tables.Get<CDBFolderTable>().GetRecord(folderID, record));
    CATALOG_TRY(m_tables.Get<CDBFolderTable>().GetFolderPath(folderID, folder.path));
    CDBFolderRootRec root;
    CATALOG_TRY(m_tables.Get<CDBFolderRootTable>().GetRecord(record.FOLD_RT_ID, root));
    static const QStringList s_removable{"Removable", "CD/DVD", "PhotoDisc", "WPDStorageDrive"};
    folder.rootID = record.FOLD_RT_ID;
    folder.isRemovable = s_removable.contains(root.ROOT_TYPE, Qt::CaseInsensitive);
    return CatalogResult::Success;
}

CatalogResult CDBFolderPath::Complete(CDBAssetRec& record, AssetField::Mask fields)
{
    if (!(fields & (AssetField::FolderPath | AssetField::Removable)))
        return CatalogResult::Success;
    auto known = m_folders.find(record.FOLDER_ID);
    if (known == m_folders.end()) {
        Folder folder;
        CATALOG_TRY(IgnoreNotFound(Read(record.FOLDER_ID, folder))); // one lost folder doesn't spoil a whole list
        known = m_folders.emplace(record.FOLDER_ID, std::move(folder)).first;
    }
    const Folder& folder = known->second;
    if (fields & AssetField::FolderPath) {
        record.FolderRootID = folder.rootID;
        record.FolderPath = folder.path;
    }
    if (fields & AssetField::Removable) {
        record.IsRemovable = folder.isRemovable;
        record.LoadedFields |= AssetField::Removable;
    }
    return CatalogResult::Success;
}
