#include "Common/PImage/Filters/Colour/ApplyCurve.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Private/SampleRows.h"

#include <cmath>

namespace orv {

namespace {

template<typename Sample>
std::vector<Sample> MakeTable(const std::function<double(double)>& curve)
{
    constexpr int most = Sample(~0);
    std::vector<Sample> table(size_t(most) + 1);
    for (int i = 0; i <= most; ++i)
        table[size_t(i)] = Sample(std::lround(std::clamp(curve(double(i) / most), 0.0, 1.0) * most));
    return table;
}

template<typename Sample, int Channels>
void MapRow(const Sample* from, Sample* to, int pixels, const Sample* table)
{
    for (int x = 0; x < pixels; ++x, from += Channels, to += Channels) {
        for (int channel = 0; channel < std::min(Channels, 3); ++channel)
            to[channel] = table[from[channel]];
        if constexpr (Channels == 4)
            to[3] = from[3];
    }
}

CDIBPtr MapPalette(const CDIBPtr& source, const std::vector<uint8_t>& table)
{
    std::vector<ColorQuad> colours(source->GetColorTable(), source->GetColorTable() + source->GetColorCount());
    for (ColorQuad& colour : colours)
        colour = {table[colour.blue], table[colour.green], table[colour.red], 0};
    const CDIBPtr result = CDIBFactory::GetInstance()->GetDIB(
        source->GetWidth(), source->GetHeight(), source->GetBitCount(), int(colours.size()), colours.data());
    if (result)
        std::copy_n(source->GetBits(), source->GetImageBytes(), result->GetBits());
    return result;
}

} // namespace

CDIBPtr ApplyCurve(const CDIBPtr& source, const std::function<double(double)>& curve, const Progress& progress)
{
    if (source->GetPixelFormat() == FormatRGB555)
        return {};
    if (source->GetPixelFormat() == FormatPalette8 || source->GetBitCount() < 8)
        return MapPalette(source, MakeTable<uint8_t>(curve));
    const CDIBPtr result = CDIBFactory::GetInstance()->GetSimilarDIB(*source, source->GetWidth(), source->GetHeight());
    if (result.IsEmpty())
        return {};
    const bool done = WithSamples(*source, [&]<typename Sample>(Sample) {
        const std::vector<Sample> table = MakeTable<Sample>(curve);
        const int channels = source->GetChannelCount();
        const auto map = channels == 1 ? MapRow<Sample, 1> : channels == 3 ? MapRow<Sample, 3> : MapRow<Sample, 4>;
        const auto rows = [&](int first, int end) {
            for (int y = first; y < end; ++y)
                map(RowOf<Sample>(std::as_const(*source), y), RowOf<Sample>(*result, y), source->GetWidth(),
                    table.data());
        };
        return ParallelRows(source->GetHeight(), 16, rows, progress);
    });
    return done ? result : CDIBPtr();
}

} // namespace orv
