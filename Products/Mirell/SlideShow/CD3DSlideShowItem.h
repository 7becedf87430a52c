// CD3DSlideShowItem: one slide of a show: a page of a picture, a film or a piece of sound.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

#include <QImage>

#include <memory>
#include <stop_token>

namespace orv {
class CColorManager;
}

// Films and sounds that are slides of their own. A WAV file is none: it is what was said about the picture beside it.
[[nodiscard]] bool IsSlideShowMediaFile(const QString& path);

struct SlideRequest {
    QSize box; // the picture is made to fit
    double gamma = 1;
    std::shared_ptr<orv::CColorManager> colours = {}; // of the screen; null: sRGB
    QString header = {}, footer = {};                 // with placeholders of metadata fields
    bool wantsSound = false;
};

struct Slide {
    QImage picture; // in the colours of the screen; null when there is none
    QString header = {}, footer = {};
    QString mediaName = {}; // of a film or sound; shown while there is no picture
    int pageCount = 1;      // of its file
    // The path of what was recorded with the picture. A file that was made for it goes with the last handle.
    std::shared_ptr<const QString> audioFile = {};

    [[nodiscard]] bool IsMedia() const { return !mediaName.isEmpty(); }
};

struct CD3DSlideShowItem {
    QString path;
    DirEntryRefCountPtr entry = {}; // tells what the texts over the slide want
    QImage sample = {};             // instead of a file
    int page = -1;                  // the first one, which the others join when it is decoded
    int index = 0;                  // of its file among those that the show was given

    // Reads the file: for a worker.
    [[nodiscard]] Slide Load(const SlideRequest& request, const std::stop_token& quit = {}) const;
};
