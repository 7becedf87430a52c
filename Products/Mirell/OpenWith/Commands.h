// The commands that hand pictures to other programs.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2138, OpenInOtherEditor, "Open the pictures in the other program that you use most\nOpen in your other program", .icon = "box-arrow-up-right", .keys = "Ctrl+Alt+P")
ORV_COMMAND(2184, ChoosePrograms, "Choose the other program that you use most, and add some that the desktop doesn't know\nOther programs…")
ORV_COMMAND(228100, ShowInFileManager, "Show where the files lie in the desktop's file manager\nShow in the file manager")
