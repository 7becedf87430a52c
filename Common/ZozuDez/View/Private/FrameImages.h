// Screenfuls of pixels whose memory is used again: the system takes longer to hand out a new one than we to draw it.
// For any thread.
#pragma once

#include <QImage>

namespace orv {

[[nodiscard]] QImage MakeFrameImage(QSize size); // premultiplied, without gaps, with any content; null without memory
void ReleaseSpareFrameImages();

} // namespace orv
