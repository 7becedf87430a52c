// CJiggle: pushes a picture about as clouds of noise say.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CJiggleParams : CFilterParamsOf<CJiggleParams> {
    int m_octaves = 5;
    float m_baseFrequency = 90; // higher: larger clouds
    int m_randomSeed = 1;
    int m_strength = 50;   // the push is up to four times as many pixels
    QSize m_referenceSize; // of the whole picture, when a piece is filtered

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Octaves", m_octaves, 1, 10}, {"BaseFrequency", m_baseFrequency, 0, 100}, {"RandomSeed", m_randomSeed},
            {"Strength", m_strength, 0, 1000}, Unstored(m_referenceSize)};
    }
};

class CJiggle : public CImageFilter {
public:
    CJiggle();
    [[nodiscard]] int GetNameID() const override { return 8242; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
