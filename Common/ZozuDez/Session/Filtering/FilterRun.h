// FilterRun: a filter with its values, as the session runs it. It holds copies and knows no window, so any thread may
// run it while the page's sliders move on.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

#include <QRect>
#include <QString>
#include <QTransform>

#include <functional>
#include <memory>

namespace orv {

// What one call of a filter is for. Rectangles count from the top left.
struct FilterRenderInfo {
    enum class Subject {
        Layer,      // the pixels of the selected layer, or one channel of them as a grey picture
        OtherLayer, // follows a change of geometry: new areas should be transparent
        Mask,
        Selection,
    };

    bool isPreview = false; // clipping warnings and the like belong into previews only
    Subject subject = Subject::Layer;
    QSize fullSize;    // of the real picture
    QSize renderSize;  // of the whole picture at the scale of this call
    QRect region;      // the part of `renderSize` that the source is
    Progress progress; // false: stop, and answer nothing

    [[nodiscard]] bool IsPartial() const { return region.size() != renderSize; }
    [[nodiscard]] double GetPixelScale() const { return double(renderSize.width()) / fullSize.width(); }
};

// How much a filter must see to make a part of its result.
enum class FilterReach {
    Pixel,
    Margin,       // FilterRun::marginPixels around it
    WholePicture, // centres, statistics, random patterns, geometry
};

// How the preview of a changed selection tells what is in it from the rest.
struct SelectionVeil {
    ColorQuad colour{0, 0, 255};
    int opacity = 60; // percent
    bool isOverSelected = false;
};

struct FilterRun {
    // A new picture, or the source; the source's pixels stay as they are. Empty when it failed or was stopped.
    std::function<CDIBPtr(const CDIBPtr& source, const FilterRenderInfo& info)> render;

    FilterReach reach = FilterReach::WholePicture;
    double marginPixels = 0;    // of the real picture
    bool needsFullSize = false; // a reduced picture would tell nothing: previews are made at 100 %

    // For filters that move pixels: where the points of a picture of this size go. Texts, guides and the view follow.
    std::function<QTransform(QSize before)> geometry;

    SelectionVeil veil; // only for filters of the selection

    // Two runs with the same text, if not empty, give the same result: the preview isn't made again.
    QString settingsText;
    QString page; // whose settings these are, for the recording
};

} // namespace orv
