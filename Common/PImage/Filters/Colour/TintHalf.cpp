#include "Common/PImage/Filters/Colour/TintHalf.h"

#include "Common/PImage/Private/SampleRows.h"

namespace orv {

void IP_TintHalf(const CDIBPtr& picture, ColorQuad colour)
{
    if (!picture || (picture->GetBitCount() != 8 && picture->GetBitCount() != 24))
        return;
    const std::array halves{colour.blue / 2, colour.green / 2, colour.red / 2};
    ForEachRow(*picture, [&, channels = size_t(picture->GetBytesPerPixel())](int y) {
        uint8_t* value = picture->GetScanLine(y);
        for (int x = 0; x < picture->GetWidth(); ++x)
            for (size_t channel = 0; channel < channels; ++channel, ++value)
                *value = uint8_t(halves[channel] + *value / 2);
    });
}

} // namespace orv
