#include "Common/PImage/Filters/Colour/CColorCast.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

// Of red, green and blue.
std::array<double, 3> DivisorsFor(int strength, ColorQuad cast)
{
    const double luma = std::max((306 * cast.red + 601 * cast.green + 117 * cast.blue) >> 10, 1);
    const auto divisor = [&](int value) { return std::max((value / luma - 1) * strength * 0.01 + 1, 1e-6); };
    return {divisor(cast.red), divisor(cast.green), divisor(cast.blue)};
}

} // namespace

ColorQuad ApplyColorCastToPixel(int strength, ColorQuad colour)
{
    const auto [red, green, blue] = DivisorsFor(strength, colour);
    const auto corrected = [](int value, double divisor) { return uint8_t(Saturate(float(value / divisor), 255)); };
    return {corrected(colour.blue, blue), corrected(colour.green, green), corrected(colour.red, red)};
}

CColorCast::CColorCast()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CColorCast::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CColorCastParams>(params);
    const auto [red, green, blue] = DivisorsFor(wanted.m_strength, wanted.m_castColor);
    const auto table
        = [&](double divisor) { return MakeChannelTable(MostOf(*source), [=](int value) { return value / divisor; }); };
    return MapChannels(*source, params, {table(red), table(green), table(blue)});
}

} // namespace orv
