#include "Common/PImage/Filters/Tone/CLocalContrastEnhancement.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/ImageHistogram.h"
#include "Common/PImage/Private/FilterTools.h"

#include <mutex>

namespace orv {

namespace {

CDIBPtr Normalized(const CDIBPtr& map)
{
    int low = 255, high = 0;
    for (int y = 0; y < map->GetHeight(); ++y) {
        const auto [least, most] = std::ranges::minmax(std::span(map->GetScanLine(y), size_t(map->GetWidth())));
        low = std::min<int>(low, least);
        high = std::max<int>(high, most);
    }
    return MakeRows(*map, ProgressOnly(), [&](int y, uint8_t* to) {
        std::transform(map->GetScanLine(y), map->GetScanLine(y) + map->GetWidth(), to,
            [=](int level) { return uint8_t(low == high ? 128 : 255 * (level - low) / (high - low)); });
    });
}

// With `byChannel` a colour drowns when its strongest channel does, and each channel burns out by itself.
template<typename Sample>
void CountRow(const CDIB& source, const LocalLevels& maps, int y, bool byChannel, LevelStatistics& counts)
{
    const Sample* pixel = RowOf<Sample>(source, y);
    const uint8_t *dark = maps.black->GetScanLine(y), *bright = maps.white->GetScanLine(y);
    for (int x = 0, step = source.GetChannelCount(); x < source.GetWidth(); ++x, pixel += step) {
        const Rgb colour = EachChannel(step == 1 ? Rgb{*pixel, *pixel, *pixel} : LoadRgb(pixel),
            [](int value) { return value >> 8 * (sizeof(Sample) - 1); });
        const int luma = LumaOf(colour);
        ++counts.luminance[size_t(luma)];
        ++counts.black[dark[x]][size_t(byChannel ? std::max({colour.red, colour.green, colour.blue}) : luma)];
        for (const int value : {colour.red, colour.green, colour.blue})
            ++counts.white[bright[x]][size_t(byChannel ? value : luma)];
    }
}

std::shared_ptr<LevelStatistics> CountLevels(const CDIB& source, const LocalLevels& maps, bool byChannel)
{
    const auto all = std::make_shared<LevelStatistics>();
    std::mutex lock;
    const auto add = [](LevelCounts& sums, const LevelCounts& more) {
        std::ranges::transform(sums, more, sums.begin(), std::plus());
    };
    (void)ParallelRows(source.GetHeight(), 256, [&](int first, int end) {
        const auto own = std::make_unique<LevelStatistics>();
        for (int y = first; y < end; ++y)
            (source.Is16BitPerChannel() ? CountRow<uint16_t> : CountRow<uint8_t>)(source, maps, y, byChannel, *own);
        const std::scoped_lock locked(lock);
        add(all->luminance, own->luminance);
        for (size_t level = 0; level < 256; ++level) {
            add(all->white[level], own->white[level]);
            add(all->black[level], own->black[level]);
        }
    });
    for (LevelCounts& row : all->white)
        for (uint32_t& count : row)
            count = (count + 2) / 3;
    return all;
}

class CToneMapping {
public:
    CToneMapping(const CLCEParams& wanted, int most)
        : m_wanted(wanted)
        , m_most(most)
        , m_share(float(wanted.m_channelScalingPercent) / 100)
    {
        const auto at = [](const std::vector<double>& curve, size_t level) {
            return level < curve.size() && curve[level] > 1 ? float(std::min(curve[level], 1000.0)) : 1;
        };
        for (size_t level = 0; level < 256; ++level) {
            m_gains[level] = at(wanted.m_brighteningCurve, level);
            m_factors[level] = at(wanted.m_darkeningCurve, level);
        }
        const double base = 1 + wanted.m_fillLight * wanted.m_fillLight / 500.0;
        const auto contrast = [](double x, double amount) {
            return x + amount * (0.5 + 0.5 * std::sin(std::numbers::pi * (x - 0.5)) - x);
        };
        m_finish = MakeChannelTable(most, [&](double value) {
            value = base > 1 ? std::floor(most * std::log1p((base - 1) * value / most) / std::log(base) + 1e-6) : value;
            return most * contrast(value / most, wanted.m_contrast * 0.01);
        });
        if (wanted.m_perceptualGain)
            BuildPerceptualGainTable();
        else if (wanted.m_logToneCurve || wanted.m_sineToneCurve)
            m_tone = MakeChannelTable(most, [&](double value) {
                return most
                    * contrast(wanted.m_logToneCurve ? std::log1p(7 * value / most) / std::log(8) : value / most,
                        wanted.m_sineToneCurve ? 0.5 : 0);
            });
    }

