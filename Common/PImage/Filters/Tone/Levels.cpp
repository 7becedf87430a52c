#include "Common/PImage/Filters/Tone/Levels.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Colour/ApplyCurve.h"
#include "Common/PImage/Private/Saturated.h"

namespace orv {

namespace {

// From and to 0 to 1.
double Tone(double input, const LevelsExposureSettings& settings)
{
    const double fill = settings.m_fill, base = fill > 0 ? 20 * fill * fill + 1 : 0.01;
    const auto filled = [base](double value) { return std::log1p((base - 1) * value) / std::log(base); };
    double value = fill < 0 ? input + (filled(input) - input) * -0.3 * fill : input;
    value = (value * 255 - settings.m_black) / (settings.m_white - settings.m_black);
    if (settings.m_contrast != 0)
        value += ((std::sin((input - 0.5) * std::numbers::pi) + 1) / 2 - value) * settings.m_contrast * 0.02;
    value = std::clamp(value + settings.m_brightness * 0.01, 0.0, 4.0);
    if (settings.m_exposure != 0)
        value = ExposureCurve(value, std::exp2(settings.m_exposure));
    if (settings.m_gamma != 1)
        value = std::pow(value, 1 / settings.m_gamma);
    value = fill > 0 ? filled(value) : value;
    return value > 0 ? value : 0;
}

CDIBPtr InColour(const CDIBPtr& source)
{
    CDIBPtr picture = source;
    return picture->GetBitCount() >= 24 || IP_ConvertToWorkingFormat(picture) ? picture : CDIBPtr();
}

} // namespace

double ExposureCurve(double value, double factor)
{
    const double range = std::log(500.0);
    return std::cbrt(std::log1p(std::expm1(range * value * value * value) * factor * factor * factor) / range);
}

CDIBPtr IP_ApplyLevels(
    const CDIBPtr& source, const LevelsExposureSettings& settings, const Progress& progress, bool showClipping)
{
    if (!source || !(settings.m_black < settings.m_white) || !(settings.m_gamma > 0))
        return {};
    if (source->IsGrayscale())
        return ApplyCurve(
            source, [&](double value) { return Tone(value, settings); }, progress);
    const CDIBPtr picture = InColour(source);
    if (!picture)
        return {};
    const int most = MostOf(*picture);
    const std::vector<int> table
        = MakeChannelTable(most, [&](int value) { return Tone(double(value) / most, settings) * most; });
    const auto saturation = float(1 + settings.m_fill * (settings.m_fill > 0 ? 0.4 : -0.2));
    return MapColours(*picture, ProgressOnly(progress), [=, tone = table.data()](Rgb colour) {
        Rgb result = EachChannel(colour, [=](int value) { return tone[value]; });
        result = saturation == 1 ? result : Saturated(result, saturation, most);
        return showClipping ? MarkClipped(colour, result, most) : result;
    });
}

CDIBPtr IP_ApplyLevelsRGB(const CDIBPtr& source, const RgbLevels& levels, const Progress& progress, bool showClipping)
{
    const auto isSound = [](const ChannelLevels& ends) { return ends.m_black < ends.m_white && ends.m_gamma > 0; };
    const CDIBPtr picture = source && std::ranges::all_of(levels, isSound) ? InColour(source) : CDIBPtr();
    if (!picture)
        return {};
    const int most = MostOf(*picture);
    const auto table = [most](const ChannelLevels& ends) {
        const LevelsExposureSettings settings{
            .m_black = ends.m_black, .m_white = ends.m_white, .m_gamma = ends.m_gamma};
        return MakeChannelTable(most, [&](int value) { return Tone(double(value) / most, settings) * most; });
    };
    const CDIBPtr result = MapChannels(
        *picture, ProgressOnly(progress), {table(levels[0]), table(levels[1]), table(levels[2])}, showClipping);
    return result && source->IsGrayscale() && !showClipping ? IP_ConvertPixelFormat(result, source->GetPixelFormat())
                                                            : result;
}

} // namespace orv
