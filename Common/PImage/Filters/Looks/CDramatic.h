// CDramatic: harsh contrast over large distances.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CDramaticParams : CFilterParamsOf<CDramaticParams> {
    int m_strength = 50;
    int m_radius = 50;     // thousandths of the diagonal
    QSize m_referenceSize; // of the whole picture, when a piece is filtered

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Strength", m_strength, 0, 100}, {"Radius", m_radius, 0, 100}, Unstored(m_referenceSize)};
    }
};

class CDramatic : public CImageFilter {
public:
    CDramatic();
    [[nodiscard]] int GetNameID() const override { return 8213; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
