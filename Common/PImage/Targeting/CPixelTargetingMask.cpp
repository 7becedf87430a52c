#include "Common/PImage/Targeting/CPixelTargetingMask.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Colour/CAdvancedColorProcessor.h"
#include "Common/PImage/Colour/CCurveTable.h"
#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Curves.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Edges/CSobel.h"
#include "Common/PImage/Private/SampleRows.h"
#include "Common/Utils/CurveSpline.h"

namespace orv {

namespace {

std::array<uint8_t, 256> BuildToneWeightTable(const std::array<int, 5>& levels)
{
    std::vector<QPointF> points;
    for (const int level : levels)
        points.emplace_back(64.0 * double(points.size()), level + 1);
    const CurveSpline curve(points);
    std::array<uint8_t, 256> table;
    for (size_t i = 0; i < table.size(); ++i)
        table[i] = uint8_t(std::clamp(curve.Evaluate(double(i)) + 0.5, 0.0, 255.0));
    return table;
}

// The weight that a pixel gets for its colour.
class CColourWeight {
public:
    CColourWeight(const PixelTargetingMaskParams& params, bool selectAllHues)
        : m_skin(params.Skin)
        , m_byHue(params.LimitsColors() || params.Skin != 0)
    {
        std::array<float, 8> levels;
        std::ranges::transform(
            params.Colors, levels.begin(), [&](int level) { return selectAllHues ? 1 : float(level) / 255; });
        m_hues = BuildHueWeightTable(levels);
        m_skinWeights.Compute({50, 50, std::abs(m_skin), std::abs(m_skin)});
        if (!m_byHue && params.UseColorWheel) {
            CAdvancedColorProcessorParams wheel;
            wheel.Selections = params.ColorWheels;
            wheel.MembershipPreview = true;
            m_wheel.emplace(wheel);
        }
    }

