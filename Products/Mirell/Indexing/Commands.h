// The commands that have whole folders catalogued.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"
#include "Products/Mirell/Chrome/Help.h"

// clang-format off
ORV_COMMAND(29412, ChooseIndexedFolders, "Choose folders that are catalogued while you are away")
ORV_COMMAND(2053, CatalogFolder, "Have the catalog read the pictures of chosen folders\nCatalog folders…", .icon = "folder-plus")
ORV_COMMAND(22005, CatalogTheseFolders, "Have the catalog read the pictures in these folders\nAdd to the catalog…")
// clang-format on

namespace Topic {
inline constexpr int CatalogFolders = 4500;
}
