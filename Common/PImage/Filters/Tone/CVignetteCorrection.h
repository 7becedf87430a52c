// CVignetteCorrection: lightens, or darkens, a picture towards its corners.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CVignetteCorrectionParams : CFilterParamsOf<CVignetteCorrectionParams> {
    int m_strength = 0;
    int m_radius = 50;       // how far inwards it reaches, in percent
    bool m_isLinear = false; // a sensor's values, which are multiplied up to the white level
    int m_whiteLevel = 65535;
    QRect m_rect; // of a piece, in a picture of m_size
    QSize m_size;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Strength", m_strength, -100, 100}, {"Radius", m_radius, 0, 100}, Unstored(m_whiteLevel),
            Unstored(m_isLinear), Unstored(m_rect), Unstored(m_size)};
    }
};

class CVignetteCorrection : public CImageFilter {
public:
    CVignetteCorrection();
    [[nodiscard]] int GetNameID() const override { return 8134; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
    [[nodiscard]] bool HandlesAlpha(const CFilterParams& /*params*/) const override { return true; }
};

} // namespace orv
