#include "Common/PImage/Filters/Tone/CCurveVisualizer.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CCurveVisualizer::CCurveVisualizer()
    : CImageFilter({FormatBGR24}, AlphaMode::None)
{
}

CDIBPtr CCurveVisualizer::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CCurveVisualizerParams>(params);
    const CDIBPtr map = NewGray(source->GetSize());
    if (!map || wanted.m_values.size() != 256 || source->GetBitCount() != 24)
        return {};
    const std::vector<int> change
        = MakeChannelTable(255, [&](int value) { return std::abs(wanted.m_values[size_t(value)] - double(value)); });
    const int scale = std::max(128 / std::max(std::ranges::max(change), 1), 1);
    return EachRow(source->GetHeight(), params.ProgressFunction(),
               [&](int y) {
                   uint8_t* to = map->GetScanLine(y);
                   for (int x = 0; x < source->GetWidth(); ++x)
                       to[x] = uint8_t(change[size_t(MeanOf(ColourAt(*source, x, y)))] * scale);
               })
        ? map
        : CDIBPtr();
}

} // namespace orv
