// The commands of the batch process, in Manage and for the picture that View shows.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(10576, BatchProcess, "Change many pictures at once: turn, crop, resize, correct and caption them\nBatch process…", .icon = "collection", .keys = "Ctrl+B")
