#include "Products/Mirell/SubModes/FolderPictures.h"

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Utils/FileFormats.h"

CDirRefTable ListFolderPictures(CDataManager& dataManager, const QString& folder, const std::stop_token& quit)
{
    CDirRefTable all;
    if (!CBrowseAndScanManager::BrowsePath(dataManager, folder, all, false, quit))
        return {};
    CDirRefTable pictures
        = all.Filter([](const IDirEntry& entry) { // other systems leave "._IMG_1.jpg" beside each picture of a stick
              return !entry.IsHidden() && (GetFormatFlags(entry.GetName()) & FormatImage) != 0;
          });
    return pictures.SortEntries({}, quit) ? pictures : CDirRefTable();
}
