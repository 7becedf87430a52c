// Filtering one channel of a colour picture: take it out as a grey picture, filter that, and put it back.
#pragma once

#include "Common/PImage/Filters/Colour/CChannelMap.h"

namespace orv {

// Red to LabB can be put back.
[[nodiscard]] inline bool IsSingleChannel(ChannelMode mode)
{
    return mode >= ChannelMode::Red && mode <= ChannelMode::LabB;
}

// Grey in the source's own format (24, 32 or 64 bits), with its alpha. Empty for other formats and without memory.
[[nodiscard]] CDIBPtr GetChannelImage(const CDIBPtr& source, ChannelMode mode);

// The unfiltered picture with the filtered channel in it, and the latter's alpha. Where the filter left the channel
// as it was, the colour is exactly the old one. Colours that can't be shown are clamped.
[[nodiscard]] CDIBPtr RecombineChannel(const CDIBPtr& unfiltered, const CDIBPtr& filtered, ChannelMode mode);

} // namespace orv
