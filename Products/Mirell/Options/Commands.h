// The commands that open the Options dialog.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2050, Options, "Change how the program looks and behaves\n&Options…", .keys = "Alt+O")
ORV_COMMAND(2287, FileTypes, "Choose which files open with MirellDesk in the file manager\n&File types…")
ORV_COMMAND(1425, ColourManagement, "Choose colour profiles and soft proofing\nColour management…")
ORV_COMMAND(2100, CategoryOptions, "Choose how the tree of categories behaves\nOptions of this tree…")
ORV_COMMAND(11140, ThumbnailOptions, "Choose what thumbnails tell\nThumbnail options…")
ORV_COMMAND(10660, PreviewOptions, "Choose how the preview looks\nOptions of the preview…")
ORV_COMMAND(11179, PropertiesOptions, "Choose what the properties pane tells\nOptions of the properties…")
ORV_COMMAND(2546, ExcludeFolder, "Leave the pictures of these folders out of the catalog\nLeave out of the catalog…")
ORV_COMMAND(2540, ExcludedFolders, "Choose folders whose pictures the catalog doesn't take\nExcluded folders…")
