#include "Products/Mirell/View/FolderPictures.h"

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Utils/FileFormats.h"

CDirRefTable ListFolderPictures(CDataManager& dataManager, const QString& folder, const std::stop_token& quit)
{
    CDirRefTable all, pictures;
    if (!CBrowseAndScanManager::BrowsePath(dataManager, folder, all, false, quit))
        return {};
    for (const DirEntryRefCountPtr& entry : all)
        if (GetFormatFlags(entry->GetName()) & FormatImage)
            pictures.Add(entry);
    return pictures.SortEntries({}, quit) ? pictures : CDirRefTable();
}
