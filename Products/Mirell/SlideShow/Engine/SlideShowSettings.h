// SlideShowSettings: how one slide show looks and runs.
#pragma once

#include "Products/Mirell/SlideShow/Engine/SlideText.h"
#include "Products/Mirell/SlideShow/Engine/SlideTransitions.h"

#include <vector>

// In the order in which people choose from them.
enum class SlideStyle { Single, PanAndZoom, TwoUp, FourUp, Collage };
inline constexpr int SlideStyleTexts[] = {122729, 21537, 21538, 21545, 21539};

enum class SlideColours { AsTaken, BlackAndWhite, Sepia, Vivid, SoftGlow };
inline constexpr int SlideColourTexts[] = {1542, 21540, 21541, 21542, 21543};

enum class SlideOrder { Forward, Backward, Random };

struct SlideLook {
    SlideStyle style = SlideStyle::Single;
    QColor background = Qt::black;
    bool enlargesPictures = false, enlargesFilms = false; // small ones too fill the screen
    double gamma = 1;
    SlideColours colours = SlideColours::AsTaken;
    SlideText header = {}, topText = {}, footer = {}; // the one at the top stands below the header

    friend bool operator==(const SlideLook&, const SlideLook&) = default;
};

enum class MusicPlay {
    RoundAfterRound,
    Once,          // and the last slide waits for its end
    WithEachRound, // of the slides: it is as long as they take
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

    // Of shows that run by themselves.
    bool isManual = false;    // people turn the slides
    bool endsAtInput = false; // a screen saver: at any key, button or movement
    QStringList music = {};   // instead of the folder
    MusicPlay musicPlay = MusicPlay::RoundAfterRound;

    friend bool operator==(const SlideShowSettings&, const SlideShowSettings&) = default;
};
