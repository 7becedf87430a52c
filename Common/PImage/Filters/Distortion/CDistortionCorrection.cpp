#include "Common/PImage/Filters/Distortion/CDistortionCorrection.h"

#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Edges/CEdgeDetect.h"
#include "Common/PImage/Private/FilterRows.h"

#include <cmath>

namespace orv {

namespace {

// Where each pixel of the result comes from. Inside, places are those of the whole picture.
class CLensWay {
public:
    CLensWay(const CDIB& source, const CDistortionCorrectionParams& wanted)
        : m_wanted(wanted)
        , m_width(source.GetWidth())
        , m_whole(wanted.m_usePieceOfSource ? wanted.m_virtualSourceSize : source.GetSize())
        , m_centre(
              m_whole.width() * wanted.m_horizontalCenter * 0.001, m_whole.height() * wanted.m_verticalCenter * 0.001)
        , m_diagonal(std::hypot(m_whole.width(), m_whole.height()))
        , m_bend(DistortionCoefficient(wanted.m_distortionType, wanted.m_strength))
    {
        if (wanted.m_usePieceOfSource)
            m_origin = {wanted.m_sourceRect.left(), m_whole.height() - 1 - wanted.m_sourceRect.bottom()};
        if (wanted.m_pLensModifier && wanted.m_autoLensCorrection) {
            if (source.IsGrayscale() || !wanted.m_autoTCACorrection)
                wanted.m_pLensModifier->SetPerChannel(false);
            if (wanted.m_pLensModifier->Prepare(m_whole))
                m_pLens = wanted.m_pLensModifier.get();
        }
        m_partsColours = !source.IsGrayscale()
            && (wanted.m_redCyan || wanted.m_blueYellow || (m_pLens && m_pLens->IsPerChannel()));
        if (m_bend != 0 && wanted.m_distortionType != DistortionType::Fisheye)
            for (int i = 0, steps = std::max(1, 10 * int(m_diagonal)); i <= steps; ++i)
                m_factors.push_back(i == 0 ? 1 : float(SolveDistortionRadius(m_bend, double(i) / steps) * steps / i));
    }

    [[nodiscard]] bool PartsColours() const { return m_partsColours; }

    [[nodiscard]] std::vector<ChannelPlaces> MapRow(int y) const
    {
        std::vector<ChannelPlaces> places(static_cast<size_t>(m_width));
        if (m_pLens)
            m_pLens->MapPixels(m_origin + QPoint(0, y), places);
        for (int x = 0; x < m_width; ++x) {
            auto& [red, green, blue] = places[size_t(x)];
            if (!m_pLens)
                red = green = blue = m_origin + QPoint(x, y);
            if (m_partsColours) {
                red = Bent(red, 1 - m_wanted.m_redCyan * 0.00008);
                blue = Bent(blue, 1 + m_wanted.m_blueYellow * 0.00008);
            }
            green = Bent(green, 1);
            if (m_wanted.m_distortionType == DistortionType::Fisheye)
                red = blue = green;
        }
        return places;
    }

private:
    [[nodiscard]] QPointF Bent(QPointF place, double stretch) const
    {
        const double scale = 100.0 / m_wanted.m_scale;
        QPointF away = (place - m_centre) * (scale * stretch);
        if (m_wanted.m_distortionType == DistortionType::Fisheye)
            away = FisheyeSource(away * scale, m_bend, m_whole.width());
        else if (!m_factors.empty())
            away *= m_factors[size_t(std::fmin(LengthOf(away) / m_diagonal, 1) * double(m_factors.size() - 1))];
        return away + m_centre - m_origin;
    }

