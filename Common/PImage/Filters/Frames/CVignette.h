// CVignette: keeps an ellipse or a rectangle of a picture, and lets the rest fade into a colour or an effect.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

// Numbers as stored settings hold them.
enum class VignetteBackground {
    Color,
    Grey,
    Blur,
    Clouds,
    Edges,
    RadialWaves,
    RadialBlur,
    ZoomBlur,
    Crayon,
    Dauber,
    Pixelate,
    Old,
    GlowingEdges,
    Ripple
};

struct CVignetteParams : CFilterParamsOf<CVignetteParams> {
    int m_horizontalPos = 500; // of the centre, in thousandths from the left
    int m_verticalPos = 500;   // and from the bottom
    int m_clearRadius = 40;    // the shape's width, in thousandths of the diagonal
    int m_transitionRadius = 200;
    bool m_round = true;
    bool m_outline = false;
    ColorQuad m_color;
    VignetteBackground m_operation = VignetteBackground::Color;
    int m_stretch = 0;         // below 0 wider, above taller; 1000 doubles
    int m_setting1 = 200;      // the strength of the effect; of the blur, in pixels
    bool m_keepsAlpha = false; // else the background covers what is see-through

    [[nodiscard]] FieldList Fields() override
    {
        return {{"HorizontalPos", m_horizontalPos, -1000, 2000}, {"VerticalPos", m_verticalPos, -1000, 2000},
            {"ClearRadius", m_clearRadius, 0, 2000}, {"TransitionRadius", m_transitionRadius, 0, 2000},
            {"Round", m_round}, {"Outline", m_outline}, {"Color", m_color}, {"dwOperation", m_operation, 0, 13},
            {"Stretch", m_stretch, -10000, 10000}, {"Setting1", m_setting1, 0, 3000}, Unstored(m_keepsAlpha)};
    }
};

class CVignette : public CImageFilter {
public:
    CVignette();
    [[nodiscard]] int GetNameID() const override { return 8230; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;

private:
    [[nodiscard]] CDIBPtr MakeBackground(const CDIBPtr& source, const CVignetteParams& wanted);
};

// Pages and actions keep the blur in percent of 4 % of the diagonal.
[[nodiscard]] int VignetteBlurInPixels(int percent, QSize wholePicture);

} // namespace orv
