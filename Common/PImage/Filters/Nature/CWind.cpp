#include "Common/PImage/Filters/Nature/CWind.h"

#include "Common/PImage/Filters/Edges/CConvolve.h"
#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/AngledLineSet.h"

namespace orv {

CWind::CWind()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CWind::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CWindParams>(params);
    const CDIBPtr ground = Intermediate(source, "ground", {}, [&] { return MakeDrawingGround(source); });
    CConvolve convolve;
    const CDIBPtr edges
        = Intermediate(ground, convolve, WithKernel(StepOf<CConvolveParams>(params, 0, 0.3), wanted.m_filter));
    if (!edges)
        return {};
    std::vector<float> fading(size_t(std::max(int(wanted.m_strength * ground->GetDiagonal() * 0.002), 1)));
    for (size_t i = 0; i < fading.size(); ++i)
        fading[i] = 1 / (255 * float(i + 1));
    const QRect inner = ground->GetRect().adjusted(1, 1, -1, -1);
    const CDIBPtr streaked = MapLines(ground, wanted.m_angle, PartOf(params, 0.3, 0.6), [&](PixelLine& line) {
        CDice dice(std::max(wanted.m_randomSeed, 1), line.index);
        std::vector<float> streaks(line.places.size() + fading.size());
        Rgb wind = ToRgb(wanted.m_color);
        for (int done = 0; done < line.Length(); ++done) { // with the wind
            const auto step = size_t(line.direction < 0 ? done : line.Length() - 1 - done);
            const QPoint at = line.places[step];
            float* here = streaks.data() + done;
            const int edge = MeanOf(ColourAt(*edges, at.x(), at.y()));
            if (edge >= wanted.m_threshold && dice.Throw(100) < wanted.m_chanceOfWind && inner.contains(at)) {
                std::transform(fading.begin(), fading.end(), here, here,
                    [edge](float part, float sum) { return sum + part * float(edge); });
                wind = wanted.m_useOriginalColor ? line.from[step] : wind;
            }
            line.to[step] = {wind, Saturate(*here * 255, 255)};
        }
    });
    return LayOver(
        wanted.m_useOriginalBGColor ? source : FilledLike(source, source->GetSize(), wanted.m_backgroundColor),
        streaked, StepOf<ProgressOnly>(params, 0.6, 1));
}

} // namespace orv
