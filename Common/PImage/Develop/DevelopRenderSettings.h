// DevelopRenderSettings: how a picture is to be shown while it is developed. None of it is stored with the picture.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/PImage/Develop/Raw/RAWRenderSettings.h"
#include "Common/PImage/Filters/Tone/LevelStatistics.h"
#include "Common/PImage/Filters/Tone/LocalLevels.h"
#include "Common/PImage/ImageHistogram.h"

namespace orv {

struct DevelopRenderSettings {
    enum class DetailView { Picture, Skipped, SharpenMask, LumaNoise, ColorNoise, DetailMask };

    std::shared_ptr<const RAWRenderSettings> raw = {}; // the source holds a sensor's values; known by its identity
    double scale = 1;                                  // of the result to the source, at most 1
    QRect rect = {};                                   // what is wanted of the result; empty: all
    bool uncropped = false;
    ColorQuad fillColor = {};        // around a picture that is turned or bent
    PixelFormat format = FormatNone; // of the result; none: as near to the source's as can be

    bool keepsStages = false; // for a view whose settings change: costs memory, saves time
    bool draft = false;       // pixels are moved with less care
    DetailView detail = DetailView::Picture;
    bool showClipping = false;
    bool maskOverlay = false; // shows the mask of the selected brush or gradient

    bool statistics = false;
    bool earlyHistogram = false;  // a RAW file's first histogram is taken before the camera's curve
    bool analyseLighting = false; // even where the settings don't need it
};

// Of the whole picture, whatever part of it was rendered.
struct DevelopStatistics {
    ImageHistogram beforeCurves, result;
    double clippedShadows = 0, clippedHighlights = 0; // parts of all pixels
    LocalLevels levels;                               // reduced
    std::shared_ptr<const LevelStatistics> lighting;  // for a CLCELightCurve
};

} // namespace orv
