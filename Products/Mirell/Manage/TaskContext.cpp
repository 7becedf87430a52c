#include "Products/Mirell/Manage/TaskContext.h"

#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"

using enum TaskContext;

TaskContext GetFolderTreeContext(const DirEntryRefCountPtr& folder)
{
    if (!folder)
        return NoFolder;
    if (folder->IsLink() || !folder->IsFolder())
        return FolderLink;
    return folder->IsOnUnmountedVolume() ? OfflineFolder : Folder;
}

TaskContext GetCatalogContext(const CatalogTreeItem& item)
{
    return item.kind == CatalogKind::Heading ? CatalogHeading : item.IsOwn() ? CategoryOrKeyword : FixedCatalogItem;
}

TaskContext GetFileListContext(const CSelectionProperties& selection)
{
    if (selection.count == 0)
        return None;
    if (selection.allImages && selection.count == 1)
        return selection.hasNotEncodable ? UnwritablePicture : Picture;
    if (selection.allImages)
        return selection.hasNotEncodable ? UnwritablePictures : Pictures;
    if (selection.count == 1 && selection.hasFolders)
        return ListedFolder;
    return selection.allArchives ? Archives : Others;
}

TaskContext GetPropertiesContext(const CSelectionProperties& selection)
{
    if (selection.count == 0)
        return PropertiesOfNothing;
    if (!selection.allImages)
        return PropertiesOfOthers;
    if (selection.count > 1)
        return PropertiesOfPictures;
    return selection.hasNotEncodable ? PropertiesOfUnwritablePicture : PropertiesOfPicture;
}
