#include "Common/PImage/Filters/Nature/CRain.h"

#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Scaling.h"

namespace orv {

namespace {

// Brightest in its middle, and shared between the two pixels that it passes.
void DrawStreak(CDIB& streaks, QPointF start, QPointF way)
{
    const bool isSteep = std::abs(way.y()) > std::abs(way.x());
    const int steps = int(std::max(std::abs(way.x()), std::abs(way.y())));
    const auto light = [&](QPoint at, double value) {
        if (streaks.GetRect().contains(at)) {
            uint8_t& pixel = streaks.GetScanLine(at.y())[at.x()];
            pixel = std::max(pixel, uint8_t(value));
        }
    };
    for (int step = 1; step < steps; ++step) {
        const double done = double(step) / steps, value = 255 * (1 - std::abs(2 * done - 1));
        const QPointF at = start + way * done;
        const QPoint pixel(int(std::floor(at.x())), int(std::floor(at.y())));
        const double beyond = isSteep ? at.x() - pixel.x() : at.y() - pixel.y();
        light(pixel, value * (1 - beyond));
        light(pixel + QPoint(isSteep, !isSteep), value * beyond);
    }
}

} // namespace

CRain::CRain()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CRain::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CRainParams>(params);
    const CDIBPtr streaks = FilledGray((source->GetSize() / LineWidth(*source)).expandedTo({1, 1}), 0);
    const double radius = double(wanted.m_backgroundBlur) * wanted.m_pixelScale;
    const CDIBPtr background = radius == 0
        ? source
        : Intermediate(source, "soft", {radius}, [&] { return Blurred(source, radius, PartOf(params, 0, 0.5)); });
    if (!streaks || !background)
        return {};
    const double length = std::max(wanted.m_strength * 0.0003 * streaks->GetDiagonal(), 1.0),
                 spread = wanted.m_strengthVariance * 0.01;
    const Progress progress = PartOf(params, 0.5, 0.6);
    CDice dice(1);
    for (int i = 0; i < wanted.m_amount * 10; ++i) {
        const QPointF start{
            dice.Between(-length, streaks->GetWidth() + length), dice.Between(-length, streaks->GetHeight() + length)};
        const double own = length * dice.Between(1 - spread, 1 + spread),
                     angle = (wanted.m_angle + dice.Between(-wanted.m_angleVariance, wanted.m_angleVariance)) * Degree;
        DrawStreak(*streaks, start, QPointF(std::cos(angle), std::sin(angle)) * own);
        if (progress && i % 256 == 0 && !progress(i, wanted.m_amount * 10))
            return {};
    }
    const CDIBPtr rain
        = IP_Resize(streaks, source->GetSize(), ResizeKind::Filtered, PartOf(params, 0.6, 0.8), IPR_TRIANGLE);
    if (!rain)
        return {};
    return MapPixels(*background, StepOf<ProgressOnly>(params, 0.8, 1), [&](int y) {
        return [drop = ToRgb(wanted.m_color, MostOf(*source)), opacity = float(wanted.m_opacity) / 65025,
                   values = rain->GetScanLine(y)](
                   int x, Rgb colour) { return Mix(colour, drop, float(values[x]) * opacity); };
    });
}

} // namespace orv
