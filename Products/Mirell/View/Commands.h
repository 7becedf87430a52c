// The commands of the sub-mode View.
#pragma once

#include "Products/Mirell/SubModes/Commands.h"

// clang-format off
ORV_COMMAND(2258, OpenPictures, "Open more pictures, from anywhere\n&Open…", .icon = "folder2-open", .keys = "Ctrl+O")
ORV_COMMAND(2283, WatchAFolder, "Show each new picture as it comes into a folder\n&Watch a folder…", .icon = "binoculars")
ORV_COMMAND(2233, OpenWithItsProgram, "Open the file with the program that the desktop has for it\nOpen w&ith its program")
ORV_COMMAND(2262, RenamePicture, "Give the picture another name\n&Rename…", .icon = "input-cursor-text", .keys = "F2")

ORV_COMMAND(2281, CutPicture, "Move the file to where you paste it\nCu&t", .icon = "scissors", .keys = "Ctrl+X")
ORV_COMMAND(2260, CopyPixels, "Copy the picture itself, for other programs\nC&opy picture", .keys = "Ctrl+C")
ORV_COMMAND(2273, PastePicture, "Show the files of the clipboard, or save its picture\n&Paste", .icon = "clipboard", .keys = "Ctrl+V", .pastes = true)
ORV_COMMAND(12210, TagPicture, "Mark or unmark the picture for later\nT&ag", .icon = "tag", .keys = "Ctrl+T")
ORV_COMMAND(2263, CaptionPicture, "Type a caption for the picture\nCapt&ion…", .keys = "Ctrl+D")
ORV_COMMAND(2328, TurnPictureLeft, "Turn the picture to the left\nTurn le&ft", .icon = "arrow-counterclockwise", .keys = "Ctrl+[")
ORV_COMMAND(2329, TurnPictureRight, "Turn the picture to the right\nTurn right", .icon = "arrow-clockwise", .keys = "Ctrl+]")
ORV_COMMAND(11176, StorePictureUpright, "Turn the pixels as the camera marked them, for programs that ignore the mark\nStore &upright")

ORV_COMMAND(2248, FirstPage, "&First page", .keys = "Shift+Home")
ORV_COMMAND(2249, NextPage, "&Next page", .keys = "Shift+PgDown")
ORV_COMMAND(2250, PreviousPage, "&Previous page", .keys = "Shift+PgUp")
ORV_COMMAND(2251, LastPage, "&Last page", .keys = "Shift+End")
ORV_COMMAND(2324, BetweenPictureAndPages, "Between picture and pa&ges", .keys = "F6")

ORV_COMMAND(2331, ZoomToFrame, "Draw a frame around what you want to see large\nZoom to a &drawn frame", .keys = "Z")
ORV_COMMAND(2338, ZoomToSelection, "Show the selected part as large as the window allows\nZoom to &selection")
ORV_COMMAND(2279, ClearSelection, "Remove the frame from the picture\nCl&ear selection", .keys = "Ctrl+Shift+A")
ORV_COMMAND(2277, KeepZoom, "Keep this zoom for the next pictures\n&Keep this zoom", .keys = "L")
ORV_COMMAND(2160, KeepPosition, "Show the same part of the next pictures\nKeep this &position")
ORV_COMMAND(2432, MagnifyMore, "Magnify &more", .keys = "Alt++; Alt+=")
ORV_COMMAND(2431, MagnifyLess, "Magnify &less", .keys = "Alt+-")

ORV_COMMAND(2340, PixelsAsSquares, "Show enlarged pixels as squares\nPixels as s&quares")
ORV_COMMAND(29789, RawPreview, "Show the camera's own preview of a RAW file, which is there at once\nRA&W preview", .icon = "toggle-on", .keys = "R")

ORV_COMMAND(2371, ScrollTool, "Drag to move the picture, click to see its pixels\n&Scroll tool", .icon = "hand-index", .keys = "H")
ORV_COMMAND(2372, SelectTool, "Drag to select a part of the picture\nS&elect tool", .icon = "bounding-box", .keys = "S")
ORV_COMMAND(2373, ZoomTool, "Click to zoom in, with the right button to zoom out\n&Zoom tool", .icon = "search", .keys = "Shift+Z")

