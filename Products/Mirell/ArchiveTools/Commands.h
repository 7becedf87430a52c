// The commands for archives.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2061, ExtractArchives, "Copy all that the selected archives hold into a folder\nE&xtract to folder…", .icon = "box-arrow-up")
ORV_COMMAND(2070, CreateArchive, "Put the selected files and folders into a new ZIP archive\nCreate &ZIP archive…", .icon = "file-earmark-zip")
