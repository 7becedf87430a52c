#include "Common/LayerEngine/Private/Drawing/CEMLayerBlendingCache.h"

#include "Common/LayerEngine/Private/Drawing/LayerEffects.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerSettings.h"
#include "Common/PImage/Effects/CEffectCache.h"

namespace orv {

namespace {

constexpr QRect Everywhere(-20'000'000, -20'000'000, 40'000'000, 40'000'000);

// Stands for what lies below an adjustment, and tells whether that was read.
class CBelow : public CPixelEffect {
public:
    void RenderTile(const EffectTile& output, std::span<const EffectTile> /*none*/) const override
    {
        m_wasRead = true;
        if (m_node)
            RenderInto(*m_node, output.area, output);
        else
            ClearTile(output);
    }

    Node m_node;
    mutable std::atomic<bool> m_wasRead = false;
};

QRect AreaReadOf(const CPixelEffect& source, const CPixelEffect& effect, const QRect& output)
{
    QRect read = &effect == &source ? output : QRect();
    for (size_t i = 0; i < effect.Inputs().size(); ++i)
        if (const QRect needed = effect.MapOutputRectToInputRect(i, output); !needed.isEmpty())
            read |= AreaReadOf(source, *effect.Inputs()[i], needed);
    return read;
}

// The effects from `source` to `last`, if each only looks at its own pixel; else none.
std::vector<Node> PointwiseEffects(const Node& source, Node last, const QRect& probe)
{
    std::vector<Node> effects;
    for (; last != source; last = last->Inputs().front()) {
        if (last->Inputs().size() != 1 || last->MapOutputRectToInputRect(0, probe) != probe)
            return {};
        effects.insert(effects.begin(), last);
    }
    return effects;
}

QRect RoundedEdges(const QRectF& area)
{
    const QRect rounded(area.topLeft().toPoint(), area.bottomRight().toPoint() - QPoint(1, 1));
    return {rounded.topLeft(), rounded.size().expandedTo({1, 1})};
}

} // namespace

CEMLayerBlendingCache::CEMLayerBlendingCache(const Setup& setup)
    : m_setup(setup)
    , m_canvasToRendering(double(setup.output.width()) / setup.canvas.width(), 0, 0,
          -double(setup.output.height()) / setup.canvas.height(), 0, setup.output.height())
{
}

std::optional<Drawn> CEMLayerBlendingCache::Build(const DocumentState& document, const Frame& frame)
{
    m_frame = frame;
    Drawn picture;
    decltype(m_order) order;
    for (const CEMLayer& layer : document.layers)
        order.emplace_back(layer.GetId(), layer.GetProperties().clipped);
    if (order != std::exchange(m_order, order)) {
        picture.changed = Everywhere;
        std::erase_if(m_layers, [&](const auto& entry) { return document.IndexOfLayer(entry.first) < 0; });
        for (auto& [id, memory] : m_layers)
            memory.look.reset();
    }

    const int selected = document.GetSelectedLayerIndex();
    bool keepsBelow = false;
    for (int index = 0, count = 0; index < document.GetLayerCount(); index += count) {
        count = 1 + document.GetClippedLayerCount(index);
        if (index > 1 && selected >= index && selected < index + count) { // one layer is drawn as fast as it is kept
            if (std::exchange(m_layersBelowSelected, index) != index)
                m_pBelowSelected.reset();
            picture = Kept(picture, m_pBelowSelected);
            keepsBelow = true;
        }
        picture = AddLayer(picture, std::span(document.layers).subspan(size_t(index), size_t(count)), false);
    }
    if (!keepsBelow)
        m_pBelowSelected.reset();
    return m_isStopped ? std::nullopt : std::optional(picture);
}

Drawn CEMLayerBlendingCache::Kept(const Drawn& picture, std::shared_ptr<PlaneStore>& store) const
{
    if (m_frame.tilesInSight == 0)
        return picture;
    if (!store)
        store = std::make_shared<PlaneStore>();
    store->SetCapacity(m_frame.tilesInSight * 3 / 2 + 16);
    return Remembered(picture, store);
}

// The first of the group is the layer; the others are clipped to it.
Drawn CEMLayerBlendingCache::AddLayer(const Drawn& below, std::span<const CEMLayer> group, bool isClipped)
{
    const CEMLayer& layer = group.front();
    const LayerProperties& properties = layer.GetProperties();
    Memory& memory = m_layers[layer.GetId()];

    Look look{properties, layer.GetTransform(), layer.GetSize(), {}, layer.IsMaskEnabled()};
    look.properties.name.clear();
    look.properties.maskShown = false;
    if (layer.HasAttachedLayer())
        look.floating = layer.GetAttachedLayerTransform();
    const bool looksOther = std::exchange(memory.look, look) != look;
    if (looksOther)
        memory.drawn.reset();
    if (memory.learnt && !below.changed.isEmpty())
        memory.learnt->Clear();

    const QRect boundsBefore = std::exchange(memory.bounds, {});
    const float opacity = ClampProperty(float(properties.opacity) / 100, 0, 1);
    if (!properties.visible || opacity == 0)
        return {below.node, below.bounds, below.changed | boundsBefore};

    LayerOnTop top = layer.IsAdjustmentLayer() ? DrawMaskOfAdjustment(layer, memory) : DrawLayer(layer, memory);
    if (looksOther) // what is clipped to it has to know
        top.changed |= boundsBefore | top.bounds;
    if (group.size() > 1) {
        Drawn joined = Blended({}, top);
        for (size_t i = 1; i < group.size(); ++i)
            joined = AddLayer(joined, group.subspan(i, 1), true);
        top = LayerOnTop::Of(joined);
    }
    top.opacity = opacity;
    if (properties.effects.HasActiveEffect() && !layer.IsAdjustmentLayer()) {
        const auto scale = float(m_canvasToRendering.m11());
        top = LayerOnTop::Of(Kept(WithEffects(Blended({}, top), properties.effects, scale, opacity), memory.drawn));
    } else if (layer.IsTextLayer())
        top = LayerOnTop::Of(Kept(Blended({}, top), memory.drawn));

    memory.bounds = top.bounds;
    if (looksOther || (top.bounds != boundsBefore && !top.pixels)) {
        top.changed |= boundsBefore | top.bounds;
        if (memory.drawn)
            memory.drawn->Clear();
    }
    top.mode = properties.blendMode;
    if (layer.IsAdjustmentLayer()) {
        top.compositing = isClipped ? Compositing::AdjustAtop : Compositing::Adjust;
        return AddAdjustment(below, layer, memory, top);
    }
    top.compositing = isClipped ? Compositing::Atop : Compositing::Over;
    return Blended(below, top);
}

Drawn CEMLayerBlendingCache::AddAdjustment(Drawn below, const CEMLayer& layer, Memory& memory, LayerOnTop top)
{
    if (top.bounds.isEmpty())
        return Blended(below, top);
    if (!memory.learnt)
        memory.learnt = std::make_shared<CEffectCache>();
    const auto source = std::make_shared<CBelow>();
    source->m_node = below.node;
    const CAdjustmentRenderParams params{
        float(m_canvasToRendering.m11()), m_setup.canvas.width(), m_setup.canvas.height(), memory.learnt};
    const Node adjusted = layer.GetProperties().adjustment->GetAdjustmentEffect(params).ApplyTo(source);
    m_isStopped = m_isStopped || !RenderEffect(*adjusted, OutputRect(), {}, {}, m_frame.progress); // only prepares it
    if (m_isStopped)
        return below;
    memory.readsAllBelow |= source->m_wasRead;

    const QRect probe(OutputRect().center(), QSize(1, 1));
    const QRect read = AreaReadOf(*source, *adjusted, probe) | probe;
    // Where the edges of the picture hide how far it reaches, it may be any distance.
    const bool isReachKnown = OutputRect().adjusted(1, 1, -1, -1).contains(read) && !memory.readsAllBelow;
    Drawn affected{{}, {}, below.changed};
    affected.Spread(isReachKnown ? std::max(read.width(), read.height()) / 2 : Everywhere.width());
    top.changed |= affected.changed & Everywhere;

    top.pointwise = isReachKnown ? PointwiseEffects(source, adjusted, probe) : std::vector<Node>();
    if (top.pointwise.empty()) { // it reads what is below, and so does the blend
        below = Remembered(below);
        source->m_node = below.node;
        top.node
            = MakeNode({}, [adjusted](const EffectTile& output, auto) { RenderInto(*adjusted, output.area, output); });
    }
    return Blended(below, top);
}

// What is made larger or smaller by its transform is read at the nearest step above that size, so that dragging a
// corner doesn't scale it anew for every frame.
CEMLayerBlendingCache::Placement CEMLayerBlendingCache::PlacementOf(
    const CEMLayer& layer, const QTransform& canvasToRendering) const
{
    const QTransform& transform = layer.GetTransform();
    const QRectF all(QPointF(), layer.GetSize());
    if (transform.isIdentity())
        return {
            canvasToRendering, {}, RoundedEdges(canvasToRendering.mapRect(all)), false, float(canvasToRendering.m11())};

    const auto sideOf = [](int pixels, double scale, double stretch) {
        const double step = std::exp2(std::ceil(std::log2(std::clamp(stretch, 1e-6, 1e6)) - 0.01));
        return std::clamp(qRound(pixels * std::min(std::abs(scale) * step, 1.0)), 1, std::max(pixels, 1));
    };
    const QSize size(
        sideOf(layer.GetSize().width(), canvasToRendering.m11(), std::hypot(transform.m11(), transform.m12())),
        sideOf(layer.GetSize().height(), canvasToRendering.m22(), std::hypot(transform.m21(), transform.m22())));
    const QTransform fromLayer(size.width() / all.width(), 0, 0, -size.height() / all.height(), 0, size.height());
    const QTransform toRendering = fromLayer.inverted() * transform * canvasToRendering;
    const double enlarged = std::max(std::sqrt(std::abs(toRendering.determinant())), 0.01);
    return {fromLayer, toRendering, {{}, size}, true, float(canvasToRendering.m11() / enlarged)};
}

std::shared_ptr<CScaledPixels> CEMLayerBlendingCache::Scaled(
    const CEMLayer& layer, EditTarget target, PixelMemory& memory, const Placement& at) const
{
    for (ScaledMemory* scaled : {&memory.own, &memory.preview})
        scaled->tiles.SetCapacity(m_frame.tilesInSight * (at.isMoved ? 5 : 2) + 64);
    const auto pixels = std::make_shared<CScaledPixels>(layer.GetPixels(target), at.place, memory.own, m_setup.isDraft);
    const LayerPreview preview = m_frame.showsPreviews ? layer.GetPreview(target) : LayerPreview();
    const QRect covered
        = preview.covers.isEmpty() ? at.place : RoundedEdges(at.fromLayer.mapRect(QRectF(preview.covers)));
    pixels->SetPreview(std::make_unique<CScaledPixels>(preview.pixels, covered, memory.preview, m_setup.isDraft));
    return pixels;
}

void CEMLayerBlendingCache::AddMask(
    LayerOnTop& drawn, const CEMLayer& layer, int feathering, PixelMemory& memory, const Placement& at)
{
    if (!layer.IsMaskEnabled())
        return;
    const std::shared_ptr<CScaledPixels> pixels = Scaled(layer, EditTarget::Mask, memory, at);
    const Drawn mask = Blurred({MaskNode(pixels), Everywhere, pixels->GetChanged()},
        float(std::min(feathering, 1000)) * at.scale, Channels::Alpha);
    drawn.changed |= mask.changed;
    if (pixels->GetBlank() == Blank::Clear)
        drawn.bounds = {};
    else if (pixels->GetBlank() == Blank::White)
        return;
    else if (feathering <= 0 && at.place.contains(drawn.bounds))
        drawn.maskPixels = pixels;
    else
        drawn.maskNode = mask.node;
}

// With its mask, what floats on it, and its transform.
LayerOnTop CEMLayerBlendingCache::DrawLayer(const CEMLayer& layer, Memory& memory)
{
    const Placement at = PlacementOf(layer, m_canvasToRendering);
    LayerOnTop drawn;
    if (layer.IsTextLayer())
        drawn = LayerOnTop::Of(DrawText(layer.GetProperties().text, at.fromLayer));
    else {
        drawn.pixels = Scaled(layer, EditTarget::Image, memory.pixels[0], at);
        const bool isClear = drawn.pixels->GetBlank() == Blank::Clear && layer.GetImage()->HasAlpha();
        drawn.bounds = isClear ? QRect() : drawn.pixels->GetPlace();
        drawn.changed = drawn.pixels->GetChanged();
    }
    AddMask(drawn, layer, layer.GetProperties().maskFeathering, memory.pixels[1], at);
    if (!at.isMoved && !layer.HasAttachedLayer())
        return drawn;
    const Drawn whole = WithFloating(Blended({}, drawn), layer, memory, at);
    return LayerOnTop::Of(at.isMoved ? Transformed(whole, at.toRendering) : whole);
}

LayerOnTop CEMLayerBlendingCache::DrawMaskOfAdjustment(const CEMLayer& layer, Memory& memory)
{
    LayerOnTop top{.bounds = OutputRect()};
    if (!layer.IsMaskEnabled())
        return top;
    const Placement at = PlacementOf(layer, m_canvasToRendering);
    if (!at.isMoved && !layer.HasAttachedLayer()) {
        AddMask(top, layer, layer.GetProperties().maskFeathering, memory.pixels[1], at);
        return top;
    }

    // It is moved like a picture that is white where it shows.
    const Node white = MakeNode({}, [](const EffectTile& output, auto) {
        for (float* plane : output.planes)
            std::fill_n(plane, EffectTile::Stride(output.area.width()) * output.area.height(), 1.0F);
    });
    LayerOnTop shape{.node = white, .bounds = at.place};
    AddMask(shape, layer, layer.GetProperties().maskFeathering, memory.pixels[1], at);
    Drawn mask = WithFloating(Blended({}, shape), layer, memory, at);
    if (at.isMoved)
        mask = Transformed(mask, at.toRendering);
    return {.maskNode = mask.node, .bounds = mask.bounds & OutputRect(), .changed = mask.changed};
}

Drawn CEMLayerBlendingCache::WithFloating(
    const Drawn& picture, const CEMLayer& layer, Memory& memory, const Placement& at)
{
    if (!layer.HasAttachedLayer())
        return picture;
    CEMLayer floating = *layer.GetAttachedLayer();
    if (layer.IsAdjustmentLayer()) // only its alpha counts, and that is the mask
        floating.ReplacePixels(EditTarget::Image, floating.GetPixels(EditTarget::Mask));
    const Placement floatingAt = PlacementOf(floating, at.fromLayer);
    LayerOnTop drawn{.pixels = Scaled(floating, EditTarget::Image, memory.floating[0], floatingAt)};
    drawn.bounds = drawn.pixels->GetPlace();
    drawn.changed = drawn.pixels->GetChanged();
    AddMask(drawn, floating, layer.GetProperties().maskFeathering, memory.floating[1], floatingAt);
    return Blended(
        picture, floatingAt.isMoved ? LayerOnTop::Of(Transformed(Blended({}, drawn), floatingAt.toRendering)) : drawn);
}

} // namespace orv
