// CPixelEffect: one node of an effect graph.
//
// A graph is asked for a region and computes only that, tile by tile, on all cores. A node
// says which part of its inputs it needs; reading, threads and stopping are not its concern.
// Rows count from the bottom, as in pixel buffers.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/Threads/Parallel.h"

#include <QRect>

#include <array>
#include <cstddef>
#include <functional>
#include <memory>
#include <span>
#include <vector>

namespace orv {

// A piece of a picture in work: red, green, blue, alpha as planes of 0 to 1, colours premultiplied.
struct EffectTile {
    QRect area;
    std::array<float*, 4> planes{};

    // Rows start 64-byte aligned.
    [[nodiscard]] static int Stride(int width) { return (width + 15) & ~15; }
    [[nodiscard]] float* Row(int plane, int y) const
    {
        return planes[size_t(plane)] + ptrdiff_t(y - area.top()) * Stride(area.width());
    }
};

class CPixelEffect {
public:
    virtual ~CPixelEffect() = default;

    void SetInput(size_t index, std::shared_ptr<CPixelEffect> input);
    [[nodiscard]] const std::vector<std::shared_ptr<CPixelEffect>>& Inputs() const { return m_inputs; }

    // The part of an input that `output` depends on; a blur grows it by its reach. Empty: nothing of it.
    [[nodiscard]] virtual QRect MapOutputRectToInputRect(size_t /*input*/, const QRect& output) const { return output; }

    // Called once before the tiles, on the caller's thread, after the same of its inputs: tables, or a reduced copy of
    // the whole input. `image` is the whole picture.
    [[nodiscard]] virtual bool PrepareForRender(const QRect& /*image*/, const Progress&) { return true; }

    // Called for many tiles at the same time; writes `output` only. Where the input area equals the
    // output area, inputs[0] is the same memory: work in place.
    virtual void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const = 0;

private:
    std::vector<std::shared_ptr<CPixelEffect>> m_inputs;
};

// Not-a-number becomes the lower bound; std::clamp would let it through.
inline float ClampProperty(float value, float low, float high)
{
    return value >= low ? (value <= high ? value : high) : low;
}

// Takes finished tiles, from several threads, each pixel once.
using TileSink = std::function<void(const EffectTile&)>;

// Computes `region` of an `image`-sized rendering. False when stopped or without memory.
[[nodiscard]] bool RenderEffect(
    CPixelEffect& last, const QRect& image, const QRect& region, const TileSink& sink, const Progress& progress = {});

// The same for an effect that was prepared: an input, in the PrepareForRender of the next effect.
[[nodiscard]] bool RenderPrepared(
    const CPixelEffect& effect, const QRect& region, const TileSink& sink, const Progress& progress);

// The first node of a graph: the pixels of a buffer. Outside, its edges go on.
class CDIBSource : public CPixelEffect {
public:
    explicit CDIBSource(CDIBPtr dib); // in 24, 32 or 64 bits
    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    CDIBPtr m_dib;
};

// The whole of a picture through a graph, in the format of the source. Empty when stopped or without memory.
[[nodiscard]] CDIBPtr RenderEffectToDIB(CPixelEffect& last, const CDIB& source, const Progress& progress = {});

} // namespace orv
