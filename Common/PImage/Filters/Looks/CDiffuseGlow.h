// CDiffuseGlow: light bleeds from the bright parts.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CDiffuseGlowParams : CFilterParamsOf<CDiffuseGlowParams> {
    int m_amount = 15;

    [[nodiscard]] FieldList Fields() override { return {{"Amount", m_amount, 0, 500}}; }
};

class CDiffuseGlow : public CImageFilter {
public:
    CDiffuseGlow();
    [[nodiscard]] int GetNameID() const override { return 8197; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
