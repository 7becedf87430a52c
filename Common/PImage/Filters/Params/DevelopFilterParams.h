// The settings of the filters that developing consists of.
#pragma once

#include "Common/PImage/Filters/CFilterParams.h"

#include <array>

namespace orv {

struct CDemosaikParams : CFilterParamsOf<CDemosaikParams> {
    int m_method = 0; // 9: a pattern of 6 by 6
    // Row after row: 0 red, 1 green, 2 blue.
    std::array<uint8_t, 36> m_cfaPattern{
        1, 1, 0, 1, 1, 2, 1, 1, 2, 1, 1, 0, 2, 0, 1, 0, 2, 1, 1, 1, 2, 1, 1, 0, 1, 1, 0, 1, 1, 2, 0, 2, 1, 2, 0, 1};
    int m_reductionX = 1;
    int m_reductionY = 1;
    std::array<double, 4> m_wbMultipliers{1, 1, 1, 1};

    [[nodiscard]] FieldList Fields() override
    {
        return {Unstored(m_method), Unstored(m_cfaPattern), Unstored(m_reductionX), Unstored(m_reductionY),
            Unstored(m_wbMultipliers)};
    }
};

struct CDenoiseDNParams : CFilterParamsOf<CDenoiseDNParams> {
    float m_lumaAmount = 0;
    float m_lumaStrength = 1;
    float m_lumaRange = 1;
    float m_colorAmount = 0;
    float m_colorStrength = 1;
    float m_noiseScale = 0.5F;
    bool m_previewLuma = false; // shows the noise that is left instead of the picture
    bool m_previewColor = false;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"LumaAmount", m_lumaAmount, 0, 1}, {"LumaStrength", m_lumaStrength, 0, 1},
            {"LumaRange", m_lumaRange, 0, 1}, {"ColorAmount", m_colorAmount, 0, 1},
            {"ColorStrength", m_colorStrength, 0, 1}, {"NoiseScale", m_noiseScale, 0, 1}, Unstored(m_previewLuma),
            Unstored(m_previewColor)};
    }
};

// A lens's distortion as a camera file tells it, for up to four planes.
struct CDNGLensCorrectionParams : CFilterParamsOf<CDNGLensCorrectionParams> {
    int m_planes = 0; // 0: there is none
    QPointF m_center{0.5, 0.5};
    std::array<std::array<double, 4>, 4> m_radial{};
    std::array<std::array<double, 2>, 4> m_tangential{};
    QRect m_rect; // of a piece, in a picture of m_size
    QSize m_size;

    [[nodiscard]] FieldList Fields() override
    {
        return {Unstored(m_planes), Unstored(m_center), Unstored(m_radial), Unstored(m_tangential), Unstored(m_rect),
            Unstored(m_size)};
    }
};

struct CVignetteCorrectionParams : CFilterParamsOf<CVignetteCorrectionParams> {
    int m_strength = 50;
    int m_radius = 0;
    int m_whiteLevel = 65535;
    bool m_isLinear = false;
    QRect m_rect; // of a piece, in a picture of m_size
    QSize m_size;

    [[nodiscard]] FieldList Fields() override
    {
        return {Unstored(m_strength), Unstored(m_radius), Unstored(m_whiteLevel), Unstored(m_isLinear),
            Unstored(m_rect), Unstored(m_size)};
    }
};

struct CDevelopTuningPartIIIParams : CFilterParamsOf<CDevelopTuningPartIIIParams> {
    double m_clarity = 0;
    int m_radius = 50; // of the clarity, in pixels
    std::array<double, 4> m_groupValues{0, 0, 0, 0.5};
    std::array<int, 6> m_intValues{0, 0, 255, 0, 1, 0};
    std::vector<double> m_colorMatrix; // empty, or three rows
    std::array<double, 4> m_vignette{0, 0.5, 0.5, 0};
    QSize m_imageSize;
    QRect m_rect1;
    QRect m_rect2;

    [[nodiscard]] FieldList Fields() override
    {
        return {Unstored(m_clarity), Unstored(m_radius), Unstored(m_groupValues), Unstored(m_intValues),
            Unstored(m_colorMatrix), Unstored(m_vignette), Unstored(m_imageSize), Unstored(m_rect1), Unstored(m_rect2)};
    }
};

} // namespace orv
