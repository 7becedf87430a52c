// CColorCast: takes out a tint, by making one colour of the picture neutral.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CColorCastParams : CFilterParamsOf<CColorCastParams> {
    int m_strength = 0; // percent
    ColorQuad m_castColor;

    [[nodiscard]] FieldList Fields() override { return {{"Strength", m_strength, 0, 200}, {"CastColor", m_castColor}}; }
};

class CColorCast : public CImageFilter {
public:
    CColorCast();
    [[nodiscard]] int GetNameID() const override { return 8134; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

// What becomes of the colour that was picked.
[[nodiscard]] ColorQuad ApplyColorCastToPixel(int strength, ColorQuad colour);

} // namespace orv
