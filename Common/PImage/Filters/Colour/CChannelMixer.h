// CChannelMixer: makes a picture black and white, with a say in how bright each colour becomes.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CChannelMixerParams : CFilterParamsOf<CChannelMixerParams> {
    int m_red = 30, m_blue = 11, m_green = 59; // percent
    int m_constant = 0;                        // added, in steps of 1/255

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Red", m_red, -200, 200}, {"Green", m_green, -200, 200}, {"Blue", m_blue, -200, 200},
            {"Brightness", m_constant, -255, 255}};
    }
};

class CChannelMixer : public CImageFilter {
public:
    CChannelMixer();
    [[nodiscard]] int GetNameID() const override { return 8139; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
