// CGloom: hard, pale and overcast.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CGloomParams : CFilterParamsOf<CGloomParams> {
    int m_color = 1;       // of the tint: red, green, blue
    QSize m_referenceSize; // of the whole picture, when a piece is filtered

    [[nodiscard]] FieldList Fields() override { return {{"Color", m_color, 0, 100}, Unstored(m_referenceSize)}; }
};

class CGloom : public CImageFilter {
public:
    CGloom();
    [[nodiscard]] int GetNameID() const override { return 8840; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
