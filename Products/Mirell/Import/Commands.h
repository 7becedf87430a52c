// The commands that import pictures.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"
#include "Products/Mirell/Chrome/Help.h"

// clang-format off
ORV_COMMAND(2028, ImportFromCard, "Copy new pictures from a card, a camera or a phone into your folders\nFrom a &card or camera…", .icon = "sd-card", .keys = "Ctrl+Alt+I")
ORV_COMMAND(31091, ImportFromDisc, "Copy pictures from a CD or DVD into your folders\nFrom a &disc…", .icon = "disc")
ORV_COMMAND(21656, ImportFromFolder, "Copy new pictures from any folder into your folders\nFrom a &folder…", .icon = "folder2-open")
// clang-format on

namespace Topic {
inline constexpr int Import = 1014;
}
