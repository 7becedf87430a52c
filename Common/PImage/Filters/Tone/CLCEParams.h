// CLCEParams: the settings of the tone equalizer, CLocalContrastEnhancement.
#pragma once

#include "Common/PImage/Filters/CFilterParams.h"

namespace orv {

struct CLCEParams : CFilterParamsOf<CLCEParams> {
    // 256 factors of at least 1 each: by how bright it gets around a pixel, and by how dark. Empty: all 1.
    std::vector<double> m_brighteningCurve;
    std::vector<double> m_darkeningCurve;
    int m_radius = 0;                 // pixels, within which the brightest is sought
    int m_radius2 = 0;                // and the darkest
    int m_channelScalingPercent = 67; // lower: colours get paler as they get brighter
    bool m_logToneCurve = true;
    bool m_sineToneCurve = true;
    bool m_perceptualGain = true; // in place of the three above
    int m_colorPriority = 1; // what is measured: 0 brightness, 1 the weakest and the strongest channel, 2 the strongest
    bool m_darkenFirst = true;
    int m_minMaxMethod = 2;
    int m_fillLight = 0;
    int m_contrast = 0;
    bool m_warning = false; // red where it burns out, green where it drowns
    QRect m_rect;           // the part that is made; empty: all
    bool m_normalizeMaps = false;

    [[nodiscard]] FieldList Fields() override
    {
        return {Unstored(m_brighteningCurve), Unstored(m_darkeningCurve), Unstored(m_radius), Unstored(m_radius2),
            {"ChannelScalingPercent", m_channelScalingPercent, 0, 100}, {"LogToneCurve", m_logToneCurve},
            {"SineToneCurve", m_sineToneCurve}, {"PerceptualGain", m_perceptualGain},
            {"ColorPriority", m_colorPriority, 0, 2}, {"DarkenFirst", m_darkenFirst},
            {"MinMaxMethod", m_minMaxMethod, 0, 3}, {"FillLight", m_fillLight, 0, 100},
            {"Contrast", m_contrast, -100, 100}, Unstored(m_warning), Unstored(m_rect), Unstored(m_normalizeMaps)};
    }
};

} // namespace orv
