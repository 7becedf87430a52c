// The commands for backups of the catalog.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2197, BackUpCatalog, "Save a copy of the catalog and of your files\nBack up…", .icon = "hdd")
ORV_COMMAND(2198, RestoreCatalog, "Go back to an earlier state of the catalog and your files\nRestore…")
