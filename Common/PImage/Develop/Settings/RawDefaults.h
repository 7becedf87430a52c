// The settings that the person wants every RAW file to start with. Any thread may call.
#pragma once

#include "Common/PImage/Develop/Settings/CDevelopParams.h"

namespace orv {

// Copies those of the wanted groups that have such a default, and answers which they were.
DevelopGroupSelection LoadGenericRawSettings(
    CDevelopParams& params, DevelopGroupSelection wanted = DevelopGroupSelection::All());

// False when it couldn't be stored; it holds until the program ends all the same.
bool SaveGenericRawSettings(DevelopGroupSelection groups, const CDevelopParams& params); // the other groups stay
bool RemoveGenericRawSettings(DevelopGroupSelection groups);

} // namespace orv
