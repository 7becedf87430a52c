// CDifference: where two pictures differ, channel by channel.
#pragma once

#include "Common/PImage/Filters/CFilterParams.h"

namespace orv {

struct CDifferenceFilterParams : CFilterParamsOf<CDifferenceFilterParams> {
    int m_gain = 1;
    bool m_red = true;
    bool m_green = true;
    bool m_blue = true;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Gain", m_gain, 1, 255}, {"Red", m_red}, {"Green", m_green}, {"Blue", m_blue}};
    }
};

class CDifference {
public:
    // In the deeper of the two formats, opaque. Empty for different sizes, when stopped and without memory.
    [[nodiscard]] static CDIBPtr Compute(
        const CDIBPtr& first, const CDIBPtr& second, const CDifferenceFilterParams& params);
};

} // namespace orv
