// CVariableBlur: softens each pixel as much as a map says. The time it takes doesn't depend on the radius.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CVariableBlurParams : CFilterParamsOf<CVariableBlurParams> {
    float m_radius = 50; // pixels, where the map is 255
    CDIBPtr m_pBlurMap;  // 8-bit grey of the source's size
    int m_passes = 2;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Radius", m_radius, 0, 10000}, Unstored(m_pBlurMap), {"Passes", m_passes, 1, 8}};
    }
};

class CVariableBlur : public CImageFilter {
public:
    CVariableBlur();
    [[nodiscard]] int GetNameID() const override { return 8224; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
