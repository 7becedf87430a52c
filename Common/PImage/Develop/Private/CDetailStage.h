// CDetailStage: takes out noise, blurs and sharpens, everywhere and where brushes and gradients say so.
#pragma once

#include "Common/PImage/Develop/Private/CRowSteps.h"
#include "Common/PImage/Develop/Private/DevelopJob.h"
#include "Common/PImage/Filters/Detail/CUnsharpMask.h"

namespace orv {

class CDetailStage {
public:
    [[nodiscard]] static bool Denoises(const DevelopJob& job);
    [[nodiscard]] CDIBPtr Apply(const DevelopJob& job, DevelopSurface surface);

private:
    using View = DevelopRenderSettings::DetailView;

    [[nodiscard]] CDIBPtr Denoise(const DevelopJob& job, const DevelopSurface& surface);
    [[nodiscard]] CDIBPtr Blur(const DevelopJob& job, const DevelopSurface& surface, int sharpening);
    [[nodiscard]] CDIBPtr Sharpen(
        const DevelopJob& job, const DevelopSurface& surface, const CDevelopSharpeningParams& wanted);

    CMemo<CDIBPtr, DevelopSurface, CDevelopNoiseReductionParams, CLocalAmount, CLocalAmount, View, float> m_denoised;
    CMemo<CDIBPtr, DevelopSurface, CLocalAmount, float> m_blurred;
    CMemo<CDIBPtr, DevelopSurface, CDevelopSharpeningParams, CLocalAmount, View, float> m_sharpened;
    CUnsharpMask m_unsharpMask;
};

} // namespace orv
