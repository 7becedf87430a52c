// CWater: mirrors a picture in rippled water at its foot.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CWaterParams : CFilterParamsOf<CWaterParams> {
    int m_mirrorPos = 20; // the water line, in percent of the height
    int m_hAmplitude = 5; // these three are kept for actions only
    int m_hWavelength = 7;
    int m_hPerspective = 5;
    int m_vAmplitude = 7;
    int m_vWavelength = 5;
    int m_vPerspective = 7;
    int m_lighting = 7;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"MirrorPos", m_mirrorPos, 0, 100}, {"HAmplitude", m_hAmplitude}, {"HWavelength", m_hWavelength},
            {"HPerspective", m_hPerspective}, {"VAmplitude", m_vAmplitude, 0, 1000},
            {"VWavelength", m_vWavelength, 1, 1000}, {"VPerspective", m_vPerspective, 0, 1000},
            {"Lighting", m_lighting, 0, 255}};
    }
};

class CWater : public CImageFilter {
public:
    CWater();
    [[nodiscard]] int GetNameID() const override { return 8191; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
