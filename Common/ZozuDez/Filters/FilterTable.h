// The filter pages of the editor. A session gets this table when it is made.
#pragma once

#include "Common/ZozuDez/Session/Filtering/IEditFilter.h"

#include <span>

namespace orv {

[[nodiscard]] std::span<const FilterEntry> GetFilterTable();

} // namespace orv
