// CSplitTone: tints the shadows with one hue and the highlights with another.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CSplitToningParams : CFilterParamsOf<CSplitToningParams> {
    int m_shadowsHue = 0, m_shadowsSaturation = 0; // degrees; 0 to 100
    int m_highlightsHue = 0, m_highlightsSaturation = 0;
    int m_balance = 50; // from -50, all is shadow, to 50, all is highlight

    [[nodiscard]] FieldList Fields() override
    {
        return {{"ShadowsHue", m_shadowsHue, 0, 360}, {"ShadowsSaturation", m_shadowsSaturation, 0, 100},
            {"HighlightsHue", m_highlightsHue, 0, 360}, {"HighlightsSaturation", m_highlightsSaturation, 0, 100},
            {"Balance", m_balance, -100, 100}};
    }
};

class CSplitTone : public CImageFilter {
public:
    CSplitTone();
    [[nodiscard]] int GetNameID() const override { return 8200; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
