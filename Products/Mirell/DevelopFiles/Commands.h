// What can be done with the develop settings of pictures that aren't open.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(21973, CopyDevelopSettings, "Copy develop settings of this picture for others\nCopy settings…", .icon = "files", .keys = "Ctrl+Shift+D")
ORV_COMMAND(21974, PasteDevelopSettings, "Give the selected pictures the develop settings that were copied\nPaste settings", .icon = "clipboard", .keys = "Ctrl+Shift+V")
ORV_COMMAND(21485, ResetDevelopSettings, "Take the develop settings of the selected pictures back\nReset settings…")
ORV_COMMAND(21854, DevelopAgain, "Make the selected pictures from their originals and develop settings again, without the later work of Edit\nDevelop again…")
ORV_COMMAND(11060, DevelopSeveral, "Give the selected pictures a preset or the last used settings, and export them if you like\nDevelop several…")
ORV_COMMAND(21901, RebuildDevelopPreviews, "Develop the selected pictures again by the settings that they have\nRebuild previews")
ORV_COMMAND(12022, MakeMissingPreviews, "Develop the camera files that are listed here ahead, where that hasn't been done, so that they show at once\nMake missing previews")
ORV_COMMAND(11024, ReadSettingsFiles, "Take over develop settings from the .rpp files beside the selected pictures\nRead from .rpp files")
ORV_COMMAND(11026, WriteSettingsFiles, "Write the develop settings of the selected pictures into .rpp files beside them\nWrite to .rpp files")
ORV_COMMAND(30984, ExportThePresets, "Write presets of Develop and of the filters into a file, for another computer\nExport presets…")
ORV_COMMAND(30985, ImportThePresets, "Take over presets of Develop and of the filters from files\nImport presets…")
ORV_COMMAND(30866, DevelopSettingsPane, "Develop settings")

// In Develop, for the pictures that are selected in the film strip
ORV_COMMAND(27223, CopyStripSettings, "Copy develop settings of this picture for others\nCopy settings…")
ORV_COMMAND(27224, PasteStripSettings, "Give the selected pictures the develop settings that were copied\nPaste settings")
ORV_COMMAND(27447, ResetStripSettings, "Take the develop settings of the selected pictures back\nReset settings…")
