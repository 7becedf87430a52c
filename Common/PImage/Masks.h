// Masks: 8-bit grey buffers that tell how much of each pixel is selected, 0 to 255.
//
// Empty or false for buffers of other formats or different sizes and without memory.
#pragma once

#include "Common/PImage/CDIB.h"

namespace orv {

bool IP_MaxMasks(const CDIBPtr& mask, const CDIBPtr& other);                // changes the first: selected in either
[[nodiscard]] CDIBPtr IP_MultiplyMasks(const CDIBPtr& a, const CDIBPtr& b); // selected in both; takes any format

// Grey pixels of 8 or 16 bits, where the mask isn't 0.
bool IP_CopyMasked(const CDIBPtr& destination, const CDIBPtr& source, const CDIBPtr& mask);

// 255 where the red of a 32-bit picture isn't 0. A mask comes back as it is.
[[nodiscard]] CDIBPtr IP_MakeBinaryMask(const CDIBPtr& image);

struct ThresholdResult {
    CDIBPtr mask;  // 255 from the threshold on
    int count = 0; // of these pixels
    QRect bounds;  // what they cover, counted from the top left
};
[[nodiscard]] ThresholdResult IP_ThresholdMask(const CDIBPtr& gray, int threshold);

// 0 where a 24-bit picture has this colour, 255 elsewhere.
[[nodiscard]] CDIBPtr IP_MaskFromColorKey(const CDIBPtr& image, ColorQuad key);

// Lifts the selected part of a grey buffer into a new one and fills the hole.
[[nodiscard]] CDIBPtr IP_CutGrayByMask(const CDIBPtr& gray, const CDIBPtr& mask, uint8_t fill);

[[nodiscard]] int IP_GetUniformGrayValue(const CDIBPtr& gray); // the one value of all pixels, else -1
[[nodiscard]] int IP_CountNonZero(const CDIBPtr& mask);        // -1 unless it has 8 bits
bool IP_InvertGray(const CDIBPtr& gray);

} // namespace orv
