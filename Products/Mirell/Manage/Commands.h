// The commands of the Manage window itself.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2102, Open, "Open pictures from anywhere\n&Open…", .icon = "folder2-open", .keys = "Ctrl+O")
ORV_COMMAND(2026, NewLink, "Put a link to a file from elsewhere into this folder\nNew &link…", .icon = "link-45deg")
ORV_COMMAND(2139, OpenFolder, "Show what is in this folder\n&Open", .icon = "folder2-open")
ORV_COMMAND(2064, GoToItsFolder, "Open the folder that holds this item\n&Go to its folder")
ORV_COMMAND(2036, CopyPicture, "Copy the picture itself, for other programs\nCopy pictur&e")
ORV_COMMAND(2412, Caption, "Type a caption for each selected file\nCapti&on…", .icon = "card-text", .keys = "Ctrl+D")
ORV_COMMAND(11014, StoreUpright, "Turn the pixels as the camera marked them, for programs that ignore the mark\nStore &upright")

ORV_COMMAND(2194, EarlierFolders, "Show the folders of before", .keys = "F4")
ORV_COMMAND(31190, GoToSearchBox, "Type in the search box\nFocus the &search box", .keys = "Ctrl+E")
ORV_COMMAND(12262, KindsOfFiles, "Choose which kinds of files are shown\n&Kinds of files…", .icon = "funnel")
ORV_COMMAND(2398, LookForNewFiles, "Look now for files that other programs added or removed\nLook for &new files")
ORV_COMMAND(2056, ReadAgain, "Read the selected files again, also those that seem unchanged, and make their thumbnails anew\nRead the files again")
ORV_COMMAND(2399, WatchFolder, "Follow what other programs do in the folders that are shown\nWatch the fol&der")
ORV_COMMAND(2422, SortByOtherProperty, "Sort by any property\nOt&her property…")
ORV_COMMAND(2423, SortByChosenProperty, "Chosen property")
ORV_COMMAND(2183, ForgetOwnOrder, "Forget the order you made by dragging\n&Forget own order")

ORV_COMMAND(1999, TasksPane, "Tasks")
ORV_COMMAND(2235, NextPane, "Next pane", .keys = "F6")
ORV_COMMAND(2229, PreviousPane, "Previous pane", .keys = "Shift+F6")
ORV_COMMAND(2181, HidePanes, "Hide all panes, or bring them back\n&Hide panes", .keys = "Ctrl+Shift+F")
ORV_COMMAND(2149, MenuBar, "&Menu bar", .keys = "Ctrl+M")
ORV_COMMAND(2154, ToolBar, "&Toolbar")
ORV_COMMAND(2151, StatusBar, "&Status bar")
ORV_COMMAND(21780, SaveWorkspace, "Keep this arrangement of panes, bars, keys and columns under a name\n&Save the workspace…")
ORV_COMMAND(2101, ManageWorkspaces, "Rename and delete workspaces\n&Manage workspaces…")
ORV_COMMAND(29463, ResetAllLayouts, "Bring the panes and bars of all modes back to where they were at first\nReset the layouts of all modes…")
ORV_COMMAND(2016, Customize, "Choose what stands in the toolbars and menus\n&Customise…")
ORV_COMMAND(2075, FullScreen, "Use the whole screen\nFu&ll screen", .icon = "arrows-fullscreen", .keys = "F11")
ORV_COMMAND(2162, LeaveFullScreen, "Leave the full screen", .keys = "Esc")

ORV_COMMAND(29790, HelpOnManage, "Help on &Manage mode")
ORV_COMMAND(2211, HelpOnPane, "Help on this &pane", .keys = "Shift+F1")
