#pragma once

#include "Common/Base/Result.h"

#include <string>
#include <vector>

namespace orv {

// The program and its arguments, as bytes. It lives on when this one ends; nobody waits for it. The number that it ends
// with can be read behind the pipe `answer`.
Result<> StartDetached(std::vector<std::string> command, int answer = -1);

} // namespace orv
