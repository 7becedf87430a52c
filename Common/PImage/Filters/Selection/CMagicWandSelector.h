// CMagicWandSelector: the pixels that look like a colour, as a mask of 8 bits.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

enum class WandMode { Hue = 0, Luminance = 1, Rgb = 2, HueAndLightness = 3 };

struct CMagicWandSelectorParams : CFilterParamsOf<CMagicWandSelectorParams> {
    ColorQuad m_seedColor; // with its alpha, as GetPixelBGRA gives it
    int m_tolerance = 0;   // 255 selects all
    int m_seedX = 0;
    int m_seedY = 0; // from the top
    WandMode m_compareMode = WandMode::Hue;
    bool m_contiguous = false; // only what touches the seed
    bool m_soft = false;       // the more alike, the more selected; not when contiguous

    [[nodiscard]] FieldList Fields() override
    {
        return {Unstored(m_seedColor), {"Tolerance", m_tolerance, 0, 255}, Unstored(m_seedX), Unstored(m_seedY),
            {"CompareMode", m_compareMode, 0, 3}, {"Contiguous", m_contiguous}, {"Soft", m_soft}};
    }
};

class CMagicWandSelector : public CImageFilter {
public:
    CMagicWandSelector();
    [[nodiscard]] int GetNameID() const override { return 8134; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
