// The commands of the Dashboard.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(29304, DashboardOverview, "See when your pictures were taken, and the most important figures\n&Overview", .icon = "speedometer2", .keys = "Ctrl+1")
ORV_COMMAND(29305, DashboardDatabase, "See the size of the catalog, and what it knows\nC&atalog", .icon = "database", .keys = "Ctrl+2")
ORV_COMMAND(29306, DashboardCameras, "See the cameras of your pictures\n&Cameras", .icon = "camera", .keys = "Ctrl+3")
ORV_COMMAND(29307, DashboardFiles, "See the types and sizes of your pictures\n&Files", .icon = "files", .keys = "Ctrl+4")
ORV_COMMAND(283100, RefreshDashboard, "Count everything again\nCo&unt again", .icon = "arrow-clockwise", .keys = "F5")
ORV_COMMAND(283101, HelpOnDashboard, "Help on the Dashboard\nHelp on the &Dashboard")

namespace Topic {
inline constexpr int DashboardMode = 102247;
}
