#include "Common/RImage/FitSize.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace orv {

namespace {

int Scaled(int value, int by, int from)
{
    return std::max(1, int((int64_t(value) * by + from / 2) / from));
}

} // namespace

QSize FitSize(int width, int height, int nativeWidth, int nativeHeight)
{
    if (nativeWidth <= 0 || nativeHeight <= 0)
        return {std::max(nativeWidth, 0), std::max(nativeHeight, 0)};
    width = width > 0 ? width : nativeWidth;
    height = height > 0 ? height : nativeHeight;
    if (int64_t(nativeHeight) * width < int64_t(nativeWidth) * height) {
        if (width < nativeWidth)
            return {width, Scaled(nativeHeight, width, nativeWidth)};
    } else if (height < nativeHeight)
        return {Scaled(nativeWidth, height, nativeHeight), height};
    return {nativeWidth, nativeHeight};
}

QSize FitByArea(int area, int width, int height)
{
    const double scale = std::sqrt(double(area) / (double(width) * height));
    return {std::max(1, int(width * scale)), std::max(1, int(height * scale))};
}

} // namespace orv
