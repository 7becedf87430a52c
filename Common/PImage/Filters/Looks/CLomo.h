// CLomo: the look of a toy camera: shifted colours and dark corners.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CLomoParams : CFilterParamsOf<CLomoParams> {
    int m_colorDistortion = 20;
    int m_vignetteStrength = 50;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"ColorDistotion", m_colorDistortion, 0, 100}, {"VignetteStrength", m_vignetteStrength, 0, 300}};
    }
};

class CLomo : public CImageFilter {
public:
    CLomo();
    [[nodiscard]] int GetNameID() const override { return 8198; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
