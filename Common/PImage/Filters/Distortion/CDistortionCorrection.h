// CDistortionCorrection: straightens what a lens has bent, and takes away the coloured fringes that it has added.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Distortion/LensModels.h"
#include "Common/PImage/Pixels/CSampler.h"

namespace orv {

struct CDistortionCorrectionParams : CFilterParamsOf<CDistortionCorrectionParams> {
    int m_horizontalCenter = 500, m_verticalCenter = 500; // thousandths from the left and from the bottom
    int m_strength = 0;
    DistortionType m_distortionType = DistortionType::Barrel;
    bool m_useOriginalColor = false; // what would come from outside the picture stays; else it gets m_color
    bool m_useTransparentBg = false; // and is see-through
    bool m_antialiasBorder = false;  // the picture fades into it (bicubic only)
    ColorQuad m_color;
    Interpolation m_quality = Interpolation::Bicubic;
    int m_scale = 100; // percent
    // For a piece of a large picture: its size, and where the source lies in it, counted from the top left.
    bool m_usePieceOfSource = false;
    QSize m_virtualSourceSize;
    QRect m_sourceRect;
    bool m_autoLensCorrection = false, m_autoTCACorrection = false; // shape and colours, by the lens's profile
    std::shared_ptr<CLensFunModWrapper> m_pLensModifier;
    int m_redCyan = 0, m_blueYellow = 0; // the red and the blue picture a little larger or smaller
    int m_defringeStrength = 0, m_defringeRadius = 1;
    int m_defringeColor = 50;                // 50: purple
    bool m_applyWBForDefringing = false;     // the pixels are the sensor's, not yet balanced
    std::array<double, 3> m_wbMultipliers{}; // red, green, blue

    [[nodiscard]] auto Settings() const
    {
        return std::tie(m_horizontalCenter, m_verticalCenter, m_strength, m_distortionType, m_useOriginalColor,
            m_useTransparentBg, m_antialiasBorder, m_color, m_quality, m_scale, m_usePieceOfSource, m_virtualSourceSize,
            m_sourceRect, m_autoLensCorrection, m_autoTCACorrection, m_pLensModifier, m_redCyan, m_blueYellow,
            m_defringeStrength, m_defringeRadius, m_defringeColor, m_applyWBForDefringing, m_wbMultipliers);
    }
};

class CDistortionCorrection : public CImageFilter {
public:
    CDistortionCorrection();
    [[nodiscard]] int GetNameID() const override { return 8149; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
