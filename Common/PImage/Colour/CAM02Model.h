// CAM02Model: how light, how saturated and of what hue a colour looks (CIECAM02), and the way back.
//
// For a picture on a screen: the eye is adapted to D65 of a Y of 100, before a grey of 20 in average surroundings.
// Several threads may use one.
#pragma once

#include <array>

namespace orv {

class CAM02Model {
public:
    using XYZ = std::array<float, 3>;
    struct Appearance {
        float lightness, saturation, hueDegrees; // J, s and h
    };

    CAM02Model();

    [[nodiscard]] Appearance Forward(XYZ colour) const;
    [[nodiscard]] XYZ Reverse(Appearance appearance) const;

private:
    [[nodiscard]] XYZ Responses(XYZ colour) const; // of the cones, adapted and compressed
    [[nodiscard]] float Achromatic(XYZ responses) const;

    XYZ m_adaptation{1, 1, 1};
    float m_luminanceLevel, m_induction, m_lightnessExponent, m_whiteAchromatic, m_chromaPerSquaredSaturation;
};

} // namespace orv
