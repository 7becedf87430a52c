// CDistortionCorrection: straightens what a lens has bent, and takes away the coloured fringes that it has added.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Distortion/AutoLensCorrectionParams.h"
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
    int m_defringeColor = 50;                        // 50: purple
    bool m_applyWBForDefringing = false;             // the pixels are the sensor's, not yet balanced
    std::vector<double> m_wbMultipliers{0, 0, 0, 0}; // red, green, blue, and one that isn't used
    AutoLensCorrectionParams m_lensProfile;          // what m_pLensModifier is made from

    [[nodiscard]] FieldList Fields() override
    {
        return {{"HorizontalDistortionCenter", m_horizontalCenter, 0, 1000},
            {"VerticalDistortionCenter", m_verticalCenter, 0, 1000}, {"Strength", m_strength, -100, 100},
            {"DistortionType", m_distortionType, 0, 2}, {"UseOriginalColor", m_useOriginalColor},
            {"UseTransparentBg", m_useTransparentBg}, {"AntialiasBorder", m_antialiasBorder}, {"Color", m_color},
            {"Quality", m_quality, 0, 2}, {"Scale", m_scale, 1, 1000},
            {"IsAutoLensCorrectionEnabled", m_autoLensCorrection}, {"IsAutoTCACorrectionEnabled", m_autoTCACorrection},
            {"RedCyan", m_redCyan, -1000, 1000}, {"BlueYellow", m_blueYellow, -1000, 1000},
            {"DefringeStrength", m_defringeStrength, 0, 100}, {"DefringeRadius", m_defringeRadius, 0, 100},
            {"DefringeColor", m_defringeColor, 0, 100}, {"ApplyWBForDefringing", m_applyWBForDefringing},
            {"WBMultipliers", m_wbMultipliers, 0, 1000}, Unstored(m_usePieceOfSource), Unstored(m_virtualSourceSize),
            Unstored(m_sourceRect), Unstored(m_pLensModifier), Unstored(m_lensProfile)};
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
