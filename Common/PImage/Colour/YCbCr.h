// Rows of pixels as brightness and two colour differences (those of JPEG), and the inks of scanners as colours.
#pragma once

#include <cstdint>

namespace orv {

// For samples of 8 and 16 bits. `step`: the samples of a pixel; a fourth one is neither read nor written.
template<typename Sample>
void RgbRowToYCbCr(const Sample* pixels, Sample* luma, Sample* cb, Sample* cr, int count, int step);
template<typename Sample>
void YCbCrRowToRgb(const Sample* luma, const Sample* cb, const Sample* cr, Sample* pixels, int count, int step);

struct CmykLayout {
    bool isInverted = false; // 255 is no ink
    bool isPlanar = false;   // all cyan of the row first, then magenta, yellow and black
};
void CmykRowToRgb(const uint8_t* inks, uint8_t* bgr, int count, CmykLayout layout);

} // namespace orv
