#include "Common/PImage/Colour/CAM02Model.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace orv {

namespace {

constexpr CAM02Model::XYZ s_white{95.047F, 100, 108.883F};
constexpr float s_background = 0.2F, s_adaptingLuminance = 4, s_surround = 0.69F;
constexpr float s_degree = std::numbers::pi_v<float> / 180;

// The blue row is Z itself: the standard one lets deep blues turn negative.
CAM02Model::XYZ Sharpened(CAM02Model::XYZ colour)
{
    const auto [x, y, z] = colour;
    return {0.7328F * x + 0.4296F * y - 0.1624F * z, -0.7036F * x + 1.6975F * y + 0.0061F * z, z};
}

float Eccentricity(float hue)
{
    return (std::cos(hue + 2) + 3.8F) * 961.53846F;
}

} // namespace

CAM02Model::CAM02Model()
{
    const float k4 = std::pow(1 / (5 * s_adaptingLuminance + 1), 4.0F);
    m_luminanceLevel = k4 * s_adaptingLuminance + 0.1F * (1 - k4) * (1 - k4) * std::cbrt(5 * s_adaptingLuminance);
    m_induction = 0.725F * std::pow(1 / s_background, 0.2F);
    m_lightnessExponent = s_surround * (1.48F + std::sqrt(s_background));
    for (size_t i = 0; i < 3; ++i)
        m_adaptation[i] = s_white[1] / Sharpened(s_white)[i];
    m_whiteAchromatic = Achromatic(Responses(s_white));
    m_chromaPerSquaredSaturation
        = 4 / s_surround * (m_whiteAchromatic + 4) / std::pow(1.64F - std::pow(0.29F, s_background), 0.73F) / 10000;
}

CAM02Model::XYZ CAM02Model::Responses(XYZ colour) const
{
    const XYZ sharp = Sharpened(colour);
    const float r = sharp[0] * m_adaptation[0], g = sharp[1] * m_adaptation[1], b = sharp[2] * m_adaptation[2];
    XYZ cones{
        0.74136793F * r + 0.21825528F * g + 0.04038679F * b, 0.28621092F * r + 0.62470915F * g + 0.08907993F * b, b};
    for (float& cone : cones) {
        const float raised = std::pow(m_luminanceLevel * std::abs(cone) / 100, 0.42F);
        cone = std::copysign(400 * raised / (raised + 27.13F), cone) + 0.1F;
    }
    return cones;
}

float CAM02Model::Achromatic(XYZ responses) const
{
    return std::max((2 * responses[0] + responses[1] + responses[2] * 0.05F - 0.305F) * m_induction, 0.0F);
}

CAM02Model::Appearance CAM02Model::Forward(XYZ colour) const
{
    const XYZ cones = Responses(colour);
    const auto [r, g, b] = cones;
    const float redGreen = r - 12 * g / 11 + b / 11, yellowBlue = (r + g - 2 * b) / 9;
    const float hue = std::atan2(yellowBlue, redGreen);
    const float purity = std::sqrt(redGreen * redGreen + yellowBlue * yellowBlue) * Eccentricity(hue) * m_induction
        / (r + g + 1.05F * b);
    return {100 * std::pow(Achromatic(cones) / m_whiteAchromatic, m_lightnessExponent),
        std::sqrt(std::pow(purity, 0.9F) / m_chromaPerSquaredSaturation), hue / s_degree + (hue < 0 ? 360.0F : 0.0F)};
}

CAM02Model::XYZ CAM02Model::Reverse(Appearance appearance) const
{
    if (!(appearance.lightness > 0))
        return {};
    const float hue = appearance.hueDegrees * s_degree, sine = std::sin(hue), cosine = std::cos(hue);
    const float sum
        = m_whiteAchromatic * std::pow(appearance.lightness / 100, 1 / m_lightnessExponent) / m_induction + 0.305F;
    const float saturation = std::max(appearance.saturation, 0.0F);
    const float purity = std::pow(saturation * saturation * m_chromaPerSquaredSaturation, 1 / 0.9F);
    // The divisor passes 0 only for blues far beyond what exists.
    const float eccentricity = Eccentricity(hue) * m_induction;
    const float length = sum * purity
        / std::max(eccentricity + purity * (0.47826087F * cosine + 4.6956522F * sine), eccentricity / 20);
    const float a = length * cosine, b = length * sine, grey = sum * 0.32786885F;

    XYZ cones{grey + 0.32145403F * a + 0.20527441F * b, grey - 0.63506771F * a - 0.18602994F * b,
        grey - 0.15680684F * a - 4.4903778F * b};
    for (float& cone : cones) {
        const float response = std::min(std::abs(cone - 0.1F), 399.0F);
        cone = std::copysign(
            100 / m_luminanceLevel * std::pow(27.13F * response / (400 - response), 1 / 0.42F), cone - 0.1F);
    }
    const float red
        = std::max(1.5591524F * cones[0] - 0.54472268F * cones[1] - 0.01444531F * cones[2], 0.0F) / m_adaptation[0];
    const float green
        = std::max(-0.71432672F * cones[0] + 1.85031F * cones[1] - 0.13597611F * cones[2], 0.0F) / m_adaptation[1];
    const float blue = std::max(cones[2], 0.0F) / m_adaptation[2];
    // The exact inverse of Sharpened, so that an untouched colour comes back as it was.
    return {1.0978566F * red - 0.27784341F * green + 0.17998676F * blue,
        0.45505269F * red + 0.47393778F * green + 0.07100954F * blue, blue};
}

} // namespace orv
