// CTurbulence: grey clouds of noise in place of a picture. The alpha stays.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CTurbulenceParams : CFilterParamsOf<CTurbulenceParams> {
    int m_octaves = 5;
    float m_baseFrequency = 90; // higher: larger clouds
    int m_randomSeed = 1;
    QSize m_referenceSize; // of the whole picture, when a piece is filtered

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Octaves", m_octaves, 1, 10}, {"BaseFrequency", m_baseFrequency, 0, 100}, {"RandomSeed", m_randomSeed},
            Unstored(m_referenceSize)};
    }
};

class CTurbulence : public CImageFilter {
public:
    CTurbulence();
    [[nodiscard]] int GetNameID() const override { return 8241; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
