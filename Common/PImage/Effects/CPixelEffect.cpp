#include "Common/PImage/Effects/CPixelEffect.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Pixels/RowsPlanar.h"
#include "Common/PImage/Private/SampleRows.h"

#include <algorithm>
#include <cstdlib>
#include <set>

namespace orv {

namespace {

constexpr QSize TileSize(256, 128); // four planes of it stay in a core's own memory

// The tiles that a thread has in work; the last one goes first. Blocks are kept for the next tile.
class CTileStack {
public:
    // Gives back what was pushed since it was made, also when the work fails.
    class CMark {
    public:
        explicit CMark(CTileStack& stack)
            : m_stack(stack)
            , m_used(stack.m_used)
        {
        }
        ~CMark() { m_stack.m_used = m_used; }
        CMark(const CMark&) = delete;
        CMark& operator=(const CMark&) = delete;

    private:
        CTileStack& m_stack;
        const size_t m_used;
    };

    EffectTile Push(const QRect& area)
    {
        const size_t plane = size_t(EffectTile::Stride(area.width())) * size_t(area.height());
        if (m_used == m_blocks.size())
            m_blocks.emplace_back();
        Block& block = m_blocks[m_used++];
        if (block.size < 4 * plane) {
            block.size = 0;
            block.memory.reset(static_cast<float*>(std::aligned_alloc(64, 4 * plane * sizeof(float))));
            if (!block.memory)
                throw std::bad_alloc();
            block.size = 4 * plane;
        }
        EffectTile tile{area, {}};
        for (size_t i = 0; i < 4; ++i)
            tile.planes[i] = block.memory.get() + i * plane;
        return tile;
    }

private:
    struct Free {
        void operator()(float* memory) const { std::free(memory); }
    };
    struct Block {
        std::unique_ptr<float, Free> memory;
        size_t size = 0;
    };
    std::vector<Block> m_blocks;
    size_t m_used = 0;
};

void Compute(const CPixelEffect& effect, const EffectTile& output, CTileStack& stack)
{
    const CTileStack::CMark mark(stack);
    std::array<EffectTile, 4> inputs;
    const size_t count = effect.Inputs().size();
    for (size_t i = 0; i < count; ++i) {
        const QRect needed = effect.MapOutputRectToInputRect(i, output.area);
        if (needed.isEmpty())
            continue;
        const bool inPlace = i == 0 && needed == output.area;
        inputs[i] = inPlace ? output : stack.Push(needed);
        Compute(*effect.Inputs()[i], inputs[i], stack);
    }
    effect.RenderTile(output, std::span(inputs.data(), count));
}

bool Prepare(CPixelEffect& effect, const QRect& image, const Progress& progress, std::set<CPixelEffect*>& done)
{
    if (!done.insert(&effect).second)
        return true;
    for (const auto& input : effect.Inputs())
        if (!Prepare(*input, image, progress, done))
            return false;
    return effect.PrepareForRender(image, progress);
}

// Planes in the order of a buffer's channels: deep buffers begin with red, others with blue.
template<typename Plane>
std::array<Plane, 4> PlanesOf(const EffectTile& tile, int y, int x, bool isDeep)
{
    std::array<Plane, 4> planes{tile.Row(0, y) + x, tile.Row(1, y) + x, tile.Row(2, y) + x, tile.Row(3, y) + x};
    if (!isDeep)
        std::swap(planes[0], planes[2]);
    return planes;
}

template<typename Sample>
void ReadTile(const CDIB& dib, const EffectTile& tile)
{
    const int channels = dib.GetChannelCount(), width = tile.area.width(), left = tile.area.left();
    // The part of the tile that lies beside the picture repeats its edge.
    const int first = std::clamp(-left, 0, width - 1), end = std::clamp(dib.GetWidth() - left, first + 1, width);
    const int column = std::clamp(left + first, 0, dib.GetWidth() - 1);
    for (int y = tile.area.top(); y <= tile.area.bottom(); ++y) {
        const Sample* row = RowOf<Sample>(dib, std::clamp(y, 0, dib.GetHeight() - 1));
        ToPlanes(row + ptrdiff_t(column) * channels, channels, PlanesOf<float*>(tile, y, first, sizeof(Sample) == 2),
            size_t(end - first));
        for (int plane = 0; plane < 4; ++plane) {
            float* to = tile.Row(plane, y);
            std::fill(to, to + first, to[first]);
            std::fill(to + end, to + width, to[end - 1]);
        }
    }
}

} // namespace

void CPixelEffect::SetInput(size_t index, std::shared_ptr<CPixelEffect> input)
{
    m_inputs.resize(std::max(m_inputs.size(), index + 1));
    m_inputs[index] = std::move(input);
}

bool RenderEffect(
    CPixelEffect& last, const QRect& image, const QRect& region, const TileSink& sink, const Progress& progress)
{
    // Preparing can be stopped too, but it doesn't move the bar, which would then begin again.
    const Progress goesOn = [&](int /*done*/, int total) { return !progress || progress(0, total); };
    try {
        std::set<CPixelEffect*> prepared;
        return Prepare(last, image, goesOn, prepared) && RenderPrepared(last, region, sink, progress);
    } catch (const std::bad_alloc&) {
        return false;
    }
}

bool RenderPrepared(const CPixelEffect& effect, const QRect& region, const TileSink& sink, const Progress& progress)
{
    const int columns = (region.width() + TileSize.width() - 1) / TileSize.width();
    const int rows = (region.height() + TileSize.height() - 1) / TileSize.height();
    const auto tiles = [&](int first, int end) {
        thread_local CTileStack stack;
        for (int i = first; i < end; ++i) {
            const QPoint at(i % columns * TileSize.width(), i / columns * TileSize.height());
            const CTileStack::CMark mark(stack);
            const EffectTile tile = stack.Push(QRect(region.topLeft() + at, TileSize) & region);
            Compute(effect, tile, stack);
            sink(tile);
        }
    };
    return ParallelRows(columns * rows, 1, tiles, progress);
}

CDIBSource::CDIBSource(CDIBPtr dib)
    : m_dib(std::move(dib))
{
}

void CDIBSource::RenderTile(const EffectTile& output, std::span<const EffectTile> /*none*/) const
{
    WithSamples(*m_dib, [&]<typename Sample>(Sample) { ReadTile<Sample>(*m_dib, output); });
}

CDIBPtr RenderEffectToDIB(CPixelEffect& last, const CDIB& source, const Progress& progress)
{
    const CDIBPtr result = CDIBFactory::GetInstance()->GetSimilarDIB(source, source.GetWidth(), source.GetHeight());
    if (result.IsEmpty())
        return {};
    const int channels = result->GetChannelCount();
    const auto store = [&](const EffectTile& tile) {
        WithSamples(*result, [&]<typename Sample>(Sample) {
            for (int y = tile.area.top(); y <= tile.area.bottom(); ++y)
                FromPlanes(PlanesOf<const float*>(tile, y, 0, sizeof(Sample) == 2),
                    RowOf<Sample>(*result, y) + ptrdiff_t(tile.area.left()) * channels, channels,
                    size_t(tile.area.width()));
        });
    };
    return RenderEffect(last, result->GetRect(), result->GetRect(), store, progress) ? result : CDIBPtr();
}

} // namespace orv
