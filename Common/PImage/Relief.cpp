#include "Common/PImage/Relief.h"

#include "Common/PImage/Private/SampleRows.h"

#include <algorithm>

namespace orv {

bool AddReliefToImage(CDIB& image, const CDIB& relief)
{
    if (image.GetBitCount() != 24 || relief.GetBitCount() != 8 || !relief.GetRect().contains(image.GetRect()))
        return false;
    ForEachRow(image, [&, count = 3 * image.GetWidth()](int y) {
        uint8_t* row = image.GetScanLine(y);
        const uint8_t* heights = relief.GetScanLine(y);
        for (int i = 0; i < count; ++i)
            row[i] = uint8_t(std::clamp(row[i] + heights[i / 3] - FlatRelief, 0, 255));
    });
    return true;
}

} // namespace orv
