// CGamma: brightens or darkens the middle tones; black and white stay.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CGammaParams : CFilterParamsOf<CGammaParams> {
    double m_gamma = 1; // above 1: brighter

    [[nodiscard]] FieldList Fields() override { return {{"Gamma", m_gamma, 0.01, 100}}; }
};

class CGamma : public CImageFilter {
public:
    CGamma();
    [[nodiscard]] int GetNameID() const override { return 8134; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
