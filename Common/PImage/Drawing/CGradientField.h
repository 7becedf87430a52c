// CGradientField: the mask of a gradient, worked out for any place. Gradients in colour and those that limit an
// adjustment are the same field.
//
// A linear one falls from 1 at its start like a bell, to 0 at its end. A radial one is a superellipse: 0 inside, rising
// smoothly over the feathered part of its radius.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

#include <QTransform>

#include <span>

namespace orv {

class CGradientInstructions;

class CGradientField {
public:
    // `toPixels` leads from a picture of that size to the pixels that will be asked for.
    CGradientField(const CGradientInstructions& gradient, QSize picture, const QTransform& toPixels = {});

    void GetRow(int y, std::span<float> values) const; // from x = 0 on

private:
    [[nodiscard]] float RadialAt(float along, float across) const;

    QTransform m_toUnit; // the axis goes from 0 to 1, or both radii are 1
    bool m_isRadial, m_isReversed;
    float m_feathering, m_exponent;
};

// Between 0 and 1, the same at each call. Added before a value is cut to 8 bits, it keeps bands out of the sky.
[[nodiscard]] inline float GetDither(int x, int y)
{
    uint32_t bits = uint32_t(x) * 0x9E3779B1U + uint32_t(y) * 0x85EBCA6BU;
    bits = (bits ^ bits >> 15) * 0x2C1B3C6DU;
    return float(bits >> 24) / 256;
}

// In 8 bits. Empty when stopped and without memory.
[[nodiscard]] CDIBPtr CreateGradientMask(
    const CGradientInstructions& gradient, QSize size, const Progress& progress = {});

} // namespace orv
