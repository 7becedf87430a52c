// The filter pages of the editor. A session gets this table when it is made.
#pragma once

#include "Common/ZozuDez/Session/Filtering/IEditFilter.h"
#include "Common/ZozuDez/View/Panel/FilterMenuItem.h"

#include <span>

namespace orv {

[[nodiscard]] std::span<const FilterEntry> GetFilterTable();
[[nodiscard]] std::span<const FilterMenuItem> GetFilterMenu(); // those that the edit panel lists

} // namespace orv
