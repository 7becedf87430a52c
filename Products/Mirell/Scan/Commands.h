// The commands that scan.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"
#include "Products/Mirell/Chrome/Help.h"

// clang-format off
ORV_COMMAND(21655, ImportFromDevice, "Scan pages into pictures or one document, put in order as you like\nFrom a &scanner…", .icon = "printer")
ORV_COMMAND(2532, ScanIntoFolder, "Scan what lies on the glass straight into your folder for scans\nScan &one picture…")
// clang-format on

namespace Topic {
inline constexpr int Acquire = 1016;
}
