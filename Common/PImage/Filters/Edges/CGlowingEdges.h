// CGlowingEdges: tints weak edges and fills strong ones with a colour.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CGlowingEdgesParams : CFilterParamsOf<CGlowingEdgesParams> {
    int m_intensity = 500;
    ColorQuad m_color;

    [[nodiscard]] FieldList Fields() override { return {{"Intensity", m_intensity, 1, 1000}, {"Color", m_color}}; }
};

class CGlowingEdges : public CImageFilter {
public:
    CGlowingEdges();
    [[nodiscard]] int GetNameID() const override { return 8176; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
