// CD3DSlideShowItem: one slide of a show: a page of a picture, a film or a piece of sound. What reads it is its own.
#pragma once

#include "Products/Mirell/SlideShow/Engine/SlideShowSettings.h"

#include <QImage>

#include <memory>
#include <optional>
#include <stop_token>
#include <vector>

namespace orv {
class CColorManager;
}

struct SlideRequest {
    QSize box; // the picture is made to fit
    double gamma = 1;
    std::shared_ptr<orv::CColorManager> colours = {}; // of the screen; null: sRGB
    QString header = {}, footer = {};                 // with placeholders of metadata fields
    bool wantsSound = false;
    SlideColours look = SlideColours::AsTaken;
};

struct Slide {
    QImage picture; // in the colours of the screen; null when there is none
    QString header = {}, topText = {}, footer = {};
    QString mediaName = {}; // of a film or sound; shown while there is no picture
    int pageCount = 1;      // of its file
    // The path of what was recorded with the picture. A file that was made for it goes with the last handle. It goes on
    // while the slides that follow have the same one.
    std::shared_ptr<const QString> audioFile = {};

    [[nodiscard]] bool IsMedia() const { return !mediaName.isEmpty(); }
};

class ISlideSource {
public:
    virtual ~ISlideSource() = default;
    [[nodiscard]] virtual Slide Load(
        int page, const SlideRequest& request, const std::stop_token& quit) const = 0; // on a worker
};

enum class SlideKind { Picture, Sound, Film };

struct CD3DSlideShowItem {
    QString path; // of its file, if it has one
    std::shared_ptr<const ISlideSource> source;
    SlideKind kind = SlideKind::Picture;

    // What it has of its own; else the show's settings hold.
    std::optional<std::vector<SlideTransition>> transitions = {}; // with one of which it gives way to the next slide
    int transitionMs = 0, displayMs = 0;

    int page = -1; // the first one, which the others join when it is read
    int index = 0; // of its file among those that the show was given
};
