// The settings of slide shows on their way to and from the user's options.
#pragma once

#include "Products/Mirell/SlideShow/Engine/SlideShowSettings.h"

namespace orv {
class COptions;
}

// The main program's shows, and those of the screen saver, which it keeps apart.
enum class SlideShowUse { Show, ScreenSaver };

[[nodiscard]] SlideShowSettings LoadSlideShowSettings(orv::COptions& options, SlideShowUse use = SlideShowUse::Show);
void SaveSlideShowSettings(
    orv::COptions& options, const SlideShowSettings& settings, SlideShowUse use = SlideShowUse::Show);
