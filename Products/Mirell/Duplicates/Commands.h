// The command of the duplicate finder.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(32665, FindDuplicates, "Find files that are there more than once\nFind duplicates…")
