// The commands of the sub-mode Develop, and the one that leads there.
#pragma once

#include "Products/Mirell/Edit/Commands.h"

// clang-format off
ORV_COMMAND(10556, OpenInDevelop, "Develop the picture; its original stays\nDevelop", .icon = "sliders", .keys = "Ctrl+Alt+D")
ORV_COMMAND(150690, LeaveDevelop, "Go back to where you came from\nLea&ve Develop", .keys = "Ctrl+W")

ORV_COMMAND(150691, CopyOpenSettings, "Copy settings of this picture for others\n&Copy settings…", .icon = "files", .keys = "Ctrl+C")
ORV_COMMAND(150692, PasteOpenSettings, "Give the picture the settings that were copied\n&Paste settings", .icon = "clipboard", .keys = "Ctrl+V")
ORV_COMMAND(150693, UseLastSettings, "Give the picture the settings of the one that was saved last\n&Last used settings", .keys = "Ctrl+L")
ORV_COMMAND(150694, ResetOpenSettings, "Take all settings back to their defaults\nRe&set settings")
ORV_COMMAND(150695, NewSnapshot, "Keep the present settings with the picture under a name\n&New snapshot…", .icon = "clock-history", .keys = "Ctrl+N")
ORV_COMMAND(150696, NewDevelopPreset, "Keep the present settings for other pictures under a name\nSave as pr&eset…", .icon = "bookmark-star")

ORV_COMMAND(150680, TuneTab, "&Tune", .keys = "F6")
ORV_COMMAND(150681, DetailTab, "&Detail", .keys = "F7")
ORV_COMMAND(150682, GeometryTab, "&Geometry", .keys = "F8")
ORV_COMMAND(150683, RepairTab, "&Repair", .keys = "F9")

// For those who give them keys.
ORV_COMMAND(29674, OpenGroup1, "Open the first group of this tab of Develop\nOpen group 1")
ORV_COMMAND(29675, OpenGroup2, "Open the second group of this tab of Develop\nOpen group 2")
ORV_COMMAND(29676, OpenGroup3, "Open the third group of this tab of Develop\nOpen group 3")
ORV_COMMAND(29677, OpenGroup4, "Open the fourth group of this tab of Develop\nOpen group 4")
ORV_COMMAND(29678, OpenGroup5, "Open the fifth group of this tab of Develop\nOpen group 5")
ORV_COMMAND(29679, OpenGroup6, "Open the sixth group of this tab of Develop\nOpen group 6")
ORV_COMMAND(29680, OpenGroup7, "Open the seventh group of this tab of Develop\nOpen group 7")
ORV_COMMAND(29685, SwitchGroup1, "Leave out what the first group of this tab does, or use it again\nSwitch group 1")
ORV_COMMAND(29686, SwitchGroup2, "Leave out what the second group of this tab does, or use it again\nSwitch group 2")
ORV_COMMAND(29687, SwitchGroup3, "Leave out what the third group of this tab does, or use it again\nSwitch group 3")
ORV_COMMAND(29688, SwitchGroup4, "Leave out what the fourth group of this tab does, or use it again\nSwitch group 4")
ORV_COMMAND(29689, SwitchGroup5, "Leave out what the fifth group of this tab does, or use it again\nSwitch group 5")
ORV_COMMAND(29690, SwitchGroup6, "Leave out what the sixth group of this tab does, or use it again\nSwitch group 6")
ORV_COMMAND(29691, SwitchGroup7, "Leave out what the seventh group of this tab does, or use it again\nSwitch group 7")
ORV_COMMAND(29695, CropGrid, "Show or hide the grid in the frame of a crop\nGrid of the crop")
ORV_COMMAND(29694, CropResultWhileHeld, "Show the picture as it is cropped while the key is held")

ORV_COMMAND(150684, DevelopPane, "Develop")
ORV_COMMAND(41323, DevelopHistoryPane, "History")
ORV_COMMAND(41324, SnapshotsPane, "Snapshots")
ORV_COMMAND(41356, DevelopHistogramPane, "Histogram", .keys = "Shift+H")
ORV_COMMAND(41359, DevelopPresetsPane, "Presets")
