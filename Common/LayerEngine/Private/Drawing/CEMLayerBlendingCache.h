// CEMLayerBlendingCache: the one walk through a stack of layers, and what it keeps for the next.
//
// Build makes a graph of the document and finds what differs from the document it saw last. Kept are each layer at the
// scale of the rendering, texts and effects as they were drawn, and all that lies below the selected layer; each by
// tiles, of which those go that a change touches. No buffer of a layer is held between two renderings.
#pragma once

#include "Common/LayerEngine/DocumentState.h"
#include "Common/LayerEngine/Private/Drawing/CLayerBlend.h"

namespace orv {

class CEffectCache;

class CEMLayerBlendingCache {
public:
    struct Setup {
        QSize canvas, output;
        bool isDraft = false;
        bool operator==(const Setup&) const = default;
    };
    struct Frame {
        bool showsPreviews = false;
        size_t tilesInSight = 0; // 0: there will be no next rendering
        Progress progress;
    };

    explicit CEMLayerBlendingCache(const Setup& setup);
    [[nodiscard]] const Setup& GetSetup() const { return m_setup; }

    // The graph must be gone before the next call. Nothing when stopped. After that, and after std::bad_alloc, the
    // object is of no more use.
    [[nodiscard]] std::optional<Drawn> Build(const DocumentState& document, const Frame& frame);

private:
    struct Look { // all of a layer that shows, but its pixels
        LayerProperties properties;
        QTransform transform;
        QSize size;
        std::optional<QTransform> floating;
        bool isMasked = false;
        bool operator==(const Look&) const = default;
    };
    struct PixelMemory {
        ScaledMemory own, preview;
    };
    struct Memory {
        std::optional<Look> look;
        QRect bounds;                                // of all that it drew
        std::array<PixelMemory, 2> pixels, floating; // by EditTarget
        std::shared_ptr<PlaneStore> drawn;
        std::shared_ptr<CEffectCache> learnt; // by an adjustment, about all that lies below it
        bool readsAllBelow = false;
    };
    // Where a layer's pixels lie before its transform, and how they get from there into the rendering.
    struct Placement {
        QTransform fromLayer, toRendering;
        QRect place;
        bool isMoved = false;
        float scale = 1; // of lengths, so that a soft edge is as wide in the picture wherever the layer goes
    };

    [[nodiscard]] Drawn AddLayer(const Drawn& below, std::span<const CEMLayer> group, bool isClipped);
    [[nodiscard]] Drawn AddAdjustment(Drawn below, const CEMLayer& layer, Memory& memory, LayerOnTop top);
    [[nodiscard]] LayerOnTop DrawLayer(const CEMLayer& layer, Memory& memory);
    [[nodiscard]] LayerOnTop DrawMaskOfAdjustment(const CEMLayer& layer, Memory& memory);
    [[nodiscard]] Drawn WithFloating(const Drawn& picture, const CEMLayer& layer, Memory& memory, const Placement& at);
    void AddMask(LayerOnTop& drawn, const CEMLayer& layer, int feathering, PixelMemory& memory, const Placement& at);
    [[nodiscard]] std::shared_ptr<CScaledPixels> Scaled(
        const CEMLayer& layer, EditTarget target, PixelMemory& memory, const Placement& at) const;
    [[nodiscard]] Placement PlacementOf(const CEMLayer& layer, const QTransform& canvasToRendering) const;
    [[nodiscard]] Drawn Kept(const Drawn& picture, std::shared_ptr<PlaneStore>& store) const;
    [[nodiscard]] QRect OutputRect() const { return {{}, m_setup.output}; }

    Setup m_setup;
    QTransform m_canvasToRendering;
    Frame m_frame;
    bool m_isStopped = false;

    std::vector<std::pair<uint64_t, bool>> m_order; // ids, and whether they are clipped
    std::map<uint64_t, Memory> m_layers;
    std::shared_ptr<PlaneStore> m_pBelowSelected;
    int m_layersBelowSelected = 0;
};

} // namespace orv
