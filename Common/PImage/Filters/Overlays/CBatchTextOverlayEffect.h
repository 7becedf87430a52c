// CBatchTextOverlayEffect: the decoration of a batch's text, or of its box. It remembers the settings of all effects,
// whichever is chosen.
#pragma once

#include "Common/PImage/Filters/Overlays/OverlayEffects.h"

namespace orv {

struct BatchOverlayEffects {
    bool enabled = false;
    OverlayEffectKind chosen = OverlayEffectKind::Dauber;
    std::array<OverlayEffect, 11> each{{
        {OverlayEffectKind::Dauber, 300, 300},          // intensity, frequency
        {OverlayEffectKind::Tiles, 200, 200},           // size, scatter
        {OverlayEffectKind::Blur, 20},                  // strength
        {OverlayEffectKind::Spread, 400},               // distance
        {OverlayEffectKind::FurryEdges, 200, 200, 315}, // frequency, length
        {OverlayEffectKind::Ripple, 6, 20},             // amplitude, wavelength
        {OverlayEffectKind::Shift, 100, 40, 315},       // amount, width
        {OverlayEffectKind::Swirl, 40},                 // strength
        {OverlayEffectKind::Stripes, 40, 50, 315},      // width, opacity
        {OverlayEffectKind::Pixelate, 10, 10},          // width, height
        {OverlayEffectKind::Weave, 27, 99},             // strip, gap
    }};

    [[nodiscard]] OverlayEffect& Of(OverlayEffectKind kind) { return each.at(size_t(kind) - 1); }
};

struct CBatchTextOverlayEffect {
    int blendMode = 0; // up to Luminosity
    struct {
        bool enabled = false;
        int distance = 6, opacity = 100, blur = 10, angle = 315;
    } shadow;
    OverlayBevel bevel;
    BatchOverlayEffects effects;

    [[nodiscard]] OverlayStyle ToStyle() const;
};

} // namespace orv
