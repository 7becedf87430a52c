// Which pixel format to choose when several would do.
#pragma once

#include "Common/PImage/PixelFormat.h"

#include <span>

namespace orv {

// 0 for the same format; larger the more is lost or the longer it takes. -1 for what isn't a format.
[[nodiscard]] int IP_GetConversionCost(PixelFormat from, PixelFormat to);

// The cheapest of the formats; of equal ones the last. FormatNone when there is none.
[[nodiscard]] PixelFormat IP_ChooseBestPixelFormat(PixelFormat from, std::span<const PixelFormat> formats);

} // namespace orv
