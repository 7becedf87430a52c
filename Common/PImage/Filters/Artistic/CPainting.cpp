#include "Common/PImage/Filters/Artistic/CPainting.h"

#include "Common/PImage/Blend/BlendImage.h"
#include "Common/PImage/Colour/Hsl.h"
#include "Common/PImage/Filters/Artistic/Strokes.h"
#include "Common/PImage/Filters/Edges/CEmboss.h"
#include "Common/PImage/Filters/FilterPictures.h"
#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Scaling.h"

namespace orv {

using namespace Qt::StringLiterals;

namespace {

// The brush as it is, mirrored, and turned round.
std::vector<CStamp> MakeStamps(int size)
{
    const CDIBPtr picture = Gray8Of(LoadFilterPicture(u"brush.png"_s));
    const CDIBPtr brush = picture
        ? IP_Resample(picture, picture->GetSize().scaled(size, size, Qt::KeepAspectRatio).expandedTo({1, 1}))
        : picture;
    if (!brush)
        return {};
    std::vector<CStamp> stamps;
    for (const QPoint way : {QPoint(1, 1), QPoint(-1, 1), QPoint(-1, -1)}) {
        std::vector<QPoint> points;
        for (int y = 0; y < brush->GetHeight(); ++y)
            for (int x = 0; x < brush->GetWidth(); ++x)
                if (brush->GetScanLine(y)[x] < 200)
                    points.emplace_back((x - brush->GetWidth() / 2) * way.x(), (y - brush->GetHeight() / 2) * way.y());
        stamps.emplace_back(std::move(points));
    }
    return stamps;
}

double StrokeChance(const CPaintingParams& wanted)
{
    const int size = wanted.m_brushSize, density = wanted.m_density;
    const int count = size >= 50 ? density - size / 3 : (density + 6 * (50 - size)) * (density == 100 ? 6 : 1);
    return (std::max(count, 21) + 1) / 32768.0;
}

} // namespace

CPainting::CPainting()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CPainting::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CPaintingParams>(params);
    const double diagonal = WholeDiagonal(*source, wanted.m_referenceSize, wanted);
    const CDIBPtr canvas = wanted.m_useOriginalColor ? Blurred(source, diagonal * 0.05, PartOf(params, 0, 0.3))
                                                     : FilledLike(source, source->GetSize(), wanted.m_color);
    const StrokePattern pattern{MakeStamps(std::max(int(wanted.m_brushSize * diagonal * 0.0008), 2)),
        StrokeChance(wanted), wanted.m_randomSeed, wanted.m_pixelScale, true};
    const auto paint = [&](Rgb mean) {
        Hsl tone = RGBToHSL(mean, 255);
        const float share = std::min(4 * tone.saturation, 1.0F); // greys stay grey
        tone.saturation = std::clamp(tone.saturation + share * float(wanted.m_colorfulness) / 100, 0.0F, 1.0F);
        return HSLToRGB(tone, 255);
    };
    if (!canvas || source->GetBitCount() != 24 || pattern.stamps.empty()
        || !PaintStrokes(*canvas, *source, pattern, paint, PartOf(params, 0.3, 0.8)))
        return {};
    if (wanted.m_paintThickness == 0)
        return canvas;
    auto light = StepOf<CEmbossParams>(params, 0.8, 0.9);
    light.m_weight = wanted.m_paintThickness;
    return BlendImageOnto(canvas, {}, CEmboss().Apply(canvas, light), {},
               {.blendMode = BlendMode::Overlay, .opacity = 50}, PartOf(params, 0.9, 1))
        ? canvas
        : CDIBPtr();
}

} // namespace orv
