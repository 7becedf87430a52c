// The command for the import from Lightroom.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(25004, ImportLightroom, "Take over ratings, labels, collections and keywords from a Lightroom catalog\nImport from Lightroom…")
