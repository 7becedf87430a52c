// CPixelTargetingMask: a mask of the pixels that have the chosen tones and colours. One thread may change its settings
// while another computes.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Targeting/PixelTargetingMaskParams.h"

#include <mutex>

namespace orv {

// Fills the two tables from the four values, Invert and the sensitivity.
void BuildToneRangeTables(LumaRange& range);

// What the feathering follows; worth keeping while the settings of one picture change.
[[nodiscard]] CDIBPtr ComputePixelTargetingEdges(const CDIBPtr& source);

class CPixelTargetingMask {
public:
    enum class Feathering { Off, On };

    explicit CPixelTargetingMask(PixelTargetingMaskParams params = {});

    // With `selectAllHues` the colour levels only say that colours count: for aiming at skin alone.
    void SetParams(const PixelTargetingMaskParams& params, bool selectAllHues = false);
    [[nodiscard]] PixelTargetingMaskParams GetParams() const;

    // 8 bits of grey, 255 where an adjustment applies fully. Empty when stopped or without memory.
    [[nodiscard]] CDIBPtr Compute(const CDIBPtr& source, Feathering feathering = Feathering::On, CDIBPtr edges = {},
        const Progress& progress = {}) const;

private:
    mutable std::mutex m_lock; // guards the two below
    PixelTargetingMaskParams m_params;
    bool m_selectAllHues = false;
};

} // namespace orv
