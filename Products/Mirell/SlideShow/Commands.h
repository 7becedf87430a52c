// The commands of the slide show.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2201, SlideShowSettings, "Choose how slide shows look and what they show\nSlide show s&ettings…")
