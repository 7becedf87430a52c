// What passes between the renderer of layers and an adjustment:
//
//     const auto adjusted = settings.GetAdjustmentEffect({scale, width, height, cache}).ApplyTo(beneath);
//     RenderEffect(*adjusted, wholePictureAtThatScale, region, sink);
#pragma once

#include "Common/PImage/Effects/CPixelEffect.h"

namespace orv {

class CEffectCache;

struct CAdjustmentRenderParams {
    float scale = 1;           // of the rendering; lengths in pixels of the picture follow it
    int width = 0, height = 0; // of the picture at its full size

    // Keeps what was learnt about the whole picture beneath (Effects/CEffectCache.h). May be null.
    std::shared_ptr<CEffectCache> cache{};
};

struct CAdjustmentLayerEffect {
    std::shared_ptr<CPixelEffect> effect;
    int inputIndex = 0; // where the picture beneath goes in; -1: nowhere
};

struct CAdjustmentLayerEffectChain {
    std::vector<CAdjustmentLayerEffect> items;

    // The adjusted picture; `beneath` itself when there are no items. Effects that look at neighbours see the edges of
    // the picture go on, whatever `beneath` has outside.
    [[nodiscard]] std::shared_ptr<CPixelEffect> ApplyTo(const std::shared_ptr<CPixelEffect>& beneath) const;
};

} // namespace orv
