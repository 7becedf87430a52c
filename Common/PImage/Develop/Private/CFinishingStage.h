// CFinishingStage: the effects that come last: skin, haze, photo effect, colour table, colour, gradient map and grain.
#pragma once

#include "Common/PImage/Develop/Private/CRowSteps.h"
#include "Common/PImage/Develop/Private/DevelopJob.h"
#include "Common/PImage/Effects/CEffectCache.h"
#include "Common/PImage/Effects/CPixelEffect.h"
#include "Common/PImage/Filters/Noise/CGrain.h"

namespace orv {

class CFinishingStage {
public:
    [[nodiscard]] static bool LooksAround(const CDevelopParams& params);

    // For a part of the picture, the effects that look around need a small copy of the whole.
    [[nodiscard]] CDIBPtr Apply(const DevelopJob& job, const DevelopSurface& surface, const CDIBPtr& whole = {});
    [[nodiscard]] CDIBPtr AddGrain(const DevelopJob& job, const DevelopSurface& surface);

private:
    [[nodiscard]] CDIBPtr LookAround(const DevelopJob& job, const DevelopSurface& surface, const CDIBPtr& whole);

    using Cache = std::shared_ptr<CEffectCache>;
    CMemo<Cache, CDIBPtr, QSize> m_skinCache;
    CMemo<Cache, CDIBPtr, QSize, CDevelopSkinTuneParams> m_hazeCache;
    CMemo<CDIBPtr, CDIBPtr, CDevelopSkinTuneParams, int> m_clear;
    CMemo<std::shared_ptr<CPixelEffect>, std::shared_ptr<const ColorLUT>> m_table;
    CGrain m_grain;
};

} // namespace orv
