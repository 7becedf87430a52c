// CCurveVisualizer: shows, as a grey picture of 8 bits, how much a curve would change each pixel.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CCurveVisualizerParams : CFilterParamsOf<CCurveVisualizerParams> {
    std::vector<int> m_values; // 256 entries

    [[nodiscard]] FieldList Fields() override { return {Unstored(m_values)}; }
};

class CCurveVisualizer : public CImageFilter {
public:
    CCurveVisualizer();
    [[nodiscard]] int GetNameID() const override { return 8145; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