ORV_COMMAND(2276, ViewSlideShow, "Show the pictures on the whole screen, one after the other\nSlide s&how", .icon = "play", .keys = "Ctrl+S")
ORV_COMMAND(21858, ViewSlideShowSettings, "Choose how slide shows look\nSlide show setti&ngs…")
ORV_COMMAND(2243, ToggleAdvancing, "Go on to the next picture after a while\n&Start or stop", .icon = "stopwatch", .keys = "Pause")
ORV_COMMAND(2357, AdvancingSettings, "Choose how long each picture is shown, and which one follows\nSe&ttings…")
ORV_COMMAND(2353, PauseAdvancing, "&Pause")
ORV_COMMAND(2354, ResumeAdvancing, "&Go on")
ORV_COMMAND(2269, NextInOrder, "Show the picture that would come next\n&Next in its order", .keys = "Ctrl+PgDown")
ORV_COMMAND(2271, PreviousInOrder, "Show the picture that came before\nP&revious in its order", .keys = "Ctrl+PgUp")

ORV_COMMAND(2303, HeaderAndFooter, "Write the name, the date or anything else over the picture\nHea&der and footer…")
ORV_COMMAND(2375, ShowHeaderAndFooter, "Show header &and footer", .keys = "Shift+T")
ORV_COMMAND(2286, UseAsBackground, "Show this picture behind all others\nUse as &background")
ORV_COMMAND(2308, NoBackgroundPicture, "No ba&ckground picture")

ORV_COMMAND(22812, InfoPalettePane, "Camera", .keys = "Shift+I")
ORV_COMMAND(2313, MagnifierPane, "Magnifying glass", .keys = "M")
ORV_COMMAND(2310, PagesPane, "Pages")
ORV_COMMAND(2252, ViewToolBar, "&Toolbar", .keys = "T")
ORV_COMMAND(29662, OriginalWhileHeld, "Hold to see the picture before it was edited\nOriginal", .icon = "clock-history", .keys = "O")

ORV_COMMAND(168000, PlayFilm, "Play the video, or let it wait; the space bar does it, too\n&Play")
ORV_COMMAND(1564, FilmFit, "&Fit the window")
ORV_COMMAND(1565, FilmHalfSize, "&50 %")
ORV_COMMAND(1566, FilmActualSize, "&100 %")
ORV_COMMAND(1567, FilmDoubleSize, "&200 %")

ORV_COMMAND(25818, ViewSnapshots, "Look at the picture as its snapshots from Develop show it\nSnaps&hots", .icon = "clock-history")

// A change of the looks here changes no file.
ORV_COMMAND(25675, QuickEffects, "See the pictures in another look; the files stay as they are\nQuick &effects…", .icon = "magic", .keys = "Y")
ORV_COMMAND(29655, NoQuickEffect, "&Original")
ORV_COMMAND(29656, BlackAndWhiteLook, "&Black and white")
ORV_COMMAND(29657, SoftGlowLook, "Soft &glow")
ORV_COMMAND(29658, ToyCameraLook, "&Toy camera")
ORV_COMMAND(29659, SepiaLook, "&Sepia")
ORV_COMMAND(3204, BalancedLight, "See what lies in the dark and in the bright parts of this picture\nBalanced &light", .keys = "Shift+Y")
ORV_COMMAND(2672, LevelsInView, "Stretch the tones of this picture from black to white; you are asked before it is saved\n&Auto levels", .keys = "A")

ORV_COMMAND(2315, DepthBlackAndWhite, "&Black and white")
ORV_COMMAND(2316, Depth16Greys, "&16 greys")
ORV_COMMAND(2317, Depth256Greys, "&256 greys")
ORV_COMMAND(2318, Depth16Colours, "16 &colours")
ORV_COMMAND(2319, Depth256Colours, "256 c&olours")
ORV_COMMAND(2320, Depth16Bit, "Colo&urs in 16 bits")
ORV_COMMAND(2321, Depth24Bit, "Colours in 2&4 bits")
ORV_COMMAND(2322, Depth16BitGreys, "&Greys in 16 bits")
ORV_COMMAND(2323, Depth48Bit, "Colours in 4&8 bits")

ORV_COMMAND(2241, HelpOnView, "Help on what this window shows now\nHelp on this &mode", .keys = "Shift+F1")
ORV_COMMAND(21298, ReleaseNotes, "Read what this version brings\nWhat's &new")
