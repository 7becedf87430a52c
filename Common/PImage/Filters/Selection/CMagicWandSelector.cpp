#include "Common/PImage/Filters/Selection/CMagicWandSelector.h"

#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Filters/Tone/CurveTables.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

class CLikeness {
public:
    CLikeness(const CMagicWandSelectorParams& wanted, bool hasAlpha)
        : m_tolerance(wanted.m_tolerance)
        , m_mode(m_tolerance == 255 ? WandMode::Luminance : wanted.m_compareMode)
        , m_hasAlpha(hasAlpha)
        , m_isSeedClear(wanted.m_seedColor.reserved == 0)
        , m_seed(ToRgb(wanted.m_seedColor))
        , m_tone(RGBToHSL(m_seed, 255))
    {
        // Near black and white a hue says little.
        const auto weight = [plateau = BuildPlateauCurveTable()](float value) {
            return std::min(float(60 - std::min(plateau[size_t(value * 255)], 50)) * 0.02F, 1.0F);
        };
        m_lightnessWeight = weight(m_tone.lightness);
        m_saturationWeight = weight(m_tone.saturation);
    }

    [[nodiscard]] bool IsAlike(const uint8_t* pixel) const
    {
        if (m_tolerance == 255 || IsClear(pixel))
            return m_tolerance == 255 || (m_isSeedClear && pixel[3] == 0);
        const Rgb colour = LoadRgb(pixel);
        if (colour == m_seed) // whatever the tolerance, and for a grey in the mode of hues
            return true;
        const auto tolerance = float(m_tolerance);
        switch (m_mode) {
        case WandMode::Luminance:
            return LumaApart(colour) < tolerance;
        case WandMode::Rgb:
            return std::ranges::max(ChannelsApart(colour)) <= m_tolerance;
        case WandMode::Hue:
            return HuesApart(RGBToHSL(colour, 255)).value_or(1) < tolerance * 0.002F;
        default:
            return TonesApart(RGBToHSL(colour, 255)) < tolerance / 255;
        }
    }

    [[nodiscard]] uint8_t HowAlike(const uint8_t* pixel) const
    {
        if (IsClear(pixel))
            return m_isSeedClear && pixel[3] == 0 ? 255 : 0;
        const Rgb colour = LoadRgb(pixel);
        const Hsl tone = RGBToHSL(colour, 255);
        const auto [red, green, blue] = ChannelsApart(colour);
        const float apart = m_mode == WandMode::Hue ? HuesApart(tone).value_or(9)
            : m_mode == WandMode::Luminance         ? LumaApart(colour) / 255
            : m_mode == WandMode::Rgb
            ? float((red + green + blue) / 3) / 255
            : TonesApart(tone) + m_saturationWeight * std::abs(tone.saturation - m_tone.saturation);
        const float sigma = float(m_tolerance) * 0.00095F + 0.005F;
        return uint8_t(255 * std::exp(-apart * apart / (2 * sigma * sigma)));
    }

private:
    [[nodiscard]] bool IsClear(const uint8_t* pixel) const { return m_hasAlpha && (m_isSeedClear || pixel[3] == 0); }

    [[nodiscard]] float LumaApart(Rgb colour) const
    {
        return std::abs(0.3F * float(colour.red - m_seed.red) + 0.59F * float(colour.green - m_seed.green)
            + 0.11F * float(colour.blue - m_seed.blue));
    }

    [[nodiscard]] std::array<int, 3> ChannelsApart(Rgb colour) const
    {
        return {std::abs(colour.red - m_seed.red), std::abs(colour.green - m_seed.green),
            std::abs(colour.blue - m_seed.blue)};
    }

    [[nodiscard]] std::optional<float> HuesApart(Hsl tone) const
    {
        if (tone.hue == Hsl::NoHue || m_tone.hue == Hsl::NoHue)
            return tone.hue == m_tone.hue ? std::optional(0.0F) : std::nullopt;
        return 0.5F - std::abs(std::abs(tone.hue - m_tone.hue) - 0.5F);
    }

    [[nodiscard]] float TonesApart(Hsl tone) const
    {
        const float share = tone.hue == Hsl::NoHue ? 1 : m_lightnessWeight;
        return (1 - share) * HuesApart(tone).value_or(tone.saturation / 2)
            + share * std::abs(tone.lightness - m_tone.lightness);
    }

    int m_tolerance;
    WandMode m_mode;
    bool m_hasAlpha, m_isSeedClear;
    Rgb m_seed;
    Hsl m_tone;
    float m_lightnessWeight, m_saturationWeight;
};

constexpr uint8_t Alike = 1, Selected = 255;

// Selects what is alike and joined to the seed, run by run.
void Flood(CDIB& mask, QPoint seed)
{
    for (std::vector<QPoint> open{seed}; !open.empty();) {
        const QPoint at = open.back();
        open.pop_back();
        uint8_t* row = mask.GetScanLine(at.y());
        if (row[at.x()] != Alike)
            continue;
        int first = at.x(), end = at.x();
        while (first > 0 && row[first - 1] == Alike)
            --first;
        while (end < mask.GetWidth() && row[end] == Alike)
            ++end;
        std::fill(row + first, row + end, Selected);
        for (const int y : {at.y() - 1, at.y() + 1})
            if (const uint8_t* next = mask.GetScanLine(y))
                for (int x = first; x < end; ++x)
                    if (next[x] == Alike && (x == first || next[x - 1] != Alike))
                        open.emplace_back(x, y);
    }
}

} // namespace

CMagicWandSelector::CMagicWandSelector()
    : CImageFilter({FormatBGR24, FormatBGRA32}, AlphaMode::None)
{
}

CDIBPtr CMagicWandSelector::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CMagicWandSelectorParams>(params);
    const QPoint seed(wanted.m_seedX, source->GetHeight() - 1 - wanted.m_seedY);
    const int step = source->GetBytesPerPixel(), width = source->GetWidth();
    const CDIBPtr mask = NewGray(source->GetSize());
    if (!mask || (step != 3 && step != 4) || (wanted.m_contiguous && !source->GetRect().contains(seed)))
        return {};
    const CLikeness likeness(wanted, step == 4);
    const bool isSoft = wanted.m_soft && !wanted.m_contiguous;
    const auto compare = [&, mark = wanted.m_contiguous ? Alike : Selected](int y) {
        const uint8_t* pixel = source->GetScanLine(y);
        uint8_t* to = mask->GetScanLine(y);
        for (int x = 0; x < width; ++x, pixel += step)
            to[x] = isSoft ? likeness.HowAlike(pixel) : likeness.IsAlike(pixel) ? mark : 0;
    };
    if (!EachRow(source->GetHeight(), params.ProgressFunction(), compare))
        return {};
    if (wanted.m_contiguous) {
        Flood(*mask, seed);
        ForEachRow(
            *mask, [&](int y) { std::replace(mask->GetScanLine(y), mask->GetScanLine(y) + width, Alike, uint8_t(0)); });
    }
    return mask;
}

} // namespace orv
