// The commands of the Media window. Groups, order and selection have those of the file list.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(1684, ShowMissingFiles, "Show also what the catalog knows of files that are gone\n&Missing files", .icon = "question-circle")
ORV_COMMAND(1685, MediaFoldersPane, "Folders", .icon = "layout-sidebar")
ORV_COMMAND(1686, TimelinePane, "Timeline", .icon = "layout-sidebar-reverse")
ORV_COMMAND(1693, MediaWelcome, "See again what Media mode is for\n&Welcome to Media mode")
ORV_COMMAND(1695, EnlargePicture, "Show one picture as large as the window, or all of them again\n&Enlarge", .icon = "arrows-fullscreen")
ORV_COMMAND(1710, ShowInManage, "Select the same pictures in Manage\nShow in M&anage", .icon = "grid-3x3-gap")
ORV_COMMAND(170100, HelpOnMedia, "Help on Media mode\nHelp on &Media mode")

ORV_COMMAND(41496, RatedAtLeast, "Show pictures with this rating or a better one\nAt &least")
ORV_COMMAND(41497, RatedAtMost, "Show pictures with this rating or a lower one\nAt &most")
ORV_COMMAND(41498, RatedExactly, "Show pictures with just this rating\n&Exactly")

ORV_COMMAND(56551, SortByFormat, "File f&ormat")
ORV_COMMAND(56554, SortByPictureSize, "P&icture size")
ORV_COMMAND(56525, SortByTag, "Ta&gged")

namespace Topic {
inline constexpr int MediaMode = 16;
}
