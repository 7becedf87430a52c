// The settings of the filters that share their pixel work with adjustment layers and developing.
#pragma once

#include "Common/PImage/Filters/CFilterParams.h"

namespace orv {

struct CAddSolidColorParams : CFilterParamsOf<CAddSolidColorParams> {
    ColorQuad m_color;

    [[nodiscard]] FieldList Fields() override { return {{"Color", m_color}}; }
};

struct CGradientMapParams : CFilterParamsOf<CGradientMapParams> {
    ColorQuad m_dark{255, 0, 0};     // blue
    ColorQuad m_bright{0, 124, 255}; // orange

    [[nodiscard]] FieldList Fields() override { return {{"Dark", m_dark}, {"Bright", m_bright}}; }
};

struct CGrainParams : CFilterParamsOf<CGrainParams> {
    int m_amount = 50;
    int m_sharpness = 30;
    int m_size = 20; // pixels
    QPoint m_origin; // of a piece, in a picture of m_wholeSize
    QSize m_wholeSize;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Amount", m_amount, 0, 100}, {"Sharpness", m_sharpness, 0, 100}, {"Size", m_size, 0, 1000},
            Unstored(m_origin), Unstored(m_wholeSize)};
    }
};

struct CDehazeParams : CFilterParamsOf<CDehazeParams> {
    float m_amount = 0;

    [[nodiscard]] FieldList Fields() override { return {{"Amount", m_amount, -100, 100}}; }
};

struct CSkinTuneParams : CFilterParamsOf<CSkinTuneParams> {
    float m_smoothing = 0;
    float m_glow = 0;
    float m_radius = 0.003F;
    QSize m_referenceSize; // of the whole picture, when a piece is filtered

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Smoothing", m_smoothing, 0, 100}, {"Glow", m_glow, 0, 100}, {"Radius", m_radius, 0, 100},
            Unstored(m_referenceSize)};
    }
};

struct CPhotoEffectParams : CFilterParamsOf<CPhotoEffectParams> {
    int m_filter = 0;

    [[nodiscard]] FieldList Fields() override { return {{"Filter", m_filter, 0, 1000}}; }
};

struct CColorLUTParams : CFilterParamsOf<CColorLUTParams> {
    int m_extent0 = 0;
    int m_extent1 = 0;
    int m_extent2 = 0;
    std::vector<float> m_data;
    QString m_name;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Extent0", m_extent0, 0, 256}, {"Extent1", m_extent1, 0, 256}, {"Extent2", m_extent2, 0, 256},
            {"Data", m_data, -1000, 1000}, Unstored(m_name)};
    }
};

struct CWhiteBalanceTintTempParams : CFilterParamsOf<CWhiteBalanceTintTempParams> {
    float m_strength = 0;
    bool m_auto = false;
    float m_temp = 0;
    float m_tint = 0;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Strength", m_strength}, {"Auto", m_auto}, {"Temp", m_temp}, {"Tint", m_tint}};
    }
};

struct CVibranceParams : CFilterParamsOf<CVibranceParams> {
    static constexpr size_t HueSteps = 256;
    int m_strength = 0;
    int m_hue = 0; // this, the range and the curve's width are only kept for the page
    int m_range = 0;
    // By hue step.
    std::vector<int> m_saturationCurve = std::vector<int>(HueSteps);
    std::vector<int> m_hueCurve = std::vector<int>(HueSteps);
    std::vector<int> m_lightnessCurve = std::vector<int>(HueSteps);
    int m_curveWidth = 0;
    int m_skinFilterRange = 50;
    int m_lipFilterRange = 50;
    int m_skinAvoidingStrength = 85;
    int m_lipAvoidingStrength = 85;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Strength", m_strength, -100, 100}, {"Hue", m_hue}, {"Range", m_range},
            {"SaturationCurve", m_saturationCurve, -1000, 1000}, {"HueCurve", m_hueCurve, -256, 256},
            {"LightnessCurve", m_lightnessCurve, -1000, 1000}, {"CurveWidth", m_curveWidth},
            {"SkinFilterRange", m_skinFilterRange, 0, 100}, {"LipFilterRange", m_lipFilterRange, 0, 100},
            {"SkinAvoidingStrength", m_skinAvoidingStrength, 0, 100},
            {"LipAvoidingStrength", m_lipAvoidingStrength, 0, 100}};
    }
};

} // namespace orv
