// For filters that mix pixels: see-through ones mustn't lend their colour to the others.
#pragma once

#include "Common/PImage/Alpha.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Private/FilterRows.h"

namespace orv {

// Calls `run` with the source, or, when parts of it are see-through, with its colours times alpha in 64 bits.
template<typename Run>
CDIBPtr RunPremultiplied(const CDIBPtr& source, const Run& run)
{
    if (!source->HasAlpha() || IP_IsOpaque(source))
        return run(source);
    const CDIBPtr deep = IP_PremultiplyAlpha(IP_ConvertPixelFormat(source, FormatRGBA64));
    const CDIBPtr result = deep ? run(deep) : CDIBPtr();
    return IP_ConvertPixelFormat(IP_UnpremultiplyAlpha(result), source->GetPixelFormat());
}

// As far as a pixel is opaque, from 0 to a full channel: so much its colour weighs.
[[nodiscard]] inline int AlphaAt(const CDIB& picture, int x, int storageRow)
{
    return !picture.HasAlpha()        ? MostOf(picture)
        : picture.Is16BitPerChannel() ? RowOf<uint16_t>(picture, storageRow)[4 * x + 3]
                                      : RowOf<uint8_t>(picture, storageRow)[4 * x + 3];
}

} // namespace orv
