// Memory for pictures. The first touch of 96 MB costs 49 ms in small pages, so large blocks ask for huge ones.
#pragma once

#include <sys/mman.h>

#include <algorithm>
#include <cstdlib>

namespace orv {

// Null without memory. std::free lets go of it.
[[nodiscard]] inline void* AllocateLarge(size_t bytes)
{
    constexpr size_t hugePage = 2 << 20;
    const bool isLarge = bytes >= 2 * hugePage;
    const size_t alignment = isLarge ? hugePage : 64;
    void* const memory
        = std::aligned_alloc(alignment, std::max<size_t>(1, (bytes + alignment - 1) / alignment) * alignment);
    if (memory && isLarge)
        madvise(memory, bytes, MADV_HUGEPAGE);
    return memory;
}

} // namespace orv
