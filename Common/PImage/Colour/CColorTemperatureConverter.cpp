#include "Common/PImage/Colour/CColorTemperatureConverter.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace orv {

namespace {

using Triple = CColorTemperatureConverter::Triple;

// The CIE 1931 observer of 2 degrees, from 380 to 780 nm in steps of 5.
// clang-format off
constexpr Triple ColourMatching[81] = {
    {.0014, .0000, .0065},  {.0022, .0001, .0105},  {.0042, .0001, .0201},  {.0076, .0002, .0362},
    {.0143, .0004, .0679},  {.0232, .0006, .1102},  {.0435, .0012, .2074},  {.0776, .0022, .3713},
    {.1344, .0040, .6456},  {.2148, .0073, 1.0391}, {.2839, .0116, 1.3856}, {.3285, .0168, 1.6230},
    {.3483, .0230, 1.7471}, {.3481, .0298, 1.7826}, {.3362, .0380, 1.7721}, {.3187, .0480, 1.7441},
    {.2908, .0600, 1.6692}, {.2511, .0739, 1.5281}, {.1954, .0910, 1.2876}, {.1421, .1126, 1.0419},
    {.0956, .1390, .8130},  {.0580, .1693, .6162},  {.0320, .2080, .4652},  {.0147, .2586, .3533},
    {.0049, .3230, .2720},  {.0024, .4073, .2123},  {.0093, .5030, .1582},  {.0291, .6082, .1117},
    {.0633, .7100, .0782},  {.1096, .7932, .0573},  {.1655, .8620, .0422},  {.2257, .9149, .0298},
    {.2904, .9540, .0203},  {.3597, .9803, .0134},  {.4334, .9950, .0087},  {.5121, 1.0000, .0057},
    {.5945, .9950, .0039},  {.6784, .9786, .0027},  {.7621, .9520, .0021},  {.8425, .9154, .0018},
    {.9163, .8700, .0017},  {.9786, .8163, .0014},  {1.0263, .7570, .0011}, {1.0567, .6949, .0010},
    {1.0622, .6310, .0008}, {1.0456, .5668, .0006}, {1.0026, .5030, .0003}, {.9384, .4412, .0002},
    {.8544, .3810, .0002},  {.7514, .3210, .0001},  {.6424, .2650, 0},      {.5419, .2170, 0},
    {.4479, .1750, 0},      {.3608, .1382, 0},      {.2835, .1070, 0},      {.2187, .0816, 0},
    {.1649, .0610, 0},      {.1212, .0446, 0},      {.0874, .0320, 0},      {.0636, .0232, 0},
    {.0468, .0170, 0},      {.0329, .0119, 0},      {.0227, .0082, 0},      {.0158, .0057, 0},
    {.0114, .0041, 0},      {.0081, .0029, 0},      {.0058, .0021, 0},      {.0041, .0015, 0},
    {.0029, .0010, 0},      {.0020, .0007, 0},      {.0014, .0005, 0},      {.0010, .0004, 0},
    {.0007, .0002, 0},      {.0005, .0002, 0},      {.0003, .0001, 0},      {.0002, .0001, 0},
    {.0002, .0001, 0},      {.0001, 0, 0},          {.0001, 0, 0},          {.0001, 0, 0},
    {0, 0, 0}};
// clang-format on

double Dot(const Triple& a, const Triple& b)
{
    return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}

Triple Cross(const Triple& a, const Triple& b)
{
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

std::array<float, 3> RelativeToLuminance(Rgb colour)
{
    const auto luminance = float(std::max((306 * colour.red + 601 * colour.green + 117 * colour.blue) >> 10, 1));
    return {float(colour.red) / luminance, float(colour.green) / luminance, float(colour.blue) / luminance};
}

// Fine where the lights of every day are, coarse where the colour hardly changes any more.
int StepFrom(int kelvin, int stepSoFar)
{
    constexpr std::pair<int, int> steps[] = {{12000, 500}, {21000, 1000}, {30000, 2000}, {40000, 5000}};
    for (const auto& [from, step] : steps)
        if (kelvin == from)
            return step;
    return kelvin >= 2500 && kelvin < 7800 ? 10 : stepSoFar;
}

} // namespace

void CColorTemperatureConverter::SetColorSystem(System system, WhitePoint white, Transfer transfer)
{
    constexpr Chromaticity whites[] = {{0.348, 0.3516}, {0.3101, 0.3162}, {0.3457, 0.3585}, {0.312713, 0.329016},
        {0.33333333, 0.33333333}, {0.4476, 0.4074}, {0.3324, 0.3474}};
    struct Definition {
        std::array<Chromaticity, 3> primaries;
        WhitePoint white;
        Transfer transfer = Transfer::Rec709;
    };
    constexpr Definition systems[] = {
        {{{{0.67, 0.33}, {0.21, 0.71}, {0.14, 0.08}}}, WhitePoint::C},
        {{{{0.64, 0.33}, {0.29, 0.6}, {0.15, 0.06}}}, WhitePoint::D65},
        {{{{0.63, 0.34}, {0.31, 0.595}, {0.155, 0.07}}}, WhitePoint::D65},
        {{{{0.67, 0.33}, {0.21, 0.71}, {0.15, 0.06}}}, WhitePoint::D65},
        {{{{0.7355, 0.2645}, {0.2658, 0.7243}, {0.1669, 0.0085}}}, WhitePoint::E},
        {{{{0.64, 0.33}, {0.3, 0.6}, {0.15, 0.06}}}, WhitePoint::D65, Transfer::Srgb},
        {{{{0.64, 0.33}, {0.21, 0.71}, {0.15, 0.06}}}, WhitePoint::D65},
        {{{{0.735, 0.265}, {0.274, 0.717}, {0.167, 0.009}}}, WhitePoint::E},
        {{{{0.7347, 0.2653}, {0.1152, 0.8264}, {0.1566, 0.0177}}}, WhitePoint::D50},
    };
    const Definition& chosen = systems[size_t(system)];
    m_primaries = chosen.primaries;
    m_white = whites[size_t(white == WhitePoint::OfSystem ? chosen.white : white)];
    m_transfer = transfer == Transfer::OfSystem ? chosen.transfer : transfer;
}

void CColorTemperatureConverter::SetRanges(Light lowest, Light highest)
{
    m_lowest = lowest;
    m_highest = highest;
}

Triple CColorTemperatureConverter::TemperatureToChromaticity(double kelvin)
{
    Triple sums{};
    double metres = 380e-9;
    for (const Triple& matching : ColourMatching) {
        const double exitance
            = 3.74183e-16 / (std::pow(metres, 5) * std::expm1(0.014388 / (metres * kelvin))); // Planck
        for (size_t i = 0; i < 3; ++i)
            sums[i] += exitance * matching[i];
        metres += 5e-9;
    }
    const double total = sums[0] + sums[1] + sums[2];
    return {sums[0] / total, sums[1] / total, sums[2] / total};
}

Triple CColorTemperatureConverter::ChromaticityToRGB(const Triple& xyz) const
{
    const auto whole = [](Chromaticity c) { return Triple{c.x, c.y, 1 - c.x - c.y}; };
    Triple rgb{};
    for (size_t i = 0; i < 3; ++i) {
        const Triple row = Cross(whole(m_primaries[(i + 1) % 3]), whole(m_primaries[(i + 2) % 3]));
        rgb[i] = Dot(row, xyz) / Dot(row, whole(m_white)) * m_white.y;
    }
    return rgb;
}

double CColorTemperatureConverter::ApplyTransfer(double light) const
{
    if (m_transfer == Transfer::Rec709)
        return light >= 0.018 ? 1.099 * std::pow(light, 0.45) - 0.099 : light * 4.513774668618915;
    return light > 0.00304 ? 1.055 * std::pow(light, 1 / 2.4) - 0.055 : 12.92 * light;
}

Rgb CColorTemperatureConverter::TemperatureToColor(int kelvin) const
{
    constexpr int coolestGlow = 100; // below, the formula overflows
    Triple rgb = ChromaticityToRGB(TemperatureToChromaticity(std::max(kelvin, coolestGlow)));
    const double outside = std::min(std::ranges::min(rgb), 0.0);
    for (double& channel : rgb)
        channel = ApplyTransfer(channel - outside);
    const double most = std::ranges::max(rgb);
    return {int(rgb[0] / most * 255), int(rgb[1] / most * 255), int(rgb[2] / most * 255)};
}

Rgb CColorTemperatureConverter::GetTintColor(int tint)
{
    tint = std::clamp(tint, -255, 255);
    return tint >= 0 ? Rgb{255 - tint, 255, 255 - tint} : Rgb{255 + tint / 2, 255 + tint, 255};
}

std::optional<CColorTemperatureConverter::Light> CColorTemperatureConverter::MatchTemperatureAndTint(
    const std::array<float, 3>& relativeToLuminance) const
{
    std::optional<Light> best;
    float bestDistance = 100;
    for (int kelvin = m_lowest.kelvin, step = 50; kelvin <= m_highest.kelvin; kelvin += step) {
        step = StepFrom(kelvin, step);
        const auto ofTemperature = RelativeToLuminance(TemperatureToColor(kelvin));
        for (int tint = m_lowest.tint; tint <= m_highest.tint; tint += 3) {
            const auto ofTint = RelativeToLuminance(GetTintColor(tint));
            const auto off = [&](size_t i) { return ofTint[i] * ofTemperature[i] - relativeToLuminance[i]; };
            const float distance = std::sqrt((off(0) * off(0) + off(1) * off(1) + off(2) * off(2)) / 3);
            if (distance <= bestDistance) {
                bestDistance = distance;
                best = {kelvin, tint};
            }
        }
    }
    return best;
}

std::optional<CColorTemperatureConverter::Light> CColorTemperatureConverter::FindTemperatureAndTint(Rgb pixel) const
{
    return MatchTemperatureAndTint(RelativeToLuminance(pixel));
}

std::array<float, 3> CColorTemperatureConverter::GetChannelMultipliers(Rgb pixel, int strengthPercent)
{
    auto multipliers = RelativeToLuminance(pixel);
    for (float& multiplier : multipliers)
        multiplier = (multiplier - 1) * float(strengthPercent) * 0.01F + 1;
    return multipliers;
}

void CColorTemperatureConverter::BuildTransferTable(Curve curve, std::span<int32_t> table)
{
    const auto transferred = [curve](double x) {
        switch (curve) {
        case Curve::SrgbEncoding:
            return x > 0.0031308 ? 1.055 * std::pow(x, 1 / 2.4) - 0.055 : 12.92 * x;
        case Curve::SrgbDecoding:
            return x > 0.04045 ? std::pow((x + 0.055) / 1.055, 2.4) : x / 12.92;
        case Curve::Gamma18Encoding:
            return std::pow(x, 1 / 1.8);
        case Curve::Gamma18Decoding:
            return std::pow(x, 1.8);
        case Curve::Gamma22Encoding:
            return std::pow(x, 1 / 2.2);
        case Curve::Gamma22Decoding:
            return std::pow(x, 2.2);
        }
        return x;
    };
    const auto size = double(table.size());
    for (size_t i = 0; i < table.size(); ++i)
        table[i] = int32_t(size * transferred(double(i) / size));
}

std::array<float, 3> WhiteBalanceGains(float temperatureOffset, float tintOffset)
{
    if (temperatureOffset == 0 && tintOffset == 0)
        return {1, 1, 1};
    constexpr int neutralKelvin = 4990;
    constexpr float toCoolest = 3070, toHottest = 45010;
    const float t = temperatureOffset;
    auto gains = RelativeToLuminance(CColorTemperatureConverter().TemperatureToColor(
        neutralKelvin + int(t > 0 ? toHottest * (t * t) : toCoolest * t)));
    const auto ofTint = RelativeToLuminance(CColorTemperatureConverter::GetTintColor(int(tintOffset * 100)));
    std::ranges::transform(gains, ofTint, gains.begin(), std::multiplies());
    return gains;
}

} // namespace orv
