// CAntialiasAroundCircle: keeps a disc in the middle and paints the rest in one colour, with a smooth rim.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CAntialiasAroundCircleParams : CFilterParamsOf<CAntialiasAroundCircleParams> {
    ColorQuad m_outsideColor;

    [[nodiscard]] FieldList Fields() override { return {Unstored(m_outsideColor)}; }
};

class CAntialiasAroundCircle : public CImageFilter {
public:
    CAntialiasAroundCircle();
    [[nodiscard]] int GetNameID() const override { return 8136; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
