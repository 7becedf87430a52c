// The panes with buttons that give keywords and categories.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(228300, KeywordButtonsPane, "Give keywords with one click each\nKeyword buttons", .icon = "tags")
ORV_COMMAND(228301, CategoryButtonsPane, "Give categories with one click each\nCategory buttons", .icon = "tags")
