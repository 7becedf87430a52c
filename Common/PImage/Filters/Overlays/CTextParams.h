// CTextParams: a text on a picture, with its bubble, bevel, shadow and effect. Lengths are pixels of m_originalRect.
#pragma once

#include "Common/PImage/Filters/CFilterParams.h"

namespace orv {

struct CTextParams : CFilterParamsOf<CTextParams> {
    QRect m_originalRect; // the picture that it was placed on
    QRect m_imageRect;    // its place there
    QString m_text;       // may hold fields in brackets
    QString m_auxText;    // what is drawn, with the fields filled in; null: m_text
    int m_opacity = 100;
    int m_blendMode = 0;
    bool m_fitToRect = false; // the letters are stretched to fill the place
    bool m_applyEffect = false;
    int m_effect = 3; // an OverlayEffectKind
    int m_effectSetting1 = 0;
    int m_effectSetting2 = 0;
    int m_effectAngle = 0;
    bool m_effectCheckbox1 = false;
    bool m_applyBevel = false;
    int m_bevelAngle = 0;
    int m_bevelElevation = 40;
    int m_bevelWeight = 15;
    int m_thinAmount = 0; // the bevel's width; 0: as suits the letters
    int m_shadowXOffset = 0;
    int m_shadowYOffset = 0; // upwards
    int m_shadowOpacity = 0;
    int m_shadowBlur = 0;
    bool m_applyDropShadow = false;
    bool m_applyBubbleText = false;
    ColorQuad m_borderColor;
    ColorQuad m_bubbleColor;
    int m_stemLength = 2;
    int m_angle = 0; // where the stem points: counterclockwise from the right
    int m_borderWidth = 0;
    int m_textStyle = 0; // 0: a speech bubble; 2: a thought bubble; else a rounded box
    int m_fontSize = 0;  // 0: m_fontHeight
    int m_fontHeight = 20;
    int m_fontWidth = 20;
    int m_justification = 1; // left, centre, right
    bool m_bold = false;
    bool m_italics = false;
    bool m_underline = false;
    int m_charSet = 0; // kept for actions only
    ColorQuad m_textColor;
    QString m_fontName;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Original", m_originalRect}, {"Img", m_imageRect}, {"Text", m_text}, Unstored(m_auxText),
            {"Opacity", m_opacity, 0, 100}, {"BlendMode", m_blendMode, 0, 24}, {"FitToRect", m_fitToRect},
            {"ApplyEffect", m_applyEffect}, {"Effect", m_effect, 0, 11}, {"EffectSetting1", m_effectSetting1, 0, 1000},
            {"EffectSetting2", m_effectSetting2, 0, 1000}, {"EffectAngle", m_effectAngle, -360, 360},
            {"EffectCheckbox1", m_effectCheckbox1}, {"ApplyBevel", m_applyBevel},
            {"BevelAngle", m_bevelAngle, -360, 360}, {"BevelElevation", m_bevelElevation, 0, 90},
            {"BevelWeight", m_bevelWeight, 0, 1000}, {"ThinAmount", m_thinAmount, 0, 1000},
            {"ShadowXOffset", m_shadowXOffset, -10000, 10000}, {"ShadowYOffset", m_shadowYOffset, -10000, 10000},
            {"ShadowOpacity", m_shadowOpacity, 0, 100}, {"ShadowBlur", m_shadowBlur, 0, 1000},
            {"ApplyDropShadow", m_applyDropShadow}, {"ApplyBubbleText", m_applyBubbleText}, {"Border", m_borderColor},
            {"Bubble", m_bubbleColor}, {"StemLength", m_stemLength, 0, 10}, {"Angle", m_angle, -360, 360},
            {"BorderWidth", m_borderWidth, 0, 1000}, {"TextStyle", m_textStyle, 0, 100},
            {"FontSize", m_fontSize, 0, 20000}, {"FontHeight", m_fontHeight, -20000, 20000},
            {"FontWidth", m_fontWidth, -20000, 20000}, {"Justification", m_justification, 0, 2}, {"Bold", m_bold},
            {"Italics", m_italics}, {"Underline", m_underline}, {"CharSet", m_charSet, 0, 255},
            {"TextColor", m_textColor}, {"FontName", m_fontName}};
    }
};

} // namespace orv
