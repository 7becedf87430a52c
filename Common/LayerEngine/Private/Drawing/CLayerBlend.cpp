#include "Common/LayerEngine/Private/Drawing/CLayerBlend.h"

namespace orv {

namespace {

constexpr int PointwiseRows = 8; // so few that the copy stays in the processor's first cache

RowPlanes RowAt(const EffectTile& tile, int x, int y)
{
    const int skipped = x - tile.area.left();
    return {tile.Row(0, y) + skipped, tile.Row(1, y) + skipped, tile.Row(2, y) + skipped, tile.Row(3, y) + skipped};
}

bool HasOnly(const PixelPiece& mask, const QRect& area, uint8_t byte)
{
    const auto rowBytes = size_t(area.width() * mask.bytesPerPixel);
    const uint8_t* first = mask.At(area.left(), area.top());
    bool isSo = *first == byte && std::memcmp(first, first + 1, rowBytes - 1) == 0;
    for (int y = area.top() + 1; isSo && y <= area.bottom(); ++y)
        isSo = std::memcmp(first, mask.At(area.left(), y), rowBytes) == 0;
    return isSo;
}

} // namespace

Drawn Blended(const Drawn& below, const LayerOnTop& layer)
{
    const bool reaches = layer.compositing == Compositing::Over || layer.compositing == Compositing::Adjust;
    if (layer.bounds.isEmpty() || (!reaches && !below.node))
        return {below.node, below.bounds, below.changed | layer.changed};
    return {std::make_shared<CLayerBlend>(below.node, layer), reaches ? below.bounds | layer.bounds : below.bounds,
        below.changed | layer.changed};
}

CLayerBlend::CLayerBlend(Node below, LayerOnTop layer)
    : m_layer(std::move(layer))
    , m_hasBelow(below)
{
    const Node nothing = MakeNode({}, [](const EffectTile&, std::span<const EffectTile>) {});
    SetInput(Below, below ? below : nothing);
    SetInput(Layer, m_layer.node ? m_layer.node : nothing);
    SetInput(Mask, m_layer.maskNode ? m_layer.maskNode : nothing);
}

bool CLayerBlend::HidesAllBelow(const QRect& area) const
{
    if (!m_layer.pixels || m_layer.maskNode || m_layer.opacity < 1 || m_layer.mode != BlendMode::Normal
        || m_layer.compositing != Compositing::Over || !m_layer.bounds.contains(area))
        return false;
    if (m_layer.maskPixels && !HasOnly(m_layer.maskPixels->GetPiece(area), area, 0xFF))
        return false;
    const PixelPiece piece = m_layer.pixels->GetPiece(area);
    for (int y = area.top(); y <= area.bottom(); ++y)
        if (!IsOpaqueRow(piece.At(area.left(), y), piece.format, area.width()))
            return false;
    return true;
}

QRect CLayerBlend::MapOutputRectToInputRect(size_t input, const QRect& output) const
{
    if (input == Below)
        return m_hasBelow && !HidesAllBelow(output) ? output : QRect();
    return (input == Layer ? m_layer.node : m_layer.maskNode) ? output & m_layer.bounds : QRect();
}

EffectTile CLayerBlend::RunPointwise(const EffectTile& below, const QRect& area, float* memory) const
{
    EffectTile copy{area, {}};
    for (size_t plane = 0; plane < 4; ++plane) {
        copy.planes[plane] = memory + plane * PointwiseRows * size_t(EffectTile::Stride(area.width()));
        for (int y = area.top(); y <= area.bottom(); ++y)
            std::copy_n(RowAt(below, area.left(), y)[plane], area.width(), copy.Row(int(plane), y));
    }
    for (const Node& effect : m_layer.pointwise)
        effect->RenderTile(copy, {&copy, 1});
    return copy;
}

void CLayerBlend::RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const
{
    if (inputs[Below].area.isEmpty())
        ClearTile(output);
    const QRect area = output.area & m_layer.bounds;
    const PixelPiece mask = m_layer.maskPixels && !area.isEmpty() ? m_layer.maskPixels->GetPiece(area) : PixelPiece();
    if (area.isEmpty() || (mask && HasOnly(mask, area, 0)))
        return;

    struct alignas(64) Sixteen {
        float values[16];
    };
    const int left = area.left(), width = area.width(), stride = EffectTile::Stride(width);
    std::vector<Sixteen> memory(size_t(stride / 16 * (5 + (m_layer.pointwise.empty() ? 0 : 4 * PointwiseRows))));
    float* rows = memory.front().values;
    const RowPlanes layer{rows, rows + stride, rows + 2 * stride, rows + 3 * stride};
    float* weights = rows + 4 * stride;

    const PixelPiece pixels = m_layer.pixels ? m_layer.pixels->GetPiece(area) : PixelPiece();
    const bool adjusts = m_layer.compositing == Compositing::Adjust || m_layer.compositing == Compositing::AdjustAtop;
    EffectTile drawn = inputs[Layer];
    for (int y = area.top(); y <= area.bottom(); ++y) {
        if (mask)
            ReadMaskRow(mask.At(left, y), mask.format, weights, width);
        else if (m_layer.maskNode)
            std::copy_n(inputs[Mask].Row(3, y), width, weights);
        else if (adjusts)
            std::fill_n(weights, width, 1.0F);

        if (!m_layer.pointwise.empty() && (y - area.top()) % PointwiseRows == 0)
            drawn = RunPointwise(output, QRect(left, y, width, PointwiseRows) & area, rows + 5 * stride);
        if (pixels)
            ReadStraightRow(pixels.At(left, y), pixels.format, layer, m_layer.opacity, width);
        else
            UnpremultiplyRow(RowAt(drawn, left, y), layer, adjusts ? 1 : m_layer.opacity, width);

        if (adjusts)
            std::transform(weights, weights + width, weights,
                [opacity = m_layer.opacity](float weight) { return weight * opacity; });
        else if (mask || m_layer.maskNode)
            MultiplyRow(layer[3], weights, width);
        BlendRow(RowAt(output, left, y), layer, weights, m_layer.mode, m_layer.compositing, left, y, width);
    }
}

} // namespace orv
