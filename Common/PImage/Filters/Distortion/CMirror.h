// CMirror: replaces the smaller side of a line by the reflection of the larger.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CMirrorParams : CFilterParamsOf<CMirrorParams> {
    int m_mirrorPos = 500;    // thousandths from the left, or from the bottom
    bool m_horizontal = true; // left and right

    [[nodiscard]] FieldList Fields() override
    {
        return {{"MirrorPos", m_mirrorPos, 1, 1000}, {"Horizontal", m_horizontal}};
    }
};

class CMirror : public CImageFilter {
public:
    CMirror();
    [[nodiscard]] int GetNameID() const override { return 8178; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
