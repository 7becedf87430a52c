// CClarity: more or less contrast between a pixel and its surroundings, in the middle tones.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CClarityFilterParams : CFilterParamsOf<CClarityFilterParams> {
    double m_amount = 0; // 1 is strong
    int m_radius = 50;   // pixels; ClarityRadius suits a picture

    [[nodiscard]] FieldList Fields() override { return {{"Amount", m_amount, -10, 10}, Unstored(m_radius)}; }
};

class CClarity : public CImageFilter {
public:
    CClarity();
    [[nodiscard]] int GetNameID() const override { return 8237; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

[[nodiscard]] int ClarityRadius(QSize wholePicture);

} // namespace orv
