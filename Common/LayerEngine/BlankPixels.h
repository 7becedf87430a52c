// Buffers that nobody has painted on. All layers share them, so they are never written to.
#pragma once

#include "Common/PImage/CDIB.h"

#include <optional>

namespace orv {

enum class Blank {
    Clear, // all bits 0: see-through, or black. Takes no memory
    White, // all bits 1
};

// Empty without memory. Any thread may call these.
[[nodiscard]] CDIBPtr GetBlankPixels(QSize size, PixelFormat format, Blank kind);
[[nodiscard]] std::optional<Blank> WhichBlank(const CDIBPtr& pixels); // nothing for any other buffer
void ReleaseUnusedBlankPixels();

// A buffer of one's own, all bits 0.
[[nodiscard]] CDIBPtr MakeClearPixels(QSize size, PixelFormat format);

// A part, counted from the top left, as a new buffer; what lies outside of the source is clear.
[[nodiscard]] CDIBPtr CopyPart(const CDIBPtr& source, const QRect& part);

} // namespace orv
