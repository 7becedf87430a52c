// CSubtractExplicit: the difference between a picture and another one of its size, around a middle grey.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CSubtractExplicitParams : CFilterParamsOf<CSubtractExplicitParams> {
    CDIBPtr m_pSubtracted;
    float m_scale = 0.5, m_offset = 0.5; // 0 to 1

    FieldList Fields() override
    {
        return {Unstored(m_pSubtracted), {"Scale", m_scale, 0, 1}, {"Offset", m_offset, 0, 1}};
    }
};

class CSubtractExplicit : public CImageFilter {
public:
    CSubtractExplicit();
    [[nodiscard]] int GetNameID() const override { return 0; } // only a step of other work

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
