// The tools of the editor. A session gets this table when it is made.
#pragma once

#include "Common/ZozuDez/Session/IEditTool.h"

#include <span>

namespace orv {

[[nodiscard]] std::span<const ToolEntry> GetToolTable();

} // namespace orv
