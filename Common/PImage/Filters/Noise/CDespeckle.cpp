#include "Common/PImage/Filters/Noise/CDespeckle.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

constexpr int TileSide = 256;
constexpr int Margin = 25; // so far the hulls look, all together
constexpr int Side = TileSide + 2 * Margin;

// Crimmins' complementary hulls on one channel of a tile: a value moves one level towards its neighbours at a time.
template<typename Value, Value Level>
void Hull(std::vector<Value>& tile, std::vector<Value>& spare)
{
    const auto pass = [](const Value* from, Value* __restrict to, int way, const auto& change) {
        for (int i = Side + 1; i < Side * Side - Side - 1; ++i)
            to[i] = Value(from[i] + change(from[i - way], from[i], from[i + way]));
    };
    const auto step = [](int wanted) { return std::min(std::max(Value(wanted), Value(0)), Level); };
    for (const int way : {Side, 1, Side + 1, Side - 1}) {
        for (const int to : {way, -way}) {
            pass(tile.data(), spare.data(), to, [=](Value, Value own, Value next) { return step(next - own); });
            pass(spare.data(), tile.data(), to,
                [=](Value last, Value own, Value next) { return last >= own ? step(next - own) : 0; });
        }
        for (const int to : {-way, way}) {
            pass(
                tile.data(), spare.data(), to, [=](Value, Value own, Value next) { return -step(own - next - Level); });
            pass(spare.data(), tile.data(), to,
                [=](Value last, Value own, Value next) { return Value(last + Level) < own ? -step(own - next) : 0; });
        }
    }
}

template<typename Sample>
void DespeckleTile(const CDIB& source, CDIB& result, QPoint corner)
{
    using Value = std::conditional_t<sizeof(Sample) == 1, int16_t, int32_t>;
    const int channels = source.GetChannelCount(), last = source.GetWidth() - 1;
    const QRect part = QRect(corner, QSize(TileSide, TileSide)) & source.GetRect();
    std::vector<Value> tile(Side * Side), spare(Side * Side);
    for (int channel = 0; channel < channels; ++channel) {
        Value* to = tile.data();
        for (int y = 0; y < Side; ++y) {
            const Sample* row
                = RowOf<Sample>(source, std::clamp(corner.y() + y - Margin, 0, source.GetHeight() - 1)) + channel;
            for (int x = corner.x() - Margin; x < corner.x() - Margin + Side; ++x)
                *to++ = row[std::clamp(x, 0, last) * channels];
        }
        if (channel < 3)
            Hull<Value, Sample(~0) / 255>(tile, spare);
        for (int y = 0; y < part.height(); ++y) {
            Sample* row = RowOf<Sample>(result, corner.y() + y) + corner.x() * channels + channel;
            const Value* from = tile.data() + (y + Margin) * Side + Margin;
            for (int x = 0, width = part.width(); x < width; ++x)
                row[x * channels] = Sample(from[x]);
        }
    }
}

} // namespace

CDespeckle::CDespeckle()
    : CImageFilter({FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CDespeckle::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const CDIBPtr result = CSampler::Takes(*source) ? NewLike(source, source->GetSize()) : CDIBPtr();
    const int across = (source->GetWidth() + TileSide - 1) / TileSide,
              up = (source->GetHeight() + TileSide - 1) / TileSide;
    const auto despeckle = source->Is16BitPerChannel() ? DespeckleTile<uint16_t> : DespeckleTile<uint8_t>;
    const auto tile
        = [&](int index) { despeckle(*source, *result, QPoint(index % across, index / across) * TileSide); };
    return result && EachRow(across * up, params.ProgressFunction(), tile, 1) ? result : CDIBPtr();
}

} // namespace orv
