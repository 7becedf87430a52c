// CEdgeDetect: bright where a pixel is darker than the eight around it.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CEdgeDetectParams : CFilterParamsOf<CEdgeDetectParams> {
    int m_spacing = 0; // pixels between neighbours; 0: a drawing, stronger and with lines to suit the picture's size

    [[nodiscard]] FieldList Fields() override { return {Unstored(m_spacing)}; }
};

class CEdgeDetect : public CImageFilter {
public:
    CEdgeDetect();
    [[nodiscard]] int GetNameID() const override { return 8196; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
