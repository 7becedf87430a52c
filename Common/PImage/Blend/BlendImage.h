// Blending one pixel buffer onto another, with masks, opacity and a blend mode. Places count from the top left.
//
// A mask is a grey buffer of its picture's size and depth: 0 leaves a pixel alone, the largest value gives it the full
// weight. Masks may be empty.
#pragma once

#include "Common/Base/Values.h"
#include "Common/PImage/Blend/BlendMode.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

#include <QRect>

#include <optional>

namespace orv {

struct IPCombineParams {
    AlphaChannelBlend alphaChannelBlend = AlphaChannelBlend::KeepAlpha;
    QPoint addPoint{}; // where the source's top left pixel lies on the destination
    BlendMode blendMode = BlendMode::Normal;
    int opacity = 100;                     // percent
    std::optional<QRect> clip{};           // on the destination
    std::optional<int> screenOverlayMix{}; // 0 Overlay to 255 Screen; for ScreenOverlay, in 24 bits

    bool operator==(const IPCombineParams&) const = default;
};

// Changes the destination; the source is brought to its format. False, and nothing changed, when a mask doesn't fit.
bool BlendImageOnto(const CDIBPtr& destination, const CDIBPtr& destinationMask, const CDIBPtr& source,
    const CDIBPtr& sourceMask, const IPCombineParams& params, const Progress& progress = {});

// The same into a new buffer; masks of 8 bits do for deep pictures too. Empty when it failed or was stopped.
[[nodiscard]] CDIBPtr CompositeImages(const CDIBPtr& destination, const CDIBPtr& destinationMask, const CDIBPtr& source,
    const CDIBPtr& sourceMask, const IPCombineParams& params, const Progress& progress = {});

// For pictures of the same bit count. When it is stopped, the rows so far stay blended.
bool BlendSameFormat(const CDIBPtr& destination, const CDIBPtr& destinationMask, const CDIBPtr& source,
    const CDIBPtr& sourceMask, const IPCombineParams& params, const Progress& progress = {});

// A source of the destination's size shows through a small 8-bit mask that lies at `addPoint`, as under a brush. The
// second mask has the destination's size. Not for deep pictures.
bool BlendImageThroughMask(const CDIBPtr& destination, const CDIBPtr& source, const CDIBPtr& mask,
    const IPCombineParams& params, const CDIBPtr& secondMask = {});

// Inside `clip`, the output becomes the base with the source on it; all share their coordinates, and the mask has 8
// bits. Output, base and source have one format, but a deep base may be shown in 24 bits. False otherwise.
bool BlendImageOverBase(const CDIBPtr& output, const CDIBPtr& base, const CDIBPtr& source, const CDIBPtr& mask,
    const IPCombineParams& params);
bool BlendColorOverBase(
    const CDIBPtr& output, const CDIBPtr& base, ColorRef colour, const CDIBPtr& mask, const IPCombineParams& params);

// Copies all channels; what lies outside is left out. Both have the same bit count.
bool PasteImageAt(const CDIBPtr& destination, const CDIBPtr& source, QPoint at);

} // namespace orv
