// The crop of a picture whose outline moves: it turns along, and never shows what lies beside the picture.
#pragma once

#include "Common/ZozuDez/Develop/CDevelopSession.h"

namespace orv {

class CGeometryCropTool;

// Takes settings from elsewhere. What they turn takes its own perspective and crop along.
void TakeGroups(CDevelopParams& params, const CDevelopParams& from, DevelopGroupSelection groups);

[[nodiscard]] int QuarterTurns(const CDevelopParams& params);
[[nodiscard]] bool MovesOutline(const CDevelopParams& before, const CDevelopParams& after);
[[nodiscard]] CDevelopCropParams CarryCrop(
    const CDevelopParams& before, const CDevelopParams& after, const DevelopPicture& picture);

// For settings that come from another picture. This one has that size, undeveloped. Any thread.
void FitCropTo(CDevelopParams& params, QSize size, SensorOrientation orientation = {});
void FitCropTo(CDevelopParams& params, const DevelopPicture& picture);

// Gives the tool the outline, the ratio and the crop of these settings; an automatic crop is the largest.
void SetUpCropTool(CGeometryCropTool& tool, const CDevelopParams& params, const DevelopPicture& picture);
void SetCropRect(CDevelopCropParams& crop, const QRectF& parts);

enum CropOrientation : int { CropLandscape = 0, CropPortrait = 1, CropAsPicture = 2 }; // stored

} // namespace orv
