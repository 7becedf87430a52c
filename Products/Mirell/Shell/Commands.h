// The commands that several windows and panes take.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2024, NewWindow, "Open this folder in a window of its own\nNew &window", .icon = "window-plus", .keys = "Ctrl+N")
ORV_COMMAND(2025, NewFolder, "Make a folder in the one that is shown\nNew &folder", .icon = "folder-plus", .keys = "Ctrl+Shift+N")
ORV_COMMAND(2103, Cut, "Move the selection to where you paste it\nC&ut", .icon = "scissors", .keys = "Ctrl+X", .isFileCommand = true)
ORV_COMMAND(2104, Copy, "Copy the selection\n&Copy", .icon = "files", .keys = "Ctrl+C", .isFileCommand = true)
ORV_COMMAND(2105, Paste, "Paste what was cut or copied\n&Paste", .icon = "clipboard", .keys = "Ctrl+V", .isFileCommand = true, .pastes = true)
ORV_COMMAND(2108, PasteIntoFolder, "Paste into the selected folder\nPaste into &folder", .isFileCommand = true, .pastes = true)
ORV_COMMAND(2033, CopyToFolder, "Copy the selection into another folder\nCop&y to folder…", .icon = "files", .keys = "Alt+C", .isFileCommand = true)
ORV_COMMAND(2034, MoveToFolder, "Move the selection into another folder\n&Move to folder…", .icon = "folder-symlink", .keys = "Alt+M", .isFileCommand = true)
ORV_COMMAND(2032, Rename, "Give the selection another name\n&Rename", .icon = "input-cursor-text", .keys = "F2", .isFileCommand = true)
ORV_COMMAND(2031, Delete, "Move the selection to the trash\n&Delete", .icon = "trash3", .keys = "Del; Shift+Del", .isFileCommand = true)

ORV_COMMAND(2157, UpFromList, "Up one level", .keys = "Backspace")
ORV_COMMAND(21777, GoToPictures, "Show your picture folder\n&Pictures", .icon = "images", .keys = "Alt+Home")

ORV_COMMAND(1992, NextPicture, "Show the next picture\n&Next picture", .icon = "chevron-right")
ORV_COMMAND(1993, PreviousPicture, "Show the picture before\n&Previous picture", .icon = "chevron-left")
ORV_COMMAND(2155, TurnRight, "Turn the selected pictures to the right\nTurn rig&ht", .icon = "arrow-clockwise", .keys = "Ctrl+]")
ORV_COMMAND(2156, TurnLeft, "Turn the selected pictures to the left\nTur&n left", .icon = "arrow-counterclockwise", .keys = "Ctrl+[")
ORV_COMMAND(2042, SlideShow, "Show pictures on the whole screen, one after the other\nSlide &show", .icon = "play", .keys = "Ctrl+S")

ORV_COMMAND(2114, RateNone, "&No rating", .keys = "Ctrl+0")
ORV_COMMAND(2115, Rate1, "&1 star", .keys = "Ctrl+1")
ORV_COMMAND(2116, Rate2, "&2 stars", .keys = "Ctrl+2")
ORV_COMMAND(2117, Rate3, "&3 stars", .keys = "Ctrl+3")
ORV_COMMAND(2118, Rate4, "&4 stars", .keys = "Ctrl+4")
ORV_COMMAND(2119, Rate5, "&5 stars", .keys = "Ctrl+5")
ORV_COMMAND(22323, LabelNone, "&No label", .keys = "Alt+0")
ORV_COMMAND(22324, LabelRed, "Red", .keys = "Alt+1")
ORV_COMMAND(22325, LabelYellow, "Yellow", .keys = "Alt+2")
ORV_COMMAND(22326, LabelGreen, "Green", .keys = "Alt+3")
ORV_COMMAND(22327, LabelBlue, "Blue", .keys = "Alt+4")
ORV_COMMAND(22328, LabelPurple, "Purple", .keys = "Alt+5")
ORV_COMMAND(12021, Tag, "Mark or unmark the selection for later\n&Tag", .icon = "tag", .keys = "Ctrl+T")

ORV_COMMAND(31049, TagGiven, "Tagged in another pane")
ORV_COMMAND(31050, RatingGiven, "Rated in another pane")
ORV_COMMAND(31055, LabelGiven, "Labelled in another pane")
ORV_COMMAND(31051, CategoryGiven, "A category was given by its key")
ORV_COMMAND(31052, KeywordGiven, "A keyword was given by its key")

// Panes of other features stand behind it.
ORV_COMMAND(2003, PropertiesPane, "Properties")

namespace Cmd {
inline constexpr int OtherNewFolder = 23309; // the same as NewFolder
}
