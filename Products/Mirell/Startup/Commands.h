// The command for what people see at their first start.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(21513, Welcome, "See again what the first start shows\nWelcome…")
