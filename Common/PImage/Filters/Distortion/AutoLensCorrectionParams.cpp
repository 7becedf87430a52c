#include "Common/PImage/Filters/Distortion/AutoLensCorrectionParams.h"

namespace orv {

FieldList AutoLensCorrectionParams::Fields()
{
    static constexpr std::array shapes{"DIST_MODEL_NONE", "DIST_MODEL_POLY3", "DIST_MODEL_POLY5", "DIST_MODEL_PTLENS"};
    static constexpr std::array colours{"DIST_TCA_MODEL_NONE", "DIST_TCA_MODEL_LINEAR", "DIST_TCA_MODEL_POLY3"};
    return {{"CameraMaker", m_cameraMaker}, {"CameraModel", m_cameraModel}, {"LensMaker", m_lensMaker},
        {"LensModel", m_lensModel}, {"FocalLength", m_focalLength}, {"Aperature", m_aperture},
        {"FocalDistance", m_focalDistance}, {"AutoScale", m_autoScale}, {"Reverse", m_reverse},
        {"DistortionModel", m_distortionModel, 0, 3, shapes}, {"DistortionTerm1", m_distortionTerms[0]},
        {"DistortionTerm2", m_distortionTerms[1]}, {"DistortionTerm3", m_distortionTerms[2]},
        {"TCAModel", m_tcaModel, 0, 2, colours}, {"TCATerm1", m_tcaTerms[0]}, {"TCATerm2", m_tcaTerms[1]},
        {"TCATerm3", m_tcaTerms[2]}, {"TCATerm4", m_tcaTerms[3]}, {"TCATerm5", m_tcaTerms[4]},
        {"TCATerm6", m_tcaTerms[5]}, Unstored(m_doDistortion), Unstored(m_doTCA)};
}

} // namespace orv
