// What somebody is working on, as the one number by which the task pane chooses its groups (menus/1999.json).
#pragma once

#include "Products/Mirell/Shell/CSelectionProperties.h"

struct CatalogTreeItem;

// The numbers between these belong to places that can't be browsed: archives, discs, devices, baskets.
enum class TaskContext : int {
    Folder = 0,
    OfflineFolder = 1,
    FolderLink = 2,
    NoFolder = 3,
    CatalogHeading = 4,
    CategoryOrKeyword = 6,
    FixedCatalogItem = 7, // ratings, labels, saved searches, special items
    PropertiesOfNothing = 13,
    PropertiesOfPicture = 14,
    PropertiesOfUnwritablePicture = 17, // of a format that is only read
    PropertiesOfPictures = 18,
    PropertiesOfOthers = 20,
    Search = 41,
    None = 42,
    Picture = 43,
    UnwritablePicture = 44,
    Pictures = 52,
    UnwritablePictures = 53,
    ListedFolder = 58,
    Others = 63,
    Archives = 68,
    Collections = 70,
    Collection = 71, // one that takes pictures
};

[[nodiscard]] TaskContext GetFolderTreeContext(const DirEntryRefCountPtr& folder);
[[nodiscard]] TaskContext GetCatalogContext(const CatalogTreeItem& item);
[[nodiscard]] TaskContext GetFileListContext(const CSelectionProperties& selection);
[[nodiscard]] TaskContext GetPropertiesContext(const CSelectionProperties& selection);
