// The way from pixel buffers to QImage and back.
#pragma once

#include "Common/PImage/CDIBPtr.h"

#include <QImage>

class QScreen;

namespace orv {

// An upright copy. Null for an empty handle.
[[nodiscard]] QImage ToQImage(const CDIBPtr& dib);

// A buffer with a copy of the picture: grey and palette formats stay, others get 24, 32 or 64 bits.
// Empty for a null image or without memory.
[[nodiscard]] CDIBPtr FromQImage(const QImage& image);

// For the image core, the layer engine and the image view only: the same memory, alive as long as the last copy of
// the image, and standing on its head. Paint it with translate(0, height) and scale(1, -1).
// Never give QImage a negative stride instead: it takes the default one and reads beyond the buffer.
[[nodiscard]] QImage WrapAsQImage(const CDIBPtr& dib);

// On a screen of 16 bits the image in its colours, with a pattern that hides the steps between them; else as it is.
[[nodiscard]] QImage DitherFor(const QScreen& screen, const QImage& image);

} // namespace orv
