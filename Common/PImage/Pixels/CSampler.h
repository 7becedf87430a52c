// CSampler: the colour of a picture between its pixels, for everything that bends or turns one.
//
// Places count columns and storage rows, and whole numbers hit a pixel. Several threads may use one sampler.
#pragma once

#include "Common/PImage/CDIB.h"

#include <QPointF>

#include <array>
#include <cmath>

namespace orv {

// Numbers as stored settings hold them; any other counts as bicubic.
enum class Interpolation { Nearest = 0, Bilinear = 1, Bicubic = 2 };

struct Sampling {
    Interpolation quality = Interpolation::Bilinear;
    ColorQuad fill;             // what lies outside the picture
    bool keepsOriginal = false; // instead, the pixel's own column or row is taken
    bool isFillTransparent = false;
    bool fadesIntoFill = false;     // bicubic: the picture's border is mixed with it
    bool avoidsTransparent = false; // bicubic: beside see-through pixels the nearest one is taken
};

// Lenses bend each colour a little differently. Alpha goes with green.
struct ChannelPlaces {
    QPointF red, green, blue;
};

// Several times as fast as std::hypot, whose care for huge numbers no picture needs.
[[nodiscard]] inline double LengthOf(QPointF vector)
{
    return std::sqrt(QPointF::dotProduct(vector, vector));
}

class CSampler {
public:
    [[nodiscard]] static bool Takes(const CDIB& source); // greys from 8 bits on, and colours from 24

    CSampler(const CDIB& source, const Sampling& how);
    [[nodiscard]] const CDIB& GetSource() const { return m_source; }

    // Writes the pixel at `from` to `to`, which is the pixel `own` of the result. False when it lay outside.
    bool Sample(QPointF from, QPointF own, uint8_t* to) const;
    bool Sample(const ChannelPlaces& from, QPointF own, uint8_t* to) const;

    // Always one of the picture.
    [[nodiscard]] QPoint NearestPixel(QPointF from, QPointF own) const;

private:
    [[nodiscard]] QPointF Settle(QPointF from, QPointF own) const;
    template<typename Value, int Channels>
    void Interpolate(QPointF at, uint8_t* to) const;

    const CDIB& m_source;
    Sampling m_how;
    alignas(uint16_t) std::array<uint8_t, 8> m_fill{}; // one pixel
    void (CSampler::*m_interpolate)(QPointF, uint8_t*) const = nullptr;
};

} // namespace orv
