// CameraSettings: how the picture was taken that a layer came from, for lens correction and for blending exposures.
#pragma once

#include <QString>

namespace orv {

struct CameraSettings {
    double focalLength = 0, focalDistance = 1000, aperture = 0, fNumber = 0;
    float shutterSpeed = 0; // seconds
    int iso = 0;
    QString lensModel, cameraMake, cameraModel;

    bool operator==(const CameraSettings&) const = default;
};

} // namespace orv
