// The settings of pages whose work is more than one filter's.
#pragma once

#include "Common/PImage/Filters/CFilterParams.h"
#include "Common/PImage/Filters/Colour/CChannelMixer.h"

#include <QUuid>

#include <array>
#include <map>

namespace orv {

struct CResizeParams : CFilterParamsOf<CResizeParams> {
    int m_mode = 0;
    float m_pixelWidth = 0;
    float m_pixelHeight = 0;
    float m_percentWidth = 0;
    float m_percentHeight = 0;
    float m_actualWidth = 0;
    float m_actualHeight = 0;
    float m_unitRatio = 0;
    int m_resolution = 0;
    int m_filter = 0;
    int m_sharpen = 0;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Mode", m_mode, 0, 3}, {"PixelWidth", m_pixelWidth, 0, 1e6}, {"PixelHeight", m_pixelHeight, 0, 1e6},
            {"PercentWidth", m_percentWidth, 0, 1e6}, {"PercentHeight", m_percentHeight, 0, 1e6},
            {"ActualWidth", m_actualWidth, 0, 1e6}, {"ActualHeight", m_actualHeight, 0, 1e6},
            {"UnitRatio", m_unitRatio, 0, 1e6}, {"Resolution", m_resolution, 0, 100000}, {"Filter", m_filter, 0, 9},
            {"Sharpen", m_sharpen, 0, 150}};
    }
};

struct CFilterPlugInParams : CFilterParamsOf<CFilterPlugInParams> {
    QString m_pluginGuid; // in braces
    int m_filterId = 0;
    QString m_title;
    std::map<QString, QString> m_params; // the plug-in's own values, by name

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Filter_Plugin_pluginGUID", m_pluginGuid}, {"Filter_Plugin_FilterID", m_filterId, 0, 1e9},
            {"Filter_Plugin_Title", m_title}, Unstored(m_params)};
    }
};

struct CAdvancedBlackAndWhiteParams : CFilterParamsOf<CAdvancedBlackAndWhiteParams> {
    CChannelMixerParams m_mixer;
    std::array<float, 8> m_brightness{}, m_contrast{}, m_balance{}; // by colour, from red to magenta
    int m_tintAmount = 0, m_tintHue = 0;
    [[nodiscard]] FieldList Fields() override;
};

} // namespace orv
