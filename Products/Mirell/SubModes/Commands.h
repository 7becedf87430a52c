// The commands that the View window takes in every sub-mode, unless that one has its own way.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2234, FirstPicture, "Show the first picture\n&First picture", .icon = "skip-start", .keys = "Home")
ORV_COMMAND(2236, LastPicture, "Show the last picture\n&Last picture", .icon = "skip-end", .keys = "End")
ORV_COMMAND(2261, DeletePicture, "Move the picture to the trash\n&Delete", .icon = "trash3", .keys = "Del; Shift+Del; Ctrl+Del")
ORV_COMMAND(2255, ClosePicture, "Take the picture out of this window; its file stays\n&Close picture", .keys = "Ctrl+W")
ORV_COMMAND(2256, CloseAllPictures, "Take all pictures out of this window; their files stay\nClose a&ll pictures")
ORV_COMMAND(2352, LeaveView, "Go back to where you came from\nLea&ve View")
ORV_COMMAND(2242, ViewFullScreen, "Show the picture on the whole screen\n&Full screen", .icon = "fullscreen", .keys = "F11; F")
ORV_COMMAND(954, AlwaysOnTop, "Always on &top")
ORV_COMMAND(11007, FilmStrip, "F&ilm strip", .icon = "film-strip")
ORV_COMMAND(2247, ViewStatusBar, "&Status bar", .keys = "B")
