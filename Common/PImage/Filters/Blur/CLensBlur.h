// CLensBlur: puts a picture out of focus: lights become discs in the shape of the aperture.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CLensBlurParams : CFilterParamsOf<CLensBlurParams> {
    int m_type = 8;            // 0 to 8: three to eleven sides; 9: round; then rings, stars and a heart
    double m_size = 0.2;       // of the aperture, in tenths of the diagonal
    int m_bokehBrightness = 5; // lights count a tenth of it times
    int m_bokehFrequency = 20; // higher: darker pixels are lights too
    int m_quality = 1;
    CDIBPtr m_pMask; // 8-bit grey, may be empty: 0 is in focus, 255 farthest from it

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Type", m_type, 0, 20}, {"Size", m_size, 0, 1}, {"BokehBrightness", m_bokehBrightness, 0, 100},
            {"BokehFrequency", m_bokehFrequency, 0, 100}, {"Quality", m_quality, 0, 2}, Unstored(m_pMask)};
    }
};

class CLensBlur : public CImageFilter {
public:
    CLensBlur();
    [[nodiscard]] int GetNameID() const override { return 8204; }

    static constexpr int ApertureCount = 21;
    [[nodiscard]] static CDIBPtr LoadApertureShape(int type, int size); // 8-bit grey: 255 is open

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
