// Turns and mirrors picture files on disk.
#pragma once

#include "Common/PlugIns/CodecLease.h"
#include "Common/RImage/ImageSaver.h"

namespace orv {

using Turning = IE_PlugIn::Turning; // Left, Around and Right turn; Mirror swaps left and right, Flip top and bottom

struct TurnFileParams {
    Turning turning = Turning::None;                              // of what people see
    QString target = {};                                          // empty: the file itself
    ImageSaver::Existing existing = ImageSaver::Existing::Change; // what the target is to it
    bool onlyFirstPage = false;
    bool mayEncodeAgain = false; // a JPEG file whose samples can't be turned gets new ones, in place of a mark
    bool stampsExif = false;     // existing EXIF data also tells program and time
    IOriginalsController* originals = nullptr;
    std::function<Result<>()> beforeReplacing = {}; // as in ImageSaver
    PlugInProgress progress = {};
};

// Turns what people see, and leaves the file's pixels upright. JPEG, PNG and TIFF files lose nothing: their samples are
// turned as they are, and where that can't be only their orientation mark changes. Where not even that can be
// (BigTIFF), the answer is PlugInUnsupported; with Turning::None also where the mark must stay. Other formats are
// written anew, all pages. Answers 0 or a PlugInError; the file is replaced whole or not at all. With Turning::None an
// upright file isn't touched, and no target is written.
int TurnImageFile(const QString& path, const TurnFileParams& params);

// By full quarters, clockwise.
int RotateImageFile(
    const QString& path, int degrees, IOriginalsController* originals = nullptr, const PlugInProgress& progress = {});

// One page of a TIFF file, by its orientation mark. PlugInUnsupported for a kind that can't be taken apart.
int RotateTiffPage(const QString& path, int page, int degrees, IOriginalsController* originals = nullptr);

[[nodiscard]] Turning TurningOfDegrees(int degrees); // full quarters
[[nodiscard]] CDIBPtr TurnDIB(const CDIBPtr& picture, Turning turning);

} // namespace orv
