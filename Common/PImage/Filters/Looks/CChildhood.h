// CChildhood: five looks of faded family photographs.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CChildhoodParams : CFilterParamsOf<CChildhoodParams> {
    int m_filterType = 0;

    [[nodiscard]] FieldList Fields() override { return {{"FilterType", m_filterType, 0, 4}}; }
};

class CChildhood : public CImageFilter {
public:
    CChildhood();
    [[nodiscard]] int GetNameID() const override { return 8217; }

    [[nodiscard]] static int GetNameID(int filterType);

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
