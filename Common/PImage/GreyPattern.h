// What a picture shows, in few grey pixels: tells whether two look alike, whatever their sizes.
#pragma once

#include <QImage>

#include <array>

namespace orv {

struct GreyPattern {
    static constexpr int Side = 16;
    static constexpr int LeastSpread = 8 * 8 * Side * Side; // what is smooth looks like all that is smooth

    std::array<int16_t, size_t(Side* Side)> values; // less their mean: how bright it is doesn't count
    int spread = 0;                                 // the sum of their squares

    explicit GreyPattern(const QImage& picture);
    GreyPattern(const QImage& grey, QPoint at); // a part of one from ToGrey
};

// 1 is the same but for brightness and contrast.
[[nodiscard]] double Compare(const GreyPattern& one, const GreyPattern& other);

[[nodiscard]] QImage ToGrey(const QImage& picture, QSize size = {GreyPattern::Side, GreyPattern::Side});

// The sum of their squares, pixel by pixel at this size. 0: nobody would see a difference.
[[nodiscard]] int SumDifferences(const QImage& one, const QImage& other, QSize size);

} // namespace orv
