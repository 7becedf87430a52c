// CSunspot: a bright spot that outshines its surroundings.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CSunspotParams : CFilterParamsOf<CSunspotParams> {
    int m_horizontalPos = 200; // thousandths from the left
    int m_verticalPos = 800;   // and from the bottom
    int m_brightness = 45;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"HorizontalPos", m_horizontalPos, 0, 1000}, {"VerticalPos", m_verticalPos, 0, 1000},
            {"Brightness", m_brightness, 0, 100}};
    }
};

class CSunspot : public CImageFilter {
public:
    CSunspot();
    [[nodiscard]] int GetNameID() const override { return 8190; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
