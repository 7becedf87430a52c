#pragma once

#include "Common/Base/Result.h"

#include <string>
#include <vector>

namespace orv {

// The program and its arguments, as bytes. It lives on when this one ends; nobody waits for it.
Result<> StartDetached(std::vector<std::string> command);

} // namespace orv
