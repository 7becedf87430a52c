#include "Common/PImage/Filters/Selection/CMorphology.h"

#include "Common/PImage/Private/FilterRows.h"

namespace orv {

CMorphology::CMorphology()
    : CImageFilter({FormatGray8})
{
}

// The extreme along four lines in turn is that of an octagon. Each line is covered in growing steps.
CDIBPtr CMorphology::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const int amount = qRound(float(Clamped<CMorphologyParams>(params).m_amount) * params.m_pixelScale);
    const int diagonal = int(std::abs(amount) * 0.29), straight = std::abs(amount) - 2 * diagonal;
    const int width = source->GetWidth(), height = source->GetHeight();
    if (source->GetPixelFormat() != FormatGray8)
        return {};
    const auto spread = [&](const CDIB& from, QPoint step) {
        return MakeRows(from, params, [&](int y, uint8_t* to) {
            std::copy_n(from.GetScanLine(y), width, to);
            for (const QPoint by : {step, -step}) {
                const uint8_t* other = from.GetScanLine(std::clamp(y + by.y(), 0, height - 1));
                for (int x = 0; x < width; ++x) {
                    const uint8_t there = other[std::clamp(x + by.x(), 0, width - 1)];
                    to[x] = amount > 0 ? std::max(to[x], there) : std::min(to[x], there);
                }
            }
        });
    };
    CDIBPtr mask = spread(*source, {});
    for (const auto& [line, reach] :
        {std::pair(QPoint(1, 0), straight), {{0, 1}, straight}, {{1, 1}, diagonal}, {{1, -1}, diagonal}})
        for (int done = 0; mask && done < reach;) {
            const int step = std::min(2 * done + 1, reach - done);
            mask = spread(*mask, line * step);
            done += step;
        }
    return mask;
}

} // namespace orv