    const CDistortionCorrectionParams& m_wanted;
    int m_width;
    QSize m_whole;
    QPoint m_origin; // of the source
    QPointF m_centre;
    double m_diagonal, m_bend;
    const CLensFunModWrapper* m_pLens = nullptr;
    bool m_partsColours = false;
    std::vector<float> m_factors; // by distance from the centre, up to the diagonal
};

// The edges of a picture, blurred, as 8-bit grey whatever the picture is.
class CEdgeMap : public CImageFilter {
public:
    CEdgeMap()
        : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
    {
    }
    [[nodiscard]] int GetNameID() const override { return CEdgeDetect().GetNameID(); }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& blur) override
    {
        CEdgeDetectParams narrow;
        narrow.m_spacing = 1;
        const CDIBPtr edges = CEdgeDetect().Apply(IP_ConvertPixelFormat(source, FormatBGR24), narrow);
        return CGaussianBlur().Apply(IP_ConvertPixelFormat(edges, FormatGray8), blur);
    }
};

float DefringeRadius(const CDistortionCorrectionParams& wanted)
{
    return std::max(float(wanted.m_defringeRadius) * wanted.m_pixelScale + 0.5F, 1.0F);
}

// Pales a pixel the more the nearer it is to an edge, and its hue to that of the fringes.
template<typename Sample>
void Defringe(Sample* pixel, int edge, const CDistortionCorrectionParams& wanted)
{
    constexpr int most = Sample(~0);
    const auto multiplier = [&](size_t i) { return i < wanted.m_wbMultipliers.size() ? wanted.m_wbMultipliers[i] : 0; };
    const double ofRed = multiplier(0), ofGreen = multiplier(1), ofBlue = multiplier(2);
    const bool isBalanced = most > 255 && wanted.m_applyWBForDefringing && ofRed > 0 && ofGreen > 0 && ofBlue > 0;
    const Rgb taken = LoadRgb(pixel);
    const auto limited = [](double value) { return int(std::clamp(value, 0.0, double(most))); };
    const Rgb seen = isBalanced
        ? Rgb{limited(taken.red * ofRed), limited(taken.green * ofGreen), limited(taken.blue * ofBlue)}
        : taken;

    Hsl tone = RGBToHSL(seen, most);
    const float off = std::ceil(std::abs(tone.hue - (0.8F + float(wanted.m_defringeColor - 50) * 0.005F)) * 128);
    const float weight = std::exp(-off * off / 128);
    if (weight <= 0.1F)
        return;
    const float amount = float(wanted.m_defringeStrength) * 0.1F * ((DefringeRadius(wanted) - 1) * 0.1F + 1);
    const float gain = wanted.m_applyWBForDefringing ? 16 : 2;
    tone.saturation *= std::max(1 - gain * float(edge) * weight * amount / 256, 0.0F);
    Rgb paled = HSLToRGB(tone, most);
    if (isBalanced) { // back to the sensor's values, with the green that it had
        const double keepGreen = double(seen.green) / std::max(paled.green, 1);
        paled = {limited(paled.red / ofRed * keepGreen), taken.green, limited(paled.blue / ofBlue * keepGreen)};
    }
    StoreRgb(paled, pixel);
}

} // namespace

CDistortionCorrection::CDistortionCorrection()
    : CImageFilter({FormatGray8, FormatBGR24, FormatBGRA32, FormatRGBA64}, AlphaMode::Filter)
{
    EnableCaching(true); // the edges of a picture stay while its other settings are tried
}

CDIBPtr CDistortionCorrection::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CDistortionCorrectionParams&>(params);
    if (!wanted.m_strength && wanted.m_scale == 100 && !wanted.m_autoLensCorrection && !wanted.m_redCyan
        && !wanted.m_blueYellow && !wanted.m_defringeStrength)
        return CDIBFactory::GetInstance()->Clone(source);
    if (wanted.m_scale <= 0 || !CSampler::Takes(*source))
        return {};

    CDIBPtr edges;
    if (wanted.m_defringeStrength > 0 && !source->IsGrayscale()) {
        CEdgeMap edgeMap;
        auto blur = StepOf<CGaussianBlurParams>(params);
        blur.m_radius = DefringeRadius(wanted);
        edges = Intermediate(source, edgeMap, blur);
        if (edges.IsEmpty())
            return {};
    }

    const CLensWay way(*source, wanted);
    const CSampler sampler(*source,
        {wanted.m_quality, wanted.m_color, wanted.m_useOriginalColor, wanted.m_useTransparentBg,
            wanted.m_antialiasBorder});
    return MakeRows(*source, params, [&](int y, uint8_t* to) {
        const std::vector<ChannelPlaces> places = way.MapRow(y);
        for (int x = 0; x < source->GetWidth(); ++x, to += source->GetBytesPerPixel()) {
            const ChannelPlaces& from = places[size_t(x)];
            const QPointF at(x, y);
            const bool isInside
                = way.PartsColours() ? sampler.Sample(from, at, to) : sampler.Sample(from.green, at, to);
            if (!isInside || edges.IsEmpty())
                continue;
            const QPoint near = sampler.NearestPixel(from.green, at);
            if (const int edge = edges->GetScanLine(near.y())[near.x()])
                WithSamples(
                    *source, [&]<typename Sample>(Sample) { Defringe(reinterpret_cast<Sample*>(to), edge, wanted); });
        }
    });
}

} // namespace orv