    Rgb operator()(Rgb colour, uint8_t dark, uint8_t bright) const
    {
        const auto [red, green, blue]
            = m_perceptual.empty() ? Scaled(colour, dark, bright) : Perceived(colour, dark, bright);
        if (m_wanted.m_warning && std::max({red, green, blue}) >= float(m_most) + 0.5F)
            return {m_most, 0, 0};
        if (m_wanted.m_warning && std::max({red, green, blue}) <= -0.5F)
            return {0, m_most, 0};
        Rgb result{Saturate(red, m_most), Saturate(green, m_most), Saturate(blue, m_most)};
        if (!m_tone.empty())
            result = Mix(result, EachChannel(result, [&](int value) { return m_tone.data()[value]; }),
                std::min(m_gains[bright] - 1, 1.0F));
        return EachChannel(result, [&](int value) { return m_finish.data()[value]; });
    }

private:
    static constexpr int Columns = 257; // one more, to look between

    // The gain works on light as the eye sees it: dark values get more of it than bright ones.
    void BuildPerceptualGainTable()
    {
        std::array<float, Columns> lights{};
        for (size_t i = 0; i < lights.size(); ++i)
            lights[i] = std::expm1(std::log(50.0F) * std::pow(float(i) / 255, 3.0F));
        m_perceptual.reserve(256 * Columns);
        for (const float gain : m_gains)
            for (const float light : lights)
                m_perceptual.push_back(
                    float(m_most) * std::cbrt(std::log1p(light * gain * gain * gain) / std::log(50.0F)));
    }

    [[nodiscard]] std::array<float, 3> Perceived(Rgb colour, uint8_t dark, uint8_t bright) const
    {
        const auto one = [row = m_perceptual.data() + bright * Columns, factor = m_factors[dark], most = float(m_most)](
                             int value) {
            const float* below = row + value / 257;
            const float lifted = most == 255 ? row[value] : below[0] + (below[1] - below[0]) * float(value % 257) / 257;
            return most - (most - lifted) * factor;
        };
        return {one(colour.red), one(colour.green), one(colour.blue)};
    }

    // A share of the change is made channel by channel, the rest by the brightness.
    [[nodiscard]] std::array<float, 3> Scaled(Rgb colour, uint8_t dark, uint8_t bright) const
    {
        const float scale = m_gains[bright] * m_factors[dark], luma = float(LumaOf(colour));
        const float down = (m_factors[dark] - 1) * float(m_most) * (m_wanted.m_darkenFirst ? m_gains[bright] : 1);
        const float kept = luma > 0 ? std::max(1 - down * (1 - m_share) / (scale * luma), 0.0F) : 1;
        const auto one = [&](int value) {
            return (float(value) + (scale - 1) * (float(value) * m_share + luma * (1 - m_share))) * kept
                - down * m_share;
        };
        return {one(colour.red), one(colour.green), one(colour.blue)};
    }

