// The settings that the person wants every RAW file to start with. Any thread may call.
#pragma once

#include "Common/PImage/Develop/Settings/CDevelopParams.h"
#include "Common/Utils/RegKey.h"

namespace orv {

// Copies those of the wanted groups that have such a default, and answers which they were.
DevelopGroupSelection LoadGenericRawSettings(
    CDevelopParams& params, DevelopGroupSelection wanted = DevelopGroupSelection::All());

// False when it couldn't be stored; it holds until the program ends all the same.
bool SaveGenericRawSettings(DevelopGroupSelection groups, const CDevelopParams& params); // the other groups stay
bool RemoveGenericRawSettings(DevelopGroupSelection groups);

[[nodiscard]] RegKey GetDevelopKey(); // where Develop keeps the person's habits
inline const QString DefaultOutputSpaceValue = QStringLiteral("DefaultOutputColorSpace");

// What a picture without settings starts with; for a RAW file also what the person has made its default.
[[nodiscard]] CDevelopParams GetDevelopDefaults(bool isRaw);
// Nobody has done more to it than turning it: it starts like a new one.
[[nodiscard]] bool IsOnlyTurned(CDevelopParams params, const CDevelopParams& defaults);

} // namespace orv
