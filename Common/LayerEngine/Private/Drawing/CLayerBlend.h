// CLayerBlend: the node that lays one layer on what is below it.
#pragma once

#include "Common/LayerEngine/Private/Drawing/BlendRows.h"
#include "Common/LayerEngine/Private/Drawing/Nodes.h"

namespace orv {

// Of the three kinds of colours one is given, of the two kinds of mask at most one. Buffers are read a row at a time,
// which is much faster than a node of their own.
struct LayerOnTop {
    std::shared_ptr<const CScaledPixels> pixels;
    Node node;
    std::vector<Node> pointwise; // effects that are run on a copy of what is below, one after the other

    std::shared_ptr<const CScaledPixels> maskPixels; // they lie wherever the layer does
    Node maskNode;

    QRect bounds, changed;
    float opacity = 1;
    BlendMode mode = BlendMode::Normal;
    Compositing compositing = Compositing::Over;

    [[nodiscard]] static LayerOnTop Of(const Drawn& picture)
    {
        return {.node = picture.node, .bounds = picture.node ? picture.bounds : QRect(), .changed = picture.changed};
    }
};

[[nodiscard]] Drawn Blended(const Drawn& below, const LayerOnTop& layer);

class CLayerBlend : public CPixelEffect {
public:
    CLayerBlend(Node below, LayerOnTop layer);

    [[nodiscard]] QRect MapOutputRectToInputRect(size_t input, const QRect& output) const override;
    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    enum Input { Below, Layer, Mask };

    [[nodiscard]] bool HidesAllBelow(const QRect& area) const;
    [[nodiscard]] EffectTile RunPointwise(const EffectTile& below, const QRect& area, float* memory) const;

    LayerOnTop m_layer;
    bool m_hasBelow;
};

} // namespace orv
