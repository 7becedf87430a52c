// What a program with a filter's module to run shares with the helper that runs it: one piece of memory, which begins
// with this record. Behind it lie the picture and room for the result, 4 bytes a pixel (red, green, blue, alpha), the
// top row first.
#pragma once

#include <cstddef>
#include <cstdint>

struct alignas(64) FilterJob {                   // so are the pictures behind it: the interface wants 16
    static constexpr uint32_t SideStep = 8;      // both sides are multiples of it
    static constexpr size_t MostNumbers = 192;   // a colour takes three, a place two, everything else one
    static constexpr int Answer = 3, Memory = 4; // the files that the helper is born with
    static constexpr char Done = '1';

    uint32_t width, height;
    double numbers[MostNumbers];

    [[nodiscard]] size_t PictureBytes() const { return size_t(width) * height * 4; }
};

// The order is that of the interface of these modules.
enum class FilterValueKind : uint8_t { Switch, Number, Colour, Place, Text };

[[nodiscard]] constexpr size_t CountNumbers(FilterValueKind kind)
{
    return kind == FilterValueKind::Colour ? 3
        : kind == FilterValueKind::Place   ? 2
        : kind == FilterValueKind::Text    ? 0
                                           : 1;
}
