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

} // namespace orv
