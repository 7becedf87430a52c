// The commands that every window has.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(29219, ManageMode, "Browse and organise your pictures\nManage", .icon = "grid-3x3-gap")
ORV_COMMAND(29220, MediaMode, "See all the pictures and videos in the catalog\nMedia", .icon = "collection-play")
ORV_COMMAND(29221, ViewMode, "View pictures one at a time\nView", .icon = "eye")
ORV_COMMAND(29222, DevelopMode, "Develop pictures without changing the originals\nDevelop", .icon = "sliders")
ORV_COMMAND(29223, EditMode, "Edit pictures with tools, layers and effects\nEdit", .icon = "layers")
ORV_COMMAND(29224, OnlineMode, "Share and store pictures online\nOnline", .icon = "cloud")
ORV_COMMAND(29225, DashboardMode, "See figures about your catalog\nDashboard", .icon = "bar-chart")
ORV_COMMAND(29227, PeopleMode, "Find the people in your pictures\nPeople", .icon = "people")

ORV_COMMAND(29478, LeftPanes, "Hide the panes on the left, or bring them back\nPanes on the &left", .icon = "layout-sidebar")
ORV_COMMAND(29479, RightPanes, "Hide the panes on the right, or bring them back\nPanes on the &right", .icon = "layout-sidebar-reverse")
ORV_COMMAND(29480, BottomPanes, "Hide the panes below, or bring them back\nPanes &below", .icon = "layout-bottombar")
ORV_COMMAND(114001, LightTheme, "&Light")
ORV_COMMAND(114002, MediumTheme, "&Medium")
ORV_COMMAND(114003, DarkTheme, "&Dark")
ORV_COMMAND(114004, EditThemes, "Change the colours of the themes\n&Edit the colours…")

ORV_COMMAND(2107, ResetLayout, "Bring all panes and bars back to where they were at first\n&Reset the layout")
ORV_COMMAND(2051, PlugInSettings, "Choose which formats are read, and how\n&Plug-ins…")
ORV_COMMAND(31096, ChooseKeys, "Choose the keys of this window's commands\n&Keys…", .icon = "keyboard")
ORV_COMMAND(57602, CloseWindow, "&Close", .keys = "Ctrl+W")
ORV_COMMAND(57665, Quit, "&Quit", .keys = "Ctrl+Q")
ORV_COMMAND(57670, Help, "&Help", .keys = "F1")
ORV_COMMAND(2214, ProgramPage, "Read on the web what MirellDesk can do, and what is new\nMirellDesk on the we&b")
ORV_COMMAND(2023, SupportPage, "Get help on the web\nS&upport")
ORV_COMMAND(21685, LearningPage, "Learn on the web how others work with MirellDesk\n&Learning")
ORV_COMMAND(29788, CommunityPage, "Meet others who work with MirellDesk\nC&ommunity")
ORV_COMMAND(57664, About, "&About MirellDesk")
