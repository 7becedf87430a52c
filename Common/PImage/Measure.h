// What can be measured in a pixel buffer without changing it. Rectangles count from the top left.
#pragma once

#include "Common/Base/Values.h"
#include "Common/PImage/CDIBPtr.h"

#include <QRect>

namespace orv {

// False for an empty handle and for buffers of different sizes or bit counts.
[[nodiscard]] bool IP_PixelsEqual(const CDIBPtr& a, const CDIBPtr& b);

[[nodiscard]] bool IP_IsGray24(const CDIBPtr& picture);
// Layers and filters give greys back as colours. Greys again, unless something has been tinted or erased.
[[nodiscard]] CDIBPtr IP_GreyUnlessTinted(const CDIBPtr& pixels);

// What isn't see-through, or, of greys, isn't black; empty when there is none. All of other formats.
[[nodiscard]] QRect IP_GetContentBounds(const CDIBPtr& picture);

// The greys from the threshold (0 to 255) on; empty when there are none.
[[nodiscard]] QRect IP_GetThresholdBounds(const CDIBPtr& gray, int threshold);

// The mean of all colour channels where the mask, if there is one, isn't 0. -1 for another format.
[[nodiscard]] int IP_AverageBrightness24(const CDIBPtr& picture, const CDIBPtr& mask = {});
[[nodiscard]] int IP_AverageBrightness64(const CDIBPtr& picture, const CDIBPtr& mask = {});

[[nodiscard]] ColorRef IP_AverageColor24(const CDIBPtr& picture); // black for another format

} // namespace orv
