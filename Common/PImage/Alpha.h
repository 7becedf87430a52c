// The alpha channel of pixel buffers with 32 and 64 bits: 0 is see-through, the largest value opaque.
//
// Empty or false for formats without alpha, for buffers of different sizes and without memory.
#pragma once

#include "Common/PImage/CDIBPtr.h"

namespace orv {

// Colours times alpha, as painting wants them, and back. Going there and back again changes nothing more.
[[nodiscard]] CDIBPtr IP_PremultiplyAlpha(const CDIBPtr& source);
[[nodiscard]] CDIBPtr IP_UnpremultiplyAlpha(const CDIBPtr& source);

bool IP_SetConstantAlpha(const CDIBPtr& buffer, float opacity); // 0 to 1

// The alpha channel as a grey buffer (16 bits for 64-bit pictures), and a grey buffer as the alpha channel.
[[nodiscard]] CDIBPtr IP_ExtractAlpha(const CDIBPtr& image);
bool IP_SetAlphaFromGray(const CDIBPtr& gray, const CDIBPtr& target);

bool IP_CopyAlpha(const CDIBPtr& source, const CDIBPtr& destination); // of the same format

// A copy whose alpha (or, for greys, value) is reduced by an 8-bit mask.
[[nodiscard]] CDIBPtr IP_MultiplyAlphaByMask(const CDIBPtr& image, const CDIBPtr& mask);

// Lifts what the mask selects out of `source` into a new buffer of the same size.
[[nodiscard]] CDIBPtr IP_ExtractMaskedAlpha(const CDIBPtr& source, const CDIBPtr& mask);

} // namespace orv
