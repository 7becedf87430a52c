// The command that writes down what a list shows.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2048, FolderContents, "Make a text with a line for each file that is listed\nList of the files")
