// BuildStandAlone: makes a slide show that runs by itself, as a program or a screen saver: a copy of our player with
// the pictures behind it. On a worker.
#pragma once

#include "Products/Mirell/CreationWizards/SlideShow/ShowProject.h"

#include <functional>
#include <stop_token>

struct ShowOrder {
    ShowProject project;
    QString output;           // what is there is replaced at the end
    QString projectPath = {}; // where the project is kept; empty: nowhere
};

struct BuiltShow {
    QStringList missingPictures, missingSounds; // left out, because they can't be read
};

enum ShowStep { ShowPictures, ShowSounds, ShowFile };
struct ShowBuildHost {
    std::function<bool(int step, double part)> onProgress; // on several threads; false stops it (ECANCELED)
    // The music is over before all pictures had a second. True: each is shown for 1.25 seconds instead.
    std::function<bool()> acceptsShortMusic;
};

// The failure is a sentence for people, and leaves the file that was there.
[[nodiscard]] orv::Result<BuiltShow> BuildStandAlone(const ShowOrder& order, const ShowBuildHost& host);

// The same as a Flash movie.
[[nodiscard]] orv::Result<BuiltShow> BuildMovie(
    const ShowOrder& order, const std::function<bool(int step, double part)>& progress);

// How large the file will be, in bytes.
[[nodiscard]] uint64_t EstimateShowSize(const ShowProject& project, const std::stop_token& quit);