    [[nodiscard]] int operator()(Rgb colour, int most) const
    {
        if (m_wheel) {
            const float unit = 1 / float(most);
            return int(
                m_wheel->ApplyPixel({float(colour.red) * unit, float(colour.green) * unit, float(colour.blue) * unit})
                        .green
                    * 255
                + 0.5F);
        }
        if (!m_byHue)
            return 255;
        // The darker, lighter or greyer a pixel is, the less its hue means.
        static const CCurveTable s_meaning(
            [](double part) { return std::max(1 - 0.2 * std::pow(4.8, 1.04 - 2.6 * part), 0.0); });
        const Hsl tone = RGBToHSL(colour, most);
        const auto step = size_t(std::max(tone.hue, 0.0F) * 255 + 0.5F);
        float weight = std::min(m_hues[step] * 256, 255.0F) * s_meaning(std::min(tone.lightness, 1 - tone.lightness));
        if (tone.saturation < 0.5F)
            weight *= s_meaning(tone.saturation);
        const float notSkin = m_skinWeights.ForWeakening()[step];
        return int(weight * (m_skin < 0 ? 1 + notSkin * float(m_skin) / 256 : notSkin) + 0.5F);
    }

private:
    int m_skin;
    bool m_byHue;
    HueTable m_hues;
    CVibranceHueWeights m_skinWeights;
    std::optional<CAdvancedColorProcessor> m_wheel;
};

// `change` takes the mask's value, the place, the colour, its luma of 8 bits, alpha, and the value of a full channel.
template<typename Change>
bool ChangeMask(const CDIB& source, CDIB& mask, const Progress& progress, const Change& change)
{
    const int channels = source.GetChannelCount();
    const auto rows = [&]<typename Sample>(Sample, int first, int end) {
        constexpr int most = Sample(~0);
        for (int y = first; y < end; ++y) {
            const Sample* pixel = RowOf<Sample>(source, y);
            uint8_t* values = mask.GetScanLine(y);
            for (int x = 0; x < source.GetWidth(); ++x, pixel += channels) {
                const Rgb colour = LoadRgb(pixel);
                const auto luma = size_t(
                    (30 * colour.red + 59 * colour.green + 11 * colour.blue) / 100 >> (sizeof(Sample) - 1) * 8);
                values[x]
                    = uint8_t(change(values[x], QPoint(x, y), colour, luma, channels == 4 ? pixel[3] : most, most));
            }
        }
    };
    return ParallelRows(
        source.GetHeight(), 16,
        [&](int first, int end) { WithSamples(source, [&](auto sample) { rows(sample, first, end); }); }, progress);
}

CDIBPtr Blurred(const CDIBPtr& grey, float radius)
{
    CGaussianBlurParams blur;
    blur.m_radius = radius;
    return grey ? CGaussianBlur().Apply(grey, blur) : CDIBPtr();
}

} // namespace

void BuildToneRangeTables(LumaRange& range)
{
    // Along edges the mask may take in tones that lie beyond the range, the more the more sensitive it is.
    const int more = range.LumaSensitivity;
    range.BrightnessLUT = IP_MakeTrapezoidTable(range.Luma0, range.Luma1, range.Luma2, range.Luma3);
    range.BrightnessSensitivityLUT
        = IP_MakeTrapezoidTable(range.Luma0 - more, range.Luma1 - more, range.Luma2 + more, range.Luma3 + more);
    if (range.Invert)
        for (auto* table : {&range.BrightnessLUT, &range.BrightnessSensitivityLUT})
            std::ranges::transform(*table, table->begin(), std::bit_not());
}

CDIBPtr ComputePixelTargetingEdges(const CDIBPtr& source)
{
    CSobelParams narrow;
    narrow.m_spacing = 1;
    const CDIBPtr edges = CSobel().Apply(source, narrow);
    return edges ? Blurred(IP_ConvertPixelFormat(edges, FormatGray8), 2) : CDIBPtr();
}

CPixelTargetingMask::CPixelTargetingMask(PixelTargetingMaskParams params)
    : m_params(std::move(params))
{
}

void CPixelTargetingMask::SetParams(const PixelTargetingMaskParams& params, bool selectAllHues)
{
    const std::scoped_lock lock(m_lock);
    m_params = params;
    m_selectAllHues = selectAllHues;
}

PixelTargetingMaskParams CPixelTargetingMask::GetParams() const
{
    const std::scoped_lock lock(m_lock);
    return m_params;
}

CDIBPtr CPixelTargetingMask::Compute(
    const CDIBPtr& source, Feathering feathering, CDIBPtr edges, const Progress& progress) const
{
    const auto [params, selectAllHues] = [this] {
        const std::scoped_lock lock(m_lock);
        return std::pair(m_params, m_selectAllHues);
    }();
    const CDIBPtr mask
        = source ? CDIBFactory::GetInstance()->GetGrayDIB(source->GetWidth(), source->GetHeight()) : CDIBPtr();
    if (!mask || !IP_Fill(mask, {255, 255, 255}) || !params.IsActive())
        return mask;
    CDIBPtr colours = source;
    if (source->GetBitCount() < 24 && !IP_ConvertToWorkingFormat(colours))
        return {};

    const CColourWeight byColour(params, selectAllHues);
    const std::array<uint8_t, 256> byLuma
        = params.UseLumaRange ? params.BrightnessLUT : BuildToneWeightTable(params.Tones);
    if (!ChangeMask(*colours, *mask, progress, [&](int, QPoint, Rgb colour, size_t luma, int alpha, int most) {
            return std::clamp<int>(byColour(colour, most), 0, byLuma[luma]) * alpha / most;
        }))
        return {};
    if (feathering == Feathering::Off || params.LimitsTones() || !params.UseLumaRange || params.LumaSensitivity <= 0)
        return mask;

    const CDIBPtr soft = Blurred(mask, float(params.LumaRadius));
    if (!edges || !edges->IsSameSize(source) || edges->GetBitCount() != 8)
        edges = ComputePixelTargetingEdges(colours);
    const auto feather = [&](int value, QPoint at, Rgb, size_t luma, int, int) {
        const int around = soft->GetScanLine(at.y())[at.x()];
        if (around == 0 || around == 255)
            return value;
        const float own = float(value) / 255;
        const float reach
            = std::min((float(edges->GetScanLine(at.y())[at.x()]) * 2 * (1 - own) + float(around)) / 255, 1.0F);
        return int(std::lerp(float(value), float(params.BrightnessSensitivityLUT[luma]), reach) * reach * (1 - own)
            + float(value) * own);
    };
    return soft && edges && ChangeMask(*colours, *mask, progress, feather) ? mask : CDIBPtr();
}

} // namespace orv
