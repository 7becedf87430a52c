// The commands for whole catalogs.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(22774, NewCatalog, "Begin another catalog\n&New…")
ORV_COMMAND(22773, OpenCatalog, "Work with another catalog\n&Open…")
ORV_COMMAND(2054, ExportCatalog, "Save the catalog, or what it knows of some files, for another computer or person\n&Export…")
ORV_COMMAND(2055, ImportCatalog, "Add what another catalog knows\n&Import…")
ORV_COMMAND(2531, CatalogFolders, "Find missing folders, and tell where moved ones are now\n&Folders…")
ORV_COMMAND(2057, CheckCatalog, "Find missing files, and make the catalog smaller and faster\n&Check and optimise…")
