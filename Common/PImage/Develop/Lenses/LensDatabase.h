// The system's database of cameras and lenses. It is read at the first call: any thread but the window's.
#pragma once

#include "Common/PImage/Filters/Distortion/AutoLensCorrectionParams.h"

#include <QStringList>

namespace orv {

// Sorted. All are empty without a database.
[[nodiscard]] QStringList GetCameraMakers();
[[nodiscard]] QStringList GetCameraModels(const QString& maker);
[[nodiscard]] QStringList GetLensesOfCamera(const QString& maker, const QString& model);

// Fills the formulas for the camera, lens and focal length that `profile` names, and spells the names as the lists do.
// A camera with a fixed lens needs no name for it. False, and no formulas, for a lens that isn't known for certain.
bool LookUpLensProfile(AutoLensCorrectionParams& profile);

// For settings that another picture had: `own` keeps what its lens needs, since what was measured for the other one
// doesn't fit. Where the same camera tells no lens, it takes the one that was chosen there by hand.
void TakeLensChoice(const AutoLensCorrectionParams& theirs, AutoLensCorrectionParams& own);

} // namespace orv
