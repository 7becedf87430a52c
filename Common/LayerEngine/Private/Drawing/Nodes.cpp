#include "Common/LayerEngine/Private/Drawing/Nodes.h"

#include "Common/LayerEngine/Private/Drawing/BlendRows.h"
#include "Common/LayerEngine/Private/Drawing/TileMemory.h"
#include "Common/LayerEngine/Private/Vectors.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/LayerEngine/Text/CTextLayout.h"

namespace orv {

namespace {

class CFunctionNode : public CPixelEffect {
public:
    CFunctionNode(TileFunction render, AreaFunction needs)
        : m_render(std::move(render))
        , m_needs(std::move(needs))
    {
    }

    [[nodiscard]] QRect MapOutputRectToInputRect(size_t /*input*/, const QRect& output) const override
    {
        return m_needs ? m_needs(output) : output;
    }
    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override
    {
        m_render(output, inputs);
    }

private:
    TileFunction m_render;
    AreaFunction m_needs;
};

void CopyTile(const EffectTile& from, const EffectTile& to, const QRect& area, Channels channels)
{
    for (int plane = int(channels); plane < 4; ++plane)
        for (int y = area.top(); y <= area.bottom(); ++y)
            std::copy_n(from.Row(plane, y) + (area.left() - from.area.left()), area.width(),
                to.Row(plane, y) + (area.left() - to.area.left()));
}

// Whole pixels around it, and never so far out that sums of places overflow.
QRect Around(const QRectF& area)
{
    return area.isEmpty() ? QRect() : (area & QRectF(-1e7, -1e7, 2e7, 2e7)).toAlignedRect().adjusted(-1, -1, 1, 1);
}

int FloorDivide(int value, int by)
{
    return (value - (value % by + by) % by) / by;
}

// to[x] = the sum of the weighted neighbours `step` apart; `from` has them on both sides.
ORV_INLINE void WeighNeighbours(
    const float* __restrict from, ptrdiff_t step, float* __restrict to, int count, std::span<const float> weights)
{
    for (int x = 0; x < count; ++x)
        to[x] = from[x] * weights[0];
    for (size_t k = 1; k < weights.size(); ++k) {
        const float *before = from - ptrdiff_t(k) * step, *after = from + ptrdiff_t(k) * step, weight = weights[k];
        for (int x = 0; x < count; ++x)
            to[x] += (before[x] + after[x]) * weight;
    }
}

Drawn BlurredDirectly(Drawn picture, float deviation, Channels channels)
{
    const int reach = int(std::ceil(3.2F * deviation));
    std::vector<float> weights{1};
    for (int i = 1; i <= reach; ++i)
        weights.push_back(std::exp(-float(i * i) / (2 * deviation * deviation)));
    const float sum = 2 * std::accumulate(weights.begin(), weights.end(), 0.0F) - 1;
    for (float& weight : weights)
        weight /= sum;

    const auto blur = [=](const EffectTile& output, std::span<const EffectTile> inputs) {
        const int width = inputs[0].area.width();
        std::vector<float> columns(size_t(width), 0.0F);
        for (int plane = int(channels); plane < 4; ++plane)
            for (int y = output.area.top(); y <= output.area.bottom(); ++y) {
                RunWide<WeighNeighbours>(
                    inputs[0].Row(plane, y), EffectTile::Stride(width), columns.data(), width, weights);
                RunWide<WeighNeighbours>(
                    &columns[size_t(reach)], 1, output.Row(plane, y), output.area.width(), weights);
            }
    };
    picture.node = MakeNode({picture.node}, blur, WithNeighbours(reach));
    picture.Spread(reach);
    return picture;
}

Node ReducedBy(const Node& node, int step, Channels channels)
{
    const auto average = [=](const EffectTile& output, std::span<const EffectTile> inputs) {
        std::vector<float> sums;
        for (int plane = int(channels); plane < 4; ++plane)
            for (int y = output.area.top(); y <= output.area.bottom(); ++y) {
                sums.assign(size_t(inputs[0].area.width()), 0);
                for (int row = y * step; row < (y + 1) * step; ++row)
                    std::transform(sums.begin(), sums.end(), inputs[0].Row(plane, row), sums.begin(), std::plus());
                for (int x = 0; x < output.area.width(); ++x)
                    output.Row(plane, y)[x]
                        = std::accumulate(sums.begin() + x * step, sums.begin() + (x + 1) * step, 0.0F)
                        / float(step * step);
            }
    };
    return MakeNode(
        {node}, average, [=](const QRect& area) { return QRect(area.topLeft() * step, area.size() * step); });
}

// By a cubic B-spline: outlines are cut from the faint edge of a blur, where straight pieces would show.
Node EnlargedBy(const Node& node, int step, Channels channels)
{
    struct Taps {
        int first;
        std::array<float, 4> weights;
    };
    const auto tapsAt = [step](int place) {
        const int below = FloorDivide(place - step / 2, step);
        const float t = (float(place - step / 2 - below * step) + 0.5F) / float(step), u = 1 - t;
        return Taps{
            below - 1, {u * u * u / 6, (3 * t * t * (t - 2) + 4) / 6, (3 * u * u * (u - 2) + 4) / 6, t * t * t / 6}};
    };
    const auto enlarge = [=](const EffectTile& output, std::span<const EffectTile> inputs) {
        const EffectTile& input = inputs[0];
        const auto width = size_t(output.area.width());
        std::vector<Taps> columns;
        for (int x = output.area.left(); x <= output.area.right(); ++x)
            columns.push_back(tapsAt(x));
        std::vector<float> wide(width * size_t(input.area.height()));
        for (int plane = int(channels); plane < 4; ++plane) {
            float* to = wide.data();
            for (int y = input.area.top(); y <= input.area.bottom(); ++y)
                for (const auto& [first, weights] : columns)
                    *to++ = std::inner_product(
                        weights.begin(), weights.end(), input.Row(plane, y) + (first - input.area.left()), 0.0F);
            for (int y = output.area.top(); y <= output.area.bottom(); ++y) {
                const auto [first, weights] = tapsAt(y);
                const float* __restrict from = &wide[size_t(first - input.area.top()) * width];
                float* __restrict row = output.Row(plane, y);
                for (size_t x = 0; x < width; ++x)
                    row[x] = from[x] * weights[0] + from[x + width] * weights[1] + from[x + 2 * width] * weights[2]
                        + from[x + 3 * width] * weights[3];
            }
        }
    };
    return MakeNode({node}, enlarge, [=](const QRect& area) {
        return QRect(QPoint(tapsAt(area.left()).first, tapsAt(area.top()).first),
            QPoint(tapsAt(area.right()).first + 3, tapsAt(area.bottom()).first + 3));
    });
}

} // namespace

void Drawn::Spread(int pixels)
{
    for (QRect* area : {&bounds, &changed})
        if (!area->isEmpty())
            area->adjust(-pixels, -pixels, pixels, pixels);
}

void ClearTile(const EffectTile& tile, Channels channels)
{
    for (int plane = int(channels); plane < 4; ++plane)
        std::fill_n(tile.planes[size_t(plane)], EffectTile::Stride(tile.area.width()) * tile.area.height(), 0.0F);
}

Node MakeNode(const std::vector<Node>& inputs, TileFunction render, AreaFunction needs)
{
    const Node node = std::make_shared<CFunctionNode>(std::move(render), std::move(needs));
    for (size_t i = 0; i < inputs.size(); ++i)
        node->SetInput(i, inputs[i]);
    return node;
}

AreaFunction WithNeighbours(int reach)
{
    return [reach](const QRect& area) { return area.adjusted(-reach, -reach, reach, reach); };
}

void RenderInto(const CPixelEffect& node, const QRect& area, const EffectTile& output)
{
    (void)RenderPrepared(
        node, area, [&](const EffectTile& tile) { CopyTile(tile, output, tile.area, Channels::All); }, {});
}

Node MaskNode(std::shared_ptr<const CScaledPixels> mask)
{
    return MakeNode({}, [mask](const EffectTile& output, std::span<const EffectTile>) {
        const QRect &area = output.area, &place = mask->GetPlace();
        const auto nearest = [&](QPoint point) {
            return QPoint(
                std::clamp(point.x(), place.left(), place.right()), std::clamp(point.y(), place.top(), place.bottom()));
        };
        const QRect inside(nearest(area.topLeft()), nearest(area.bottomRight()));
        const PixelPiece piece = mask->GetPiece(inside);
        const int first = std::clamp(inside.left() - area.left(), 0, area.width() - 1), end = first + inside.width();
        for (int y = area.top(); y <= area.bottom(); ++y) {
            float* row = output.Row(3, y);
            ReadMaskRow(piece.At(inside.left(), nearest({0, y}).y()), piece.format, row + first, inside.width());
            std::fill(row, row + first, row[first]);
            std::fill(row + end, row + area.width(), row[end - 1]);
            for (int plane = 0; plane < 3; ++plane)
                std::copy_n(row, area.width(), output.Row(plane, y));
        }
    });
}

Drawn DrawText(std::shared_ptr<const CTextLayerSettings> text, const QTransform& toRendering)
{
    const QTransform transform = text->GetTransform() * toRendering;
    const auto draw = [text, transform](const EffectTile& output, std::span<const EffectTile>) {
        QImage image(output.area.size(), QImage::Format_ARGB32_Premultiplied);
        if (image.isNull())
            throw std::bad_alloc();
        image.fill(0);
        QPainter painter(&image);
        painter.setTransform(transform * QTransform::fromTranslate(-output.area.x(), -output.area.y()));
        text->GetLayout().Draw(painter);
        painter.end();
        for (int line = 0; line < image.height(); ++line) {
            const int y = output.area.top() + line;
            ReadStraightRow(image.constScanLine(line), FormatBGRA32, // as they are, which is premultiplied
                {output.Row(0, y), output.Row(1, y), output.Row(2, y), output.Row(3, y)}, 1, image.width());
        }
    };
    return {MakeNode({}, draw), Around(transform.mapRect(text->GetLayout().GetInkBounds())), {}};
}

Drawn Transformed(const Drawn& picture, const QTransform& transform)
{
    const auto moved = [&](const QRect& area) {
        return area.isEmpty() ? area : Around(transform.mapRect(QRectF(area).adjusted(-1, -1, 1, 1)));
    };
    if (!picture.node || !transform.isInvertible())
        return {{}, {}, moved(picture.changed)};

    const QTransform back = transform.inverted();
    const auto sample = [back](const EffectTile& output, std::span<const EffectTile> inputs) {
        const EffectTile& input = inputs[0];
        // The input may be the output's own memory.
        const ptrdiff_t stride = input.area.width() + 2, planeSize = stride * (input.area.height() + 2);
        std::vector<float> framed(size_t(planeSize) * 4); // with a see-through pixel all round
        for (int plane = 0; plane < 4; ++plane)
            for (int line = 0; line < input.area.height(); ++line)
                std::copy_n(input.Row(plane, input.area.top() + line), input.area.width(),
                    &framed[size_t(plane * planeSize + (line + 1) * stride + 1)]);
        ClearTile(output);
        for (int y = output.area.top(); y <= output.area.bottom() && !input.area.isEmpty(); ++y) {
            const RowPlanes to{output.Row(0, y), output.Row(1, y), output.Row(2, y), output.Row(3, y)};
            const QPointF start
                = back.map(QPointF(output.area.left() + 0.5, y + 0.5)) - input.area.topLeft() + QPointF(0.5, 0.5);
            for (int x = 0; x < output.area.width(); ++x) {
                const double fromX = start.x() + x * back.m11(), fromY = start.y() + x * back.m12();
                if (!(fromX >= 0 && fromY >= 0 && fromX < input.area.width() + 1 && fromY < input.area.height() + 1))
                    continue;
                const auto across = float(fromX - int(fromX)), up = float(fromY - int(fromY));
                const float* from = &framed[size_t(int(fromY) * stride + int(fromX))];
                for (size_t plane = 0; plane < 4; ++plane, from += planeSize) {
                    const float lower = from[0] + (from[1] - from[0]) * across;
                    to[plane][x] = lower + (from[stride] + (from[stride + 1] - from[stride]) * across - lower) * up;
                }
            }
        }
    };
    const auto needs
        = [back, bounds = picture.bounds](const QRect& area) { return Around(back.mapRect(QRectF(area))) & bounds; };
    return {MakeNode({picture.node}, sample, needs), moved(picture.bounds), moved(picture.changed)};
}

Drawn Remembered(const Drawn& picture, std::shared_ptr<PlaneStore> store, Channels channels)
{
    if (!store)
        store = std::make_shared<PlaneStore>();
    store->Drop(picture.changed);
    if (!picture.node)
        return picture;

    const auto recall = [picture, store, channels](const EffectTile& output, std::span<const EffectTile>) {
        const QRect wanted = output.area & picture.bounds;
        if (wanted != output.area)
            ClearTile(output, channels);
        for (const QRect& area : TilesOf(wanted, store->GetTileSize())) {
            const int planeSize = EffectTile::Stride(area.width()) * area.height();
            const auto tileIn = [&](void* memory) {
                EffectTile tile{area, {}};
                for (int plane = int(channels); plane < 4; ++plane)
                    tile.planes[size_t(plane)] = static_cast<float*>(memory) + (plane - int(channels)) * planeSize;
                return tile;
            };
            const auto memory = store->Get(area, [&] {
                const std::shared_ptr<void> made
                    = AllocateTile(size_t(planeSize * (4 - int(channels))) * sizeof(float));
                const auto keep
                    = [&](const EffectTile& tile) { CopyTile(tile, tileIn(made.get()), tile.area, channels); };
                (void)RenderPrepared(*picture.node, area, keep, {});
                return made;
            });
            CopyTile(tileIn(memory.get()), output, area & wanted, channels);
        }
    };
    return {MakeNode({}, recall), picture.bounds, picture.changed};
}

Drawn Blurred(const Drawn& picture, float deviation, Channels channels)
{
    constexpr float mostDirect = 3;
    if (!picture.node || !(deviation > 0.2F))
        return picture;
    if (deviation <= mostDirect)
        return BlurredDirectly(picture, deviation, channels);

    int step = 2;
    while (deviation / float(step) > mostDirect)
        step *= 2;
    const int side = std::clamp(512 / step, 1, 4); // what it is made of has to fit into memory
    const auto store = std::make_shared<PlaneStore>((LayerTileSize / step).expandedTo({side, side}));
    store->SetCapacity(1024);
    const Drawn reduced{ReducedBy(picture.node, step, channels),
        Around(QTransform::fromScale(1.0 / step, 1.0 / step).mapRect(QRectF(picture.bounds))), {}};
    // Reducing and enlarging blur too.
    const float left = std::sqrt(deviation * deviation / float(step * step) - 5.0F / 12);
    Drawn result = picture;
    result.node
        = EnlargedBy(BlurredDirectly(Remembered(reduced, store, channels), left, channels).node, step, channels);
    result.Spread((int(std::ceil(3.2F * left)) + 3) * step);
    return result;
}

} // namespace orv
