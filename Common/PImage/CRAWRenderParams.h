// CRAWRenderParams: what a camera file says about turning its sensor's values into colours. Developing reads it.
#pragma once

#include <QPointF>
#include <QString>

#include <array>
#include <vector>

namespace orv {

// The colours of a sensor, measured under two lights.
struct CameraProfile {
    struct Calibration {
        int illuminant = 0; // as EXIF numbers light sources
        // Row by row; empty when unknown. From XYZ to the sensor's colours, and from more than three of those to three.
        std::vector<double> colorMatrix = {}, reductionMatrix = {};

        bool operator==(const Calibration&) const = default;
    };
    std::array<Calibration, 2> calibrations{{{17}, {21}}}; // standard light A and D65

    bool operator==(const CameraProfile&) const = default;
};

// How the lens has bent the picture, as the WarpRectilinear of a DNG file holds it.
struct LensWarp {
    struct Plane {
        std::array<double, 4> radial{1, 0, 0, 0};
        std::array<double, 2> tangential{};
    };
    std::vector<Plane> planes; // none, one for all colours, or one for each
    QPointF centre{0.5, 0.5};  // in parts of width and height
};

struct CRAWRenderParams {
    CameraProfile m_profile;
    LensWarp m_warp;
    int m_option = 0;
    int m_whiteLevel = 0;  // in the sensor's units; 0: the camera's own
    double m_exposure = 0; // stops
    QString m_profileName; // of the colour profile to render into; may be empty

    // Both give the same colours; the lens has no say in that.
    [[nodiscard]] bool IsEqual(const CRAWRenderParams& other) const
    {
        return m_profile == other.m_profile && m_option == other.m_option && m_whiteLevel == other.m_whiteLevel
            && m_exposure == other.m_exposure && m_profileName == other.m_profileName;
    }
};

} // namespace orv
