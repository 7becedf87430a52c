#include "Common/PImage/Filters/Edges/CSobel.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

void SobelRow(
    const uint8_t* below, const uint8_t* row, const uint8_t* above, uint8_t* __restrict to, int count, int next)
{
    for (int i = next; i < count - next; ++i) {
        const auto along = [=](const uint8_t* line) { return line[i - next] + 2 * line[i] + line[i + next]; };
        const auto across = [&](int at) { return below[at] + 2 * row[at] + above[at]; };
        const int rise = std::max(std::abs(along(above) - along(below)), std::abs(across(i + next) - across(i - next)));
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
    const int asked = static_cast<const CSobelParams&>(params).m_spacing, count = 3 * source->GetWidth(),
              spacing = asked > 0 ? asked : LineWidth(*source);
    const CDIBPtr soft = SoftenedFor(spacing, source, PartOf(params, 0, 0.5));
    if (!soft)
        return {};
    return MakeRows(*soft, StepOf<ProgressOnly>(params, 0.5, 1), [&](int y, uint8_t* to) {
        std::fill_n(to, count, 0);
        const uint8_t *below = soft->GetScanLine(y - spacing), *above = soft->GetScanLine(y + spacing);
        if (below && above)
            SobelRow(below, soft->GetScanLine(y), above, to, count, 3 * spacing);
    });
}

} // namespace orv
