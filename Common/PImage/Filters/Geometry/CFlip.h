// CFlip: mirrors a picture of any format.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CFlipParams : CFilterParamsOf<CFlipParams> {
    bool m_horizontal = false; // left and right change places
    bool m_vertical = false;

    [[nodiscard]] FieldList Fields() override { return {{"Horizontal", m_horizontal}, {"Vertical", m_vertical}}; }
};

class CFlip : public CImageFilter {
public:
    CFlip();
    [[nodiscard]] int GetNameID() const override { return 8134; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
