// ReleaseLater: lets go of something on a thread of its own, when that takes longer than anybody wants to wait.
//
// Nobody waits for it, not even the program's end: the thing must own all that its destructor touches.
#pragma once

#include <memory>

namespace orv {

void ReleaseLater(std::shared_ptr<void> thing);

} // namespace orv
