// CD2DEffectLocalToneMap: smooths texture away and keeps strong edges. What is changed by way of this base gets no
// halos.
//
// A guided filter (He, Sun, Tang) at several widths, one after the other. Each makes a * pixel + b of a pixel, with an
// a and b that change slowly; so all of them together do, and only these two are kept, in a reduced copy.
#pragma once

#include "Common/PImage/Effects/Detail/CSurroundEffect.h"

namespace orv {

class CD2DEffectLocalToneMap : public CSurroundEffect {
public:
    void SetRadius(float pixels) { m_radius = ClampProperty(pixels, 1, 100'000); }
    void SetLuminanceMode(bool onlyLuma) { m_isOnlyLuma = onlyLuma; } // the result is grey then
    void SetMultiscaleLevels(int count) { m_levels = std::clamp(count, 1, 16); }

    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    [[nodiscard]] bool Prepare(const Progress& progress) override;
    [[nodiscard]] Planes Channels(const EffectTile& tile, const QRect& area) const;
    [[nodiscard]] Planes Cascade(const Planes& moments, const Progress& progress) const;

    float m_radius = 64;
    bool m_isOnlyLuma = true;
    int m_levels = 4;

    int m_reduction = 1;
    Planes m_factorsAndOffsets; // of each channel in turn
};

// The radius of a level, the last one having `widest`.
[[nodiscard]] float RadiusOfLevel(float widest, int level, int count);

} // namespace orv
