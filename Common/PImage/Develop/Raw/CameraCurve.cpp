#include "Common/PImage/Develop/Raw/CameraCurve.h"

#include "Common/PImage/Develop/DevelopProcessing.h"
#include "Common/PImage/Develop/Private/MovePixels.h"

namespace orv {

namespace {

double MedianLuminance(const CDIBPtr& picture)
{
    if (!picture)
        return 0;
    std::vector<double> values;
    for (int y = 0; y < picture->GetHeight(); ++y)
        for (int x = 0; x < picture->GetWidth(); ++x) {
            const ColorQuad pixel = picture->GetPixel(x, y);
            values.push_back(0.2126 * pixel.red + 0.7152 * pixel.green + 0.0722 * pixel.blue);
        }
    const auto middle = values.begin() + std::ssize(values) / 2;
    std::ranges::nth_element(values, middle);
    return *middle;
}

} // namespace

DevelopCurveSet MakeCameraCurves(double gain)
{
    DevelopCurveSet curves;
    CurveNodes& nodes = curves[0].Nodes;
    nodes = {{0, 0}};
    for (const QPointF node : {QPointF(0.1, 0.07), {0.2, 0.19}, {0.4, 0.47}, {0.6, 0.73}, {0.8, 0.89}})
        nodes.emplace_back(node.x() / gain, node.y());

    // Over a long shoulder the spline would swing beyond white. Nodes on a curve that leaves with the slope which the
    // last one has, and levels off, hold it down.
    const QPointF last = nodes.back();
    const double power = 0.62 * gain * (1 - last.x()) / (1 - last.y());
    if (power > 1.5)
        for (const double part : {0.15, 0.3, 0.5, 0.75}) {
            const double rest = 0.85 * std::pow(1 - part, power / 0.85) + 0.15 * (1 - part);
            nodes.emplace_back(std::lerp(last.x(), 1.0, part), 1 - (1 - last.y()) * rest);
        }
    nodes.emplace_back(1, 1);
    return curves;
}

DevelopCurveSet FitCameraCurves(const CDIBPtr& sensor, const RAWRenderSettings& raw, const CDIBPtr& camerasOwn)
{
    if (!sensor || !camerasOwn)
        return MakeCameraCurves();
    constexpr int perUnit = 20, least = 17, most = 50; // gains of 0.85 to 2.5
    const CDIBPtr sample = Reduced(sensor, ReducedSize(sensor->GetSize(), 96));
    sample->AddFlags(DevelopFlagDemosaiced);
    const double wanted = MedianLuminance(camerasOwn);
    const auto excess = [&](int steps) {
        const auto tried = std::make_shared<RAWRenderSettings>(raw);
        tried->cameraCurves = MakeCameraCurves(double(steps) / perUnit);
        return MedianLuminance(ApplyDevelopProcessing(sample, CDevelopParams(), {.raw = tried, .format = FormatBGR24}))
            - wanted;
    };
    int low = least, high = most;
    while (high - low > 1) {
        const int middle = (low + high) / 2;
        (excess(middle) < 0 ? low : high) = middle;
    }
    return MakeCameraCurves(double(-excess(low) <= excess(high) ? low : high) / perUnit);
}

} // namespace orv
