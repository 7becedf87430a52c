#include "Common/PImage/Filters/Artistic/CDauber.h"

#include "Common/PImage/Filters/Artistic/Strokes.h"
#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CDauber::CDauber()
    : CImageFilter({FormatBGR24, FormatRGBA64})
{
}

CDIBPtr CDauber::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CDauberParams>(params);
    const CDIBPtr canvas = wanted.m_useOriginalColor ? CDIBFactory::GetInstance()->Clone(source)
                                                     : FilledLike(source, source->GetSize(), wanted.m_color);
    if (!canvas || source->GetBitCount() < 24)
        return {};
    const double scale = wanted.m_pixelScale;
    const int steps = std::clamp(int((wanted.m_intensity * 0.001 * source->GetDiagonal() / scale + 1) / 2), 2, 100000);
    StrokePattern pattern{
        .chance = (8 * wanted.m_frequency + 1) / 32768.0, .seed = wanted.m_randomSeed, .pixelScale = scale};
    for (int index = 0; index < 30; ++index) { // a blot is a walk by chance
        CDice dice(wanted.m_randomSeed, index + (1 << 24));
        std::vector<QPoint> points;
        for (QPoint at; int(points.size()) < steps;)
            points.push_back((at += QPoint{2 * dice.Throw(2) - 1, 2 * dice.Throw(2) - 1}) * scale);
        pattern.stamps.emplace_back(std::move(points));
    }
    return PaintStrokes(*canvas, *source, pattern, std::identity(), params.ProgressFunction()) ? canvas : CDIBPtr();
}

} // namespace orv
