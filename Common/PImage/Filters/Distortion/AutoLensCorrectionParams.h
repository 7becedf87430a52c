// AutoLensCorrectionParams: which camera and lens took a picture, and the formulas that their profile has for this
// shot.
#pragma once

#include "Common/PImage/Filters/FilterField.h"

#include <array>

namespace orv {

struct AutoLensCorrectionParams {
    enum class DistortionModel { None, Poly3, Poly5, PTLens };
    enum class TCAModel { None, Linear, Poly3 };

    QString m_cameraMaker, m_cameraModel, m_lensMaker, m_lensModel;
    double m_focalLength = 0, m_aperture = 0, m_focalDistance = 1000;
    double m_autoScale = 0;
    bool m_reverse = false; // bends instead of straightening
    bool m_doDistortion = true;
    DistortionModel m_distortionModel = DistortionModel::None;
    std::array<double, 3> m_distortionTerms{};
    bool m_doTCA = false; // the colours' different sizes
    TCAModel m_tcaModel = TCAModel::None;
    std::array<double, 6> m_tcaTerms{};

    [[nodiscard]] FieldList Fields();
    bool operator==(const AutoLensCorrectionParams&) const = default;
};

} // namespace orv
