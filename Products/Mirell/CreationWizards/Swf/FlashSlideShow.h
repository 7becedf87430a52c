// FlashSlideShow: a Flash movie that shows pictures one after the other.
//
//     FlashShowOrder order{.pictures = entries, .slides = …, .output = path, .size = {800, 600}};
//     if (const Result<> built = BuildFlash(order, [&host](int step, double part) { return host.OnProgress(step, part);
//     }))
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/CreationWizards/Swf/FlashStage.h"

#include <functional>

struct FlashSlide {
    FlashTransition transition = FlashTransition::Cut; // to the next one, and from the last to the first
    int showMs = 2000, changeMs = 2000;                // whole seconds of them count
};

struct FlashShowOrder {
    CDirRefTable pictures = {};
    std::vector<FlashSlide> slides = {}; // one for each picture; its pages follow each other in the same way
    QString output = {};                 // a file that is there is replaced

    QSize size{400, 400};
    QColor background = Qt::black;
    enum Order { AsAdded, Reversed, Random };
    int order = AsAdded;
    int framesPerSecond = 30;
    bool stretches = false; // pictures fill the movie, whatever their proportions
    bool repeats = true;
    bool isManual = false; // it waits, with buttons for the next and the last picture
    bool hasButtons = false;
};

// By the name that people chose, whatever its letter case; "Random" is another one each time, and what is unknown a
// cut.
[[nodiscard]] FlashTransition FindFlashTransition(const QString& name);

enum FlashStep { FlashPictures, FlashFile };
using FlashProgress = std::function<bool(int step, double part)>; // on several threads; false stops it (ECANCELED)

// On a worker. The failure is a sentence for people, and leaves the file that was there.
[[nodiscard]] orv::Result<> BuildFlash(const FlashShowOrder& order, const FlashProgress& progress);
