// COld: a stained, grainy brown print.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct COldParams : CFilterParamsOf<COldParams> {
    int m_age = 180;

    [[nodiscard]] FieldList Fields() override { return {{"Age", m_age, 0, 255}}; }
};

class COld : public CImageFilter {
public:
    COld();
    [[nodiscard]] int GetNameID() const override { return 8180; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
