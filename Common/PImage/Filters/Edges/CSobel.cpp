#include "Common/PImage/Filters/Edges/CSobel.h"

#include "Common/PImage/Private/FilterRows.h"

namespace orv {

namespace {

void SobelRow(const uint8_t* below, const uint8_t* row, const uint8_t* above, uint8_t* __restrict to, int count)
{
    for (int i = 3; i < count - 3; ++i) {
        const auto along = [i](const uint8_t* line) { return line[i - 3] + 2 * line[i] + line[i + 3]; };
        const auto across = [&](int at) { return below[at] + 2 * row[at] + above[at]; };
        const int rise = std::max(std::abs(along(above) - along(below)), std::abs(across(i + 3) - across(i - 3)));
        to[i] = uint8_t(std::min(rise, 255));
    }
}

} // namespace

CSobel::CSobel()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CSobel::Run(const CDIBPtr& source, const CFilterParams& params)
{
    if (source->GetPixelFormat() != FormatBGR24)
        return {};
    const int count = 3 * source->GetWidth();
    return MakeRows(*source, params, [&](int y, uint8_t* to) {
        std::fill_n(to, count, 0);
        if (y > 0 && y < source->GetHeight() - 1)
            SobelRow(source->GetScanLine(y - 1), source->GetScanLine(y), source->GetScanLine(y + 1), to, count);
    });
}

} // namespace orv
