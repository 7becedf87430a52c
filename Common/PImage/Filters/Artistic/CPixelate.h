// CPixelate: blocks of one colour.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CPixelateParams : CFilterParamsOf<CPixelateParams> {
    int m_horizontalWidth = 80; // thousandths of the diagonal
    int m_verticalWidth = 80;
    bool m_square = true; // as high as wide

    [[nodiscard]] FieldList Fields() override
    {
        return {{"HorizontalWidth", m_horizontalWidth, 1, 100}, {"VerticalWidth", m_verticalWidth, 1, 100},
            {"Square", m_square}};
    }
};

class CPixelate : public CImageFilter {
public:
    CPixelate();
    [[nodiscard]] int GetNameID() const override { return 8184; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
