// CTopography: the lines of equal colour, as on a map.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CTopographyParams : CFilterParamsOf<CTopographyParams> {
    int m_rounding = 5; // pixels
    int m_numLines = 7;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Rounding", m_rounding, 0, 1000}, {"NumLines", m_numLines, 2, 255}};
    }
};

class CTopography : public CImageFilter {
public:
    CTopography();
    [[nodiscard]] int GetNameID() const override { return 8171; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
