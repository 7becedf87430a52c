// CSpread: moves each pixel by chance, like frosted glass.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CSpreadParams : CFilterParamsOf<CSpreadParams> {
    int m_horizontalSpread = 300; // ten-thousandths of the diagonal
    int m_verticalSpread = 300;
    int m_randomSeed = 0;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"HorizontalSpread", m_horizontalSpread, 1, 1000}, {"VerticalSpread", m_verticalSpread, 1, 1000},
            {"RandomSeed", m_randomSeed}};
    }
};

class CSpread : public CImageFilter {
public:
    CSpread();
    [[nodiscard]] int GetNameID() const override { return 8224; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
