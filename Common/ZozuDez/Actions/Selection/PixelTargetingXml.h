// Pixel targeting, as scripts keep it: children of an element of the action's.
#pragma once

#include "Common/PImage/Targeting/PixelTargetingMaskParams.h"

namespace orv {

class CXMLNode;

void WritePixelTargeting(const PixelTargetingMaskParams& params, CXMLNode& element); // of version 2
// Elements of version 1 have the levels alone. After a failure the values mean nothing.
[[nodiscard]] bool ReadPixelTargeting(const CXMLNode& element, uint32_t majorVersion, PixelTargetingMaskParams& params);

// The levels of all tones and colours and of the skin, with these keys and `suffix`.
[[nodiscard]] std::vector<std::pair<QString, int*>> GetTargetingLevels(
    PixelTargetingMaskParams& params, const QString& suffix = {});

} // namespace orv
