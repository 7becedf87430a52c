// The commands that the View window takes in every sub-mode, unless that one has its own way.
#pragma once

#include "Products/Mirell/PictureView/Commands.h"

// clang-format off
ORV_COMMAND(2234, FirstPicture, "Show the first picture\n&First picture", .icon = "skip-start", .keys = "Home")
ORV_COMMAND(2236, LastPicture, "Show the last picture\n&Last picture", .icon = "skip-end", .keys = "End")
ORV_COMMAND(2261, DeletePicture, "Move the picture to the trash\n&Delete", .icon = "trash3", .keys = "Del; Shift+Del; Ctrl+Del")
ORV_COMMAND(2255, ClosePicture, "Take the picture out of this window; its file stays\n&Close picture", .keys = "Ctrl+W")
ORV_COMMAND(2256, CloseAllPictures, "Take all pictures out of this window; their files stay\nClose a&ll pictures")
ORV_COMMAND(2352, LeaveView, "Go back to where you came from\nLea&ve View")
ORV_COMMAND(21947, PreviousMode, "Go back to the mode of before, and forth again\nPrevious mode", .keys = "F12")
ORV_COMMAND(2242, ViewFullScreen, "Show the picture on the whole screen\n&Full screen", .icon = "fullscreen", .keys = "F11; F")
ORV_COMMAND(954, AlwaysOnTop, "&Always on top")
ORV_COMMAND(11007, FilmStrip, "F&ilm strip", .icon = "film-strip")
ORV_COMMAND(29471, ResetViewerLayout, "Put all panes and bars back to their usual places\n&Reset the layout")
ORV_COMMAND(2349, CustomizeView, "Choose the buttons of the toolbar, and the keys\nC&ustomise…")
ORV_COMMAND(2247, ViewStatusBar, "&Status bar", .keys = "B")

// Those that each sub-mode takes for its own picture.
ORV_COMMAND(10420, SavePicture, "Save the picture in its own file\n&Save")
ORV_COMMAND(2280, SavePictureAs, "Save the picture under another name or in another format\nSave &as…", .icon = "save", .keys = "Ctrl+Shift+S")
ORV_COMMAND(2237, ReloadPicture, "Read the picture from its file again\n&Reload", .icon = "arrow-repeat", .keys = "F5")
ORV_COMMAND(22067, ExposureWarning, "Mark highlights without detail red, and such shadows green\n&Exposure warning", .icon = "exclamation-triangle", .keys = "Shift+E")
ORV_COMMAND(29663, ExposureWarningWhileHeld, "Switch the exposure warning while the key is held", .keys = "E")
ORV_COMMAND(29588, WholePathWhileHeld, "Show the whole path while the key is held", .keys = "P")
ORV_COMMAND(22621, SoftProofing, "Show the colours as the printer will make them\n&Soft proofing")
ORV_COMMAND(22623, ProofPerceptual, "&Perceptual")
ORV_COMMAND(22625, ProofRelative, "&Relative colorimetric")
ORV_COMMAND(22626, ProofSaturation, "Sa&turation")
ORV_COMMAND(22627, ProofAbsolute, "&Absolute colorimetric")
