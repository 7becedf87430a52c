// Memory for tiles, cut from huge pages and used again.
//
// A frame makes and drops hundreds of tiles; from the heap, touching their pages took longer than drawing them.
#pragma once

#include <cstddef>
#include <memory>

namespace orv {

// Aligned for vectors, not cleared. Any thread may call it. Throws std::bad_alloc.
[[nodiscard]] std::shared_ptr<void> AllocateTile(size_t bytes);

} // namespace orv
