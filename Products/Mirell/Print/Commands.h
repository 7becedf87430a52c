// The commands of printing.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

namespace Topic {
inline constexpr int Print = 2000;
inline constexpr int SheetFiles = 17000;
} // namespace Topic

// clang-format off
ORV_COMMAND(2106, Print, "Print the selected pictures\n&Print…", .icon = "printer", .keys = "Ctrl+P")
ORV_COMMAND(2259, PrintPicture, "Print the picture\n&Print…", .icon = "printer", .keys = "Ctrl+P")
ORV_COMMAND(2282, PrintAll, "Print all pictures that are listed\nPri&nt all…")
ORV_COMMAND(2068, CreateContactSheet, "Save small copies of the pictures side by side, as picture files\nCon&tact sheet…", .icon = "grid-3x3-gap")
ORV_COMMAND(10377, PrintFullPages, "Print one picture a page\nOne picture a page…")
ORV_COMMAND(10376, PrintContactSheet, "Print many small pictures a page\nPrint a contact sheet…")
ORV_COMMAND(12230, PrintLayout, "Print pictures in a layout\nPrint a layout…")
