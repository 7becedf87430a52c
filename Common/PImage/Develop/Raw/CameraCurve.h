// The curve that gives a sensor's linear values the brightness and contrast of a photograph.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Develop/Raw/RAWRenderSettings.h"

namespace orv {

// A gain above 1 is for cameras that leave more room for highlights.
[[nodiscard]] DevelopCurveSet MakeCameraCurves(double gain = 1);

// Those with which the sensor's picture is as bright as the camera's own. That one is small, or missing.
[[nodiscard]] DevelopCurveSet FitCameraCurves(
    const CDIBPtr& sensor, const RAWRenderSettings& raw, const CDIBPtr& camerasOwn);

} // namespace orv
