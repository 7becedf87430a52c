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
    CConvolve convolve;
    const CDIBPtr edges
        = Intermediate(source, convolve, WithKernel(StepOf<CConvolveParams>(params, 0, 0.3), wanted.m_filter));
    if (!edges)
        return {};
    std::vector<float> fading(size_t(std::max(int(wanted.m_strength * source->GetDiagonal() * 0.002), 1)));
    for (size_t i = 0; i < fading.size(); ++i)
        fading[i] = 1 / (255 * float(i + 1));
    const QRect inner = source->GetRect().adjusted(1, 1, -1, -1);
    return MapLines(source, wanted.m_angle, PartOf(params, 0.3, 1), [&](PixelLine& line) {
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
            Rgb& pixel = line.to[step];
            pixel = Mix(
                wanted.m_useOriginalBGColor ? pixel : ToRgb(wanted.m_backgroundColor), wind, std::min(*here, 1.0F));
        }
    });
}

} // namespace orv
