// CCameraColour: what a sensor's values mean under a given light, as chapter 6 of the DNG specification has it.
#pragma once

#include "Common/PImage/Develop/Raw/ColourMatrix.h"
#include "Common/PImage/Develop/Raw/RAWRenderSettings.h"

namespace orv {

struct ColourTemperature {
    double kelvin;
    double tint; // 3000 times the distance above the curve of black bodies, in uv

    [[nodiscard]] static ColourTemperature OfWhite(QPointF xy);
    [[nodiscard]] QPointF ToWhite() const;
};

class CCameraColour {
public:
    struct Rendering {
        ColourMatrix::Vector multipliers; // make the light's white equal in all channels; the smallest is 1
        ColourMatrix toXYZ;               // from there, under D50
    };

    // Without a profile that can be used, the balanced values count as sRGB.
    explicit CCameraColour(const RAWRenderSettings& raw);

    [[nodiscard]] QPointF WhiteOfNeutral(const ColourMatrix::Vector& sensorValues) const; // of something grey
    [[nodiscard]] QPointF GetAsShotWhite() const { return WhiteOfNeutral(m_asShotNeutral); }
    [[nodiscard]] Rendering GetRendering(const CDevelopWhiteBalanceParams& balance) const;

private:
    struct Calibration {
        double kelvin;
        ColourMatrix fromXYZ;
    };
    [[nodiscard]] ColourMatrix FromXYZ(QPointF white) const;

    size_t m_channels;
    ColourMatrix::Vector m_asShotNeutral{};
    std::vector<Calibration> m_calibrations; // one or two, the warmer first
};

} // namespace orv
