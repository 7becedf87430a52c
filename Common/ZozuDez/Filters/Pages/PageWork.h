// Work of the pages that recorded actions do too.
#pragma once

#include "Common/ZozuDez/Session/Filtering/FilterRun.h"

#include <array>

namespace orv {

struct CBorderParams;

// Temperature and tint, from -100 to 100, at which this colour comes out most nearly grey.
[[nodiscard]] std::pair<int, int> FindNeutralBalance(std::array<float, 3> colour);

// Layers and masks that aren't framed get the same room. The margins say how much.
[[nodiscard]] CDIBPtr ApplyBorder(CBorderParams params, const CDIBPtr& source, const FilterRenderInfo& info);

// Of a page's settings; empty when they name none.
[[nodiscard]] QString GetBorderTexturePath(const QString& name);
[[nodiscard]] QString GetBorderEdgePath(const QString& name);

} // namespace orv
