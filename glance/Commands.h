// The commands of the small viewer.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(4427, GlanceOpen, "&Open…", .icon = "folder2-open", .keys = "Ctrl+O")
ORV_COMMAND(4416, GlanceSaveAs, "Save the picture under another name or in another format\nSave &as…", .keys = "Ctrl+S")
ORV_COMMAND(32841, GlanceToManage, "Show this picture in its folder in MirellDesk\n&Manage", .icon = "grid-3x3-gap", .keys = "Return; Enter")
ORV_COMMAND(32842, GlanceToView, "Open this picture in MirellDesk\n&View", .icon = "eye")
ORV_COMMAND(32847, GlanceToMedia, "Show all pictures in MirellDesk\nMed&ia", .icon = "collection-play")
ORV_COMMAND(32846, GlanceToEdit, "Edit this picture in MirellDesk\n&Edit", .icon = "layers", .keys = "Ctrl+E")
ORV_COMMAND(32831, GlanceToDevelop, "Develop this picture in MirellDesk\nDeve&lop", .icon = "sliders")
ORV_COMMAND(4400, GlancePrint, "&Print…", .icon = "printer", .keys = "Ctrl+P")
ORV_COMMAND(32779, GlanceRename, "Re&name…", .keys = "F2")
ORV_COMMAND(32778, GlanceDelete, "Move the picture to the trash\n&Delete", .icon = "trash3", .keys = "Del")
ORV_COMMAND(4412, GlanceClose, "&Close", .keys = "Esc; Ctrl+W")

ORV_COMMAND(4414, GlanceCopy, "Cop&y", .keys = "Ctrl+C")
ORV_COMMAND(32797, GlanceTurnLeft, "Turn the picture anticlockwise\n&Turn left", .icon = "arrow-counterclockwise", .keys = "[; Ctrl+Alt+Left")
ORV_COMMAND(32796, GlanceTurnRight, "Turn the picture clockwise\nTurn &right", .icon = "arrow-clockwise", .keys = "]; Ctrl+Alt+Right")
ORV_COMMAND(32800, GlanceUseForAll, "Open pictures from the file manager with this viewer\n&Use for all pictures")

ORV_COMMAND(32772, GlanceWallpaper, "Fit the picture onto the desktop\n&Fitted", .keys = "Ctrl+Alt+W")
ORV_COMMAND(4404, GlanceWallpaperCentred, "Put the picture in the middle of the desktop\n&Centred", .keys = "Ctrl+Alt+Shift+W")
ORV_COMMAND(4403, GlanceWallpaperTiled, "Cover the desktop with small copies of the picture\n&Tiled", .keys = "Ctrl+Shift+W")
ORV_COMMAND(4405, GlanceWallpaperBack, "Bring back the wallpaper that the desktop had before\n&Bring back the old one", .keys = "Ctrl+R; Alt+W")
ORV_COMMAND(32802, GlanceOptions, "&Options…", .keys = "Alt+O")

ORV_COMMAND(4417, GlancePrevious, "Previo&us picture", .icon = "chevron-left", .keys = "PgUp")
ORV_COMMAND(4418, GlanceNext, "Ne&xt picture", .icon = "chevron-right", .keys = "PgDown")
ORV_COMMAND(4420, GlanceFirst, "First picture", .keys = "Home")
ORV_COMMAND(4421, GlanceLast, "Last picture", .keys = "End")
ORV_COMMAND(4422, GlancePreviousPage, "Previous page", .keys = "Shift+PgUp")
ORV_COMMAND(4423, GlanceNextPage, "Next page", .keys = "Shift+PgDown")
ORV_COMMAND(4424, GlanceFirstPage, "First page", .keys = "Shift+Home")
ORV_COMMAND(4425, GlanceLastPage, "Last page", .keys = "Shift+End")

ORV_COMMAND(4407, GlanceZoomIn, "Zoom in", .icon = "zoom-in", .keys = "+; =")
ORV_COMMAND(4406, GlanceZoomOut, "Zoom out", .icon = "zoom-out", .keys = "-")
ORV_COMMAND(4408, GlanceActualSize, "Show every pixel of the picture as one of the screen\n&Actual size", .keys = "/; \\")
ORV_COMMAND(32803, GlanceFitWindow, "Fit to &window", .keys = "*")
ORV_COMMAND(4415, GlanceFullScreen, "&Full screen", .icon = "arrows-fullscreen", .keys = "F; F11")
ORV_COMMAND(32795, GlanceToolBar, "&Toolbar", .keys = "Ctrl+Shift+T")
ORV_COMMAND(32788, GlanceStatusBar, "&Status bar", .keys = "Ctrl+Shift+B")
ORV_COMMAND(4410, GlanceReload, "&Reload", .keys = "F5")

ORV_COMMAND(4426, GlanceHelp, "&Help", .keys = "F1")
ORV_COMMAND(32843, GlanceAbout, "&About MirellDesk")
