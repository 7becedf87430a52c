// For work that decides how many pictures it holds at once.
#pragma once

#include <cstdint>

namespace orv {

// Whether CDIBFactory would give so many buffers of that size just now. Allocating them would prove nothing: the
// system promises more than it has. False for none.
[[nodiscard]] bool ProbeMemoryAvailability(uint64_t blockSizeInBytes, int blockCount);

} // namespace orv
