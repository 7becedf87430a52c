// The commands for the private folder.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(1998, PrivateFolderPane, "Private folder")
ORV_COMMAND(1576, GoToPrivateFolder, "Go to the private folder")
ORV_COMMAND(21256, OpenPrivateFolder, "Open the private folder with its password\nOpen private folder…", .icon = "unlock")
ORV_COMMAND(21257, ClosePrivateFolder, "Close the private folder in all windows\nClose private folder", .icon = "lock")
ORV_COMMAND(21258, NewPrivateFolder, "Make another private folder with a password of its own\nNew private folder…")
ORV_COMMAND(21261, MoveToPrivateFolder, "Move the selected files and folders into the private folder\nMove to private folder…", .icon = "lock")
ORV_COMMAND(21260, RestoreFromPrivateFolder, "Move the selected files and folders out of the private folder\nRestore from private folder…", .icon = "unlock")
