// Developing a picture once, for showing, saving and exporting. Any thread may call.
#pragma once

#include "Common/PImage/Develop/DevelopRenderSettings.h"
#include "Common/PImage/Develop/Settings/CDevelopParams.h"
#include "Common/PImage/Filters/Tone/CLevelClipping.h"

namespace orv {

// A text that is empty or can't be read gives the defaults: those of RAW files with `render.raw`. `pixelScale` is the
// size of the source relative to the picture in its file. Empty when it failed or was stopped.
[[nodiscard]] CDIBPtr ApplyDevelopProcessing(const CDIBPtr& source, QStringView settings,
    const DevelopRenderSettings& render = {}, double pixelScale = 1, const Progress& progress = {});

// Brushes and gradients that have strokes but no mask get one.
[[nodiscard]] CDIBPtr ApplyDevelopProcessing(
    const CDIBPtr& source, CDevelopParams params, const DevelopRenderSettings& render = {});

// A sensor's values as a picture of 24 bits, without adjustments and not turned: what masks are painted on.
[[nodiscard]] CDIBPtr RenderRawBase(const CDIBPtr& source, const RAWRenderSettings& raw, double scale = 1);

// What brushes look at that keep to hues or tones, in the size of their mask.
[[nodiscard]] CDIBPtr MakeMaskGuide(const CDIBPtr& source, const RAWRenderSettings* raw, QSize size);

// The colour of one pixel's values with this white balance and no other adjustment.
[[nodiscard]] ColorQuad SampleRawPixelColor(const std::array<uint16_t, 4>& values, const RAWRenderSettings& raw,
    const CDevelopWhiteBalanceParams& balance = {});

// The gains that these lighting settings give a picture, by how bright its surroundings are: brightening, darkening.
[[nodiscard]] std::array<LightCurve, 2> MakeLightCurves(
    const CDevelopLightingParams& wanted, std::shared_ptr<const LevelStatistics> lighting);

} // namespace orv
