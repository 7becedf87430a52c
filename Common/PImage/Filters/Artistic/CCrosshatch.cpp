#include "Common/PImage/Filters/Artistic/CCrosshatch.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

// How much ink lies at a place: the darker the tone, the more layers of strokes, and the broader they are.
float InkAt(double x, double y, float darkness)
{
    float ink = 0;
    for (int layer = 0; layer < 4; ++layer) {
        const float breadth = std::min((darkness - 0.12F - 0.2F * float(layer)) * 1.2F, 0.5F);
        if (breadth <= 0)
            break;
        const double along = layer % 2 ? x + y : x - y, across = layer % 2 ? x - y : x + y,
                     line = across + layer / 2 * 0.5 + 0.12 * std::sin(along * 0.4); // a hand isn't quite steady
        const auto away = float(std::abs(line - std::floor(line) - 0.5));
        ink = std::max(ink, std::clamp((breadth / 2 - away) * 6 + 0.5F, 0.0F, 1.0F));
    }
    return ink;
}

} // namespace

CCrosshatch::CCrosshatch()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CCrosshatch::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const double spacing = std::max(source->GetDiagonal() / 220, 5.0); // of the strokes
    const CDIBPtr tones = Intermediate(
        source, "tones", {}, [&] { return Blurred(Gray8Of(source), spacing / 4, PartOf(params, 0, 0.5)); });
    if (!tones)
        return {};
    return MapPixels(*source, StepOf<ProgressOnly>(params, 0.5, 1), [&](int y) {
        return [=, row = tones->GetScanLine(y)](int x, Rgb colour) {
            const Rgb pen = EachChannel(colour, [](int value) { return value / 2; });
            return Mix({255, 255, 255}, pen, InkAt((x + 0.5) / spacing, (y + 0.5) / spacing, 1 - float(row[x]) / 255));
        };
    });
}

} // namespace orv
