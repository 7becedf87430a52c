// How lenses bend a picture, as formulas: for CDistortionCorrection, and for points that must follow its result.
#pragma once

#include "Common/PImage/Pixels/CSampler.h"

#include <span>

namespace orv {

// Numbers as stored settings hold them.
enum class DistortionType { Barrel = 0, Pincushion = 1, Fisheye = 2 };

// What the profile of one lens, at one focal length, says about a picture.
class CLensFunModWrapper {
public:
    virtual ~CLensFunModWrapper() = default;

    // False when the profile doesn't apply.
    virtual bool Prepare(QSize wholePicture) = 0;
    // Where a run of pixels to the right of `first` comes from. Several threads call it at a time.
    virtual void MapPixels(QPoint first, std::span<ChannelPlaces> places) const = 0;

    // Without it all three places of a pixel are the same.
    [[nodiscard]] virtual bool IsPerChannel() const = 0;
    virtual void SetPerChannel(bool on) = 0;
};

[[nodiscard]] double DistortionCoefficient(DistortionType type, int strength);
// The u with u + coefficient * u^3 = radius that is nearest to the radius. Radii are parts of the diagonal.
[[nodiscard]] double SolveDistortionRadius(double coefficient, double radius);
// Both points are counted from the centre.
[[nodiscard]] QPointF FisheyeSource(QPointF corrected, double coefficient, int width);

struct LensCorrection {
    QSize size; // of the picture
    int strength = 0;
    DistortionType type = DistortionType::Barrel;
    int scale = 100;                           // percent
    const CLensFunModWrapper* pLens = nullptr; // prepared
};
void MapSourceToCorrected(const LensCorrection& correction, std::span<QPoint> points);
void MapCorrectedToSource(const LensCorrection& correction, std::span<QPoint> points);

} // namespace orv
