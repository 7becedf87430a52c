// Rgb: the colour of one pixel, whatever order its buffer keeps the channels in.
#pragma once

#include <cstdint>

namespace orv {

// Up to 255 or 65535, as deep as the pixel is.
struct Rgb {
    int red = 0, green = 0, blue = 0;

    bool operator==(const Rgb&) const = default;
};

// Bytes begin with blue, words with red.
template<typename Sample>
inline constexpr int RedIndex = sizeof(Sample) == 1 ? 2 : 0;

template<typename Sample>
[[nodiscard]] Rgb LoadRgb(const Sample* pixel)
{
    return {pixel[RedIndex<Sample>], pixel[1], pixel[2 - RedIndex<Sample>]};
}

template<typename Sample>
void StoreRgb(Rgb colour, Sample* pixel)
{
    pixel[RedIndex<Sample>] = Sample(colour.red);
    pixel[1] = Sample(colour.green);
    pixel[2 - RedIndex<Sample>] = Sample(colour.blue);
}

} // namespace orv
