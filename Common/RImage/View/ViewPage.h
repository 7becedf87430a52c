// ViewPage: what a view knows of the page it shows. The decoding thread makes it, everybody else gets copies.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/PImage/Colour/CColorTransform.h"

#include <QRect>
#include <QSize>
#include <QString>

#include <cmath>

namespace orv {

// Of a larger picture a view never holds all pixels: a reduced one serves at every zoom.
constexpr int64_t MaxShownPixels = 400'000'000;

// The size itself, or a smaller one of its proportions.
[[nodiscard]] inline QSize LimitPixels(QSize size, int64_t most)
{
    const double share = std::sqrt(double(most) / (double(size.width()) * size.height()));
    return share >= 1 ? size : (size * share).expandedTo({1, 1});
}

struct ViewPage {
    // The file
    uint32_t formatId = 0;
    int pageCount = 0;
    bool isAnimated = false;

    // The page
    int page = 0;
    QSize nativeSize; // upright, all pixels
    int bitsPerPixel = 0;
    bool isTurned = false;  // the file has its pixels as the camera was held
    bool isDrawing = false; // made of shapes: sharp at every size

    // Its pixels: 24 bits or 8-bit grey, at the size that was asked for or a little above
    CDIBPtr dib;
    QRect decoded;                                  // the part that is there
    bool isComplete = false;                        // no more is coming
    bool isSubstitute = false;                      // a thumbnail that stands in until the picture is there
    std::shared_ptr<const CColorTransform> colours; // to the screen; null: nothing to do

    int error = 0; // PlugInError
    QString errorText;
    int decodeMs = 0;

    [[nodiscard]] bool HasPixels() const { return !dib.IsEmpty() && !decoded.isEmpty(); }
    [[nodiscard]] size_t Bytes() const { return dib ? dib->GetImageBytes() : 0; }
};

// By full quarters, clockwise. Pixels that are still growing are left out.
[[nodiscard]] ViewPage Turned(ViewPage page, int degrees);

} // namespace orv
