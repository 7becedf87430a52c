#include "Common/PImage/Private/Rearrange.h"

#include "Common/PImage/Private/FilterRows.h"

#include <cstring>

namespace orv {

CDIBPtr RearrangeLines(const CDIB& source, bool columns, const CFilterParams& params,
    const std::function<int(int place, int count)>& whence)
{
    const int count = columns ? source.GetWidth() : source.GetHeight();
    const auto bytes = size_t(source.GetBytesPerPixel());
    std::vector<size_t> origins;
    for (int place = 0; place < count; ++place) {
        const int from = whence(place, count);
        origins.push_back(size_t(from >= 0 && from < count ? from : place));
    }
    return MakeRows(source, params, [&](int y, uint8_t* to) {
        if (!columns) {
            std::memcpy(to, source.GetScanLine(int(origins[size_t(y)])), bytes * size_t(source.GetWidth()));
            return;
        }
        for (const uint8_t* row = source.GetScanLine(y); const size_t from : origins)
            to = std::copy_n(row + from * bytes, bytes, to);
    });
}

} // namespace orv
