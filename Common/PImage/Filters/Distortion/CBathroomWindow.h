// CBathroomWindow: a picture behind ribbed glass.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CBathroomWindowParams : CFilterParamsOf<CBathroomWindowParams> {
    int m_privacy = 9; // half a rib, in percent of the picture
    bool m_horizontal = false;

    [[nodiscard]] FieldList Fields() override { return {{"Privacy", m_privacy, 1, 20}, {"Horizontal", m_horizontal}}; }
};

class CBathroomWindow : public CImageFilter {
public:
    CBathroomWindow();
    [[nodiscard]] int GetNameID() const override { return 8172; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
