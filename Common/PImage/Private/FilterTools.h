// What many filters need beside their loops. All pictures may be empty handles, and give empty ones then.
#pragma once

#include "Common/PImage/Private/FilterRows.h"

#include <cmath>
#include <numbers>

namespace orv {

inline constexpr double Degree = std::numbers::pi / 180;

// Not cleared.
[[nodiscard]] CDIBPtr NewGray(QSize size, bool isDeep = false);
[[nodiscard]] CDIBPtr NewLike(const CDIBPtr& source, QSize size);
[[nodiscard]] CDIBPtr FilledLike(const CDIBPtr& source, QSize size, ColorQuad colour);
[[nodiscard]] CDIBPtr FilledGray(QSize size, uint8_t value);

// The brightness, as deep as the source. A grey source is its own.
[[nodiscard]] CDIBPtr GrayOf(const CDIBPtr& source);
[[nodiscard]] CDIBPtr Gray8Of(const CDIBPtr& source);

// By CGaussianBlur; BlurredWhole with a curve that ends on a whole pixel.
[[nodiscard]] CDIBPtr Blurred(const CDIBPtr& source, double radius, const Progress& progress = {});
[[nodiscard]] CDIBPtr BlurredWhole(const CDIBPtr& source, double radius, const Progress& progress = {});

// How fast a grey picture changes (the Sobel operator), after a slight blur. The border is 0.
[[nodiscard]] CDIBPtr GradientMagnitude(const CDIBPtr& gray, const Progress& progress = {});

// A part of a run's range.
[[nodiscard]] inline Progress PartOf(const CFilterParams& run, double from, double to)
{
    return PartOf(run.ProgressFunction(), from, to);
}

// Of the whole picture at the source's scale: the source's own, unless it is a piece of one of this size.
[[nodiscard]] double WholeDiagonal(const CDIB& source, QSize referenceSize, const CFilterParams& params);

// How far apart neighbours are for filters that draw what changes from one to the next. The lines in a large photograph
// are as broad, seen whole, as those in a small one, and a preview has those of its picture.
[[nodiscard]] int LineWidth(const CDIB& source);
[[nodiscard]] CDIBPtr SoftenedFor(int spacing, const CDIBPtr& source, const Progress& progress = {});

// The same for filters that draw lines one pixel wide: they draw on a picture that is smaller by the lines' width, and
// lay that over the whole one. Both are of 32 bits.
[[nodiscard]] CDIBPtr MakeDrawingGround(const CDIBPtr& source);
[[nodiscard]] CDIBPtr LayOver(const CDIBPtr& ground, const CDIBPtr& drawing, const CFilterParams& run);

// In columns and storage rows.
[[nodiscard]] inline QPointF PlaceIn(const CDIB& source, int thousandthsAcross, int thousandthsUp)
{
    return {thousandthsAcross * 0.001 * source.GetWidth(), thousandthsUp * 0.001 * source.GetHeight()};
}

[[nodiscard]] inline Rgb ToRgb(ColorQuad colour, int most = 255)
{
    return {colour.red * (most / 255), colour.green * (most / 255), colour.blue * (most / 255)};
}

template<typename Change>
[[nodiscard]] Rgb EachChannel(Rgb colour, const Change& change)
{
    return {change(colour.red), change(colour.green), change(colour.blue)};
}

// Into 0 to `most`; not-a-number is 0.
[[nodiscard]] inline int Saturate(float value, int most)
{
    return int(std::min(std::max(0.0F, value + 0.5F), float(most)));
}

[[nodiscard]] inline Rgb Lighter(Rgb colour, int by, int most)
{
    return EachChannel(colour, [=](int value) { return std::clamp(value + by, 0, most); });
}

// `part` is from 0 to 1.
[[nodiscard]] inline Rgb Mix(Rgb from, Rgb to, float part)
{
    const auto mix = [part](int a, int b) { return int(float(a) + float(b - a) * part + 0.5F); };
    return {mix(from.red, to.red), mix(from.green, to.green), mix(from.blue, to.blue)};
}

[[nodiscard]] inline int LumaOf(Rgb colour)
{
    return (306 * colour.red + 601 * colour.green + 117 * colour.blue + 512) >> 10;
}

[[nodiscard]] inline int MeanOf(Rgb colour)
{
    return (colour.red + colour.green + colour.blue) / 3;
}

// Red where a change has burnt a channel out, green where it has drowned one.
[[nodiscard]] inline Rgb MarkClipped(Rgb before, Rgb after, int most)
{
    const auto reaches = [&](int end) {
        return (after.red == end && before.red != end) || (after.green == end && before.green != end)
            || (after.blue == end && before.blue != end);
    };
    return reaches(most) ? Rgb{most, 0, 0} : reaches(0) ? Rgb{0, most, 0} : after;
}

// `body(y)` for each of so many rows, on all cores. False when stopped.
template<typename Body>
[[nodiscard]] bool EachRow(int count, const Progress& progress, const Body& body, int atLeastPerBand = 16)
{
    return ParallelRows(
        count, atLeastPerBand,
        [&](int first, int end) {
            for (int y = first; y < end; ++y)
                body(y);
        },
        progress);
}

// One colour of a picture of 24 bits or more.
[[nodiscard]] inline Rgb ColourAt(const CDIB& picture, int x, int storageRow)
{
    const uint8_t* pixel
        = picture.GetBits() + size_t(storageRow) * picture.GetStride() + x * picture.GetBytesPerPixel();
    return picture.GetBitCount() == 64 ? LoadRgb(reinterpret_cast<const uint16_t*>(pixel)) : LoadRgb(pixel);
}

inline void SetColourAt(CDIB& picture, int x, int storageRow, Rgb colour)
{
    uint8_t* pixel = picture.GetBits() + size_t(storageRow) * picture.GetStride() + x * picture.GetBytesPerPixel();
    picture.GetBitCount() == 64 ? StoreRgb(colour, reinterpret_cast<uint16_t*>(pixel)) : StoreRgb(colour, pixel);
}

// Each channel through its own table, which has an entry for every value.
[[nodiscard]] CDIBPtr MapChannels(const CDIB& source, const CFilterParams& params,
    const std::array<std::vector<int>, 3>& tables, bool showClipping = false);

// `entry(value)` for every value of a channel, rounded and kept within them.
template<typename Entry>
[[nodiscard]] std::vector<int> MakeChannelTable(int most, const Entry& entry)
{
    std::vector<int> table(size_t(most) + 1);
    for (int value = 0; value <= most; ++value)
        table[size_t(value)] = Saturate(float(entry(value)), most);
    return table;
}

// For plain functions that use the loops of filters.
struct ProgressOnly : CFilterParamsOf<ProgressOnly> {
    ProgressOnly() = default;
    explicit ProgressOnly(const Progress& progress) { m_progress = progress; }
    [[nodiscard]] FieldList Fields() override { return {}; }
};

} // namespace orv