    const CLCEParams& m_wanted;
    int m_most;
    float m_share;
    std::array<float, 256> m_gains{}, m_factors{};
    std::vector<float> m_perceptual;
    std::vector<int> m_tone, m_finish;
};

} // namespace

CLocalContrastEnhancement::CLocalContrastEnhancement()
    : CImageFilter({FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

QSize CLocalContrastEnhancement::GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const
{
    const QRect part = static_cast<const CLCEParams&>(params).m_rect;
    return part.isEmpty() ? source->GetSize() : part.size();
}

void CLocalContrastEnhancement::ReleaseMaps()
{
    m_maps = {};
    m_pMapSource = {};
    m_pStatistics = {};
    m_key.reset();
}

bool CLocalContrastEnhancement::ComputeLocalLevels(
    const CDIBPtr& source, const CLCEParams& wanted, const Progress& progress)
{
    const auto scaled = [&](int radius) { return int(float(radius) * wanted.m_pixelScale); };
    const std::array settings{scaled(wanted.m_radius2), scaled(wanted.m_radius), wanted.m_colorPriority,
        wanted.m_minMaxMethod, int(wanted.m_normalizeMaps)};
    if (source->IsSameSize(m_maps.black) && settings == m_mapSettings && (m_key || source == m_pMapSource))
        return true;
    ReleaseMaps();
    LocalLevels maps = IP_LocalMinMax(
        source, settings[0], settings[1], LocalLevelsMode(settings[2]), LocalLevelsMethod(settings[3]), progress);
    if (maps.black && wanted.m_normalizeMaps)
        maps = {Normalized(maps.black), Normalized(maps.white)};
    if (!maps.black || !maps.white)
        return false;
    m_maps = maps;
    m_mapSettings = settings;
    m_pMapSource = source;
    return true;
}

bool CLocalContrastEnhancement::ProcessImage(
    const CDIBPtr& source, const CLCEParams& params, std::optional<uint64_t> key)
try {
    if (key != m_key)
        ReleaseMaps();
    const auto wanted = Clamped<CLCEParams>(params);
    const CDIBPtr picture = source && !SupportsFormat(source->GetPixelFormat(), params)
        ? ConvertToSupportedFormat(source, params)
        : source;
    if (!picture || !ComputeLocalLevels(picture, wanted, params.ProgressFunction()))
        return false;
    if ((m_key = key))
        m_pMapSource = {};
    if (!m_pStatistics)
        m_pStatistics = CountLevels(*picture, m_maps, wanted.m_colorPriority != 0);
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

std::optional<CLocalContrastEnhancement::MapValues> CLocalContrastEnhancement::GetMapValuesAt(QPoint fromTopLeft) const
{
    if (!m_maps.black || !m_maps.black->GetRect().contains(fromTopLeft))
        return std::nullopt;
    const auto at
        = [&](const CDIBPtr& map) { return map->GetScanLine(map->GetHeight() - 1 - fromTopLeft.y())[fromTopLeft.x()]; };
    return MapValues{at(m_maps.black), at(m_maps.white)};
}

CDIBPtr CLocalContrastEnhancement::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CLCEParams>(params);
    const QRect part = wanted.m_rect.isEmpty() ? source->GetRect() : wanted.m_rect;
    if (!source->GetRect().contains(part) || !ComputeLocalLevels(source, wanted, PartOf(params, 0, 0.9)))
        return {};
    const CToneMapping mapping(wanted, MostOf(*source));
    const int channels = source->GetChannelCount(), firstRow = source->GetHeight() - part.y() - part.height();
    const CDIBPtr result = WithSamples(*source, [&]<typename Sample>(Sample) {
        return MakeRows(*source, part.size(), StepOf<ProgressOnly>(params, 0.9, 1), [&](int y, uint8_t* row) {
            const Sample* from = RowOf<Sample>(*source, firstRow + y) + part.x() * channels;
            const uint8_t *dark = m_maps.black->GetScanLine(firstRow + y),
                          *bright = m_maps.white->GetScanLine(firstRow + y);
            auto* __restrict to = reinterpret_cast<Sample*>(row);
            for (int x = part.left(); x <= part.right(); ++x, from += channels, to += channels) {
                const Rgb colour
                    = mapping(channels == 1 ? Rgb{*from, *from, *from} : LoadRgb(from), dark[x], bright[x]);
                if (channels == 1) // a warning has no colour here: red is white, and green black
                    *to = Sample(colour.red);
                else
                    StoreRgb(colour, to);
                if (channels == 4)
                    to[3] = from[3];
            }
        });
    });
    if (result && m_collectsHistogram)
        m_outputHistogram = ImageHistogram(result).Get(ImageHistogram::Luminance);
    return result;
}

} // namespace orv
