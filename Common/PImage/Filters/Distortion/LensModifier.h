// A lens made of the stored terms of its profile alone, so that a newer lens database changes no picture.
#pragma once

#include "Common/PImage/Filters/Distortion/AutoLensCorrectionParams.h"
#include "Common/PImage/Filters/Distortion/LensModels.h"

#include <memory>

namespace orv {

// The formulas' radius is m_autoScale at the picture's corners. The corrected picture shows as much as it can without
// empty edges.
[[nodiscard]] std::shared_ptr<CLensFunModWrapper> CreateLensModifier(const AutoLensCorrectionParams& profile);

} // namespace orv
