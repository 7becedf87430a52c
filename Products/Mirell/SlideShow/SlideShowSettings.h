// SlideShowSettings: how one slide show looks and runs, and their way to and from the user's options.
#pragma once

#include "Products/Mirell/SlideShow/SlideText.h"
#include "Products/Mirell/SlideShow/SlideTransitions.h"

#include <vector>

namespace orv {
class COptions;
}

// In the order in which people choose from them.
enum class SlideStyle { Single, PanAndZoom, TwoUp, FourUp, Collage };
inline constexpr int SlideStyleTexts[] = {122729, 21537, 21538, 21545, 21539};

enum class SlideOrder { Forward, Backward, Random };

struct SlideLook {
    SlideStyle style = SlideStyle::Single;
    QColor background = Qt::black;
    bool enlargesPictures = false, enlargesFilms = false; // small ones too fill the screen
    double gamma = 1;
    SlideText header = {}, footer = {};

    friend bool operator==(const SlideLook&, const SlideLook&) = default;
};

struct SlideShowSettings {
    static constexpr int MostSeconds = 30;

    SlideLook look = {};
    std::vector<SlideTransition> transitions = {}; // one is drawn for each change; none: at once
    bool autoHide = true;                          // the control bar
    bool repeat = true;
    SlideOrder order = SlideOrder::Forward;
    int displayMs = 9000;
    QString musicFolder = {};
    bool playsItemSounds = false; // what was recorded with the pictures

    friend bool operator==(const SlideShowSettings&, const SlideShowSettings&) = default;
};

[[nodiscard]] SlideShowSettings LoadSlideShowSettings(orv::COptions& options);
void SaveSlideShowSettings(orv::COptions& options, const SlideShowSettings& settings);
