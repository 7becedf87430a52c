// CEMLayerRenderer: draws a layered document: for the view, flattened, merged.
//
// All go the same way through the stack, so a file is what was seen. The output size is that of the whole canvas as it
// is drawn; a region is the part of it that is wanted, counted from the top left. Results have straight alpha, and are
// empty without memory and when stopped.
//
// RenderViewRegion keeps what it drew and belongs to one thread. All else may be called by any.
#pragma once

#include "Common/LayerEngine/DocumentState.h"
#include "Common/Threads/Parallel.h"

#include <atomic>

namespace orv {

class CEMMultiLayerManager;
class CViewComposite;

struct RenderRequest {
    QSize outputSize;                    // invalid: that of the canvas
    QRect region;                        // null: all
    int endIndex = -1;                   // only the layers below this one; -1: all
    PixelDepth depth = PixelDepth::Full; // 64 bits if a layer has them, else 32
    bool showPreviews = false;
};

// Needs neither a window nor a document that lives on.
[[nodiscard]] CDIBPtr FlattenDocument(
    const DocumentState& document, const RenderRequest& request = {}, const Progress& progress = {});

struct ViewFrame {
    CDIBPtr pixels; // the region, in 32 bits. The next call may draw into the same buffer
    QRect changed;  // of the output: what isn't as in the last frame of this size, after allowing for a pan
};

enum class ViewQuality {
    Sharp, // a reduced layer is the average of its pixels
    Draft, // it is made from a few of them: for a frame at half the size while the hand moves
};

class CEMLayerRenderer {
public:
    explicit CEMLayerRenderer(std::shared_ptr<CEMMultiLayerManager> document = {});
    ~CEMLayerRenderer();

    void SetLayerManager(std::shared_ptr<CEMMultiLayerManager> document);
    [[nodiscard]] const std::shared_ptr<CEMMultiLayerManager>& GetLayerManager() const { return m_pDocument; }
    [[nodiscard]] QSize GetCanvasSize() const;

    // Off: the layers as they are without the open filter.
    void SetShowPreviews(bool show) { m_showsPreviews = show; }

    // Draws only what has changed or come into sight since the last call of that quality. Above 100 %, ask for the
    // size of the canvas and stretch.
    [[nodiscard]] ViewFrame RenderViewRegion(
        QSize outputSize, const QRect& region, ViewQuality quality = ViewQuality::Sharp);
    // The same of a snapshot, for a thread that draws while the document goes on.
    [[nodiscard]] ViewFrame RenderViewRegion(
        const DocumentState& document, QSize outputSize, const QRect& region, ViewQuality quality);
    void ReleaseViewCaches();

    [[nodiscard]] CDIBPtr RenderToDIB(QSize outputSize = {}, const QRect& region = {},
        PixelDepth depth = PixelDepth::Full, int endIndex = -1, const Progress& progress = {}) const;
    [[nodiscard]] CDIBPtr RenderForSelectedLayer(int endIndex) const
    {
        return RenderToDIB({}, {}, PixelDepth::Full, endIndex);
    }
    // The layer's own image; for a text or an adjustment, what lies below it.
    [[nodiscard]] CDIBPtr GetSelectedLayerImage() const;

    // For histograms and navigators: the shorter side has 300 pixels.
    [[nodiscard]] CDIBPtr GetFlattenedPreview() const;
    [[nodiscard]] QSize GetFlattenedPreviewSize() const;

    // With its transform, without its effects, at the size of the canvas. Empty for an adjustment.
    [[nodiscard]] CDIBPtr RenderLayerAlone(int index, bool ignoreOpacity, bool ignoreMask) const;

    // An opacity that is drawn into the result becomes 100 in the document, when all went well. The pixels are for the
    // caller to store. Of an adjustment layer, MergeSubLayer answers the mask. Without an area it merges all.
    [[nodiscard]] CDIBPtr MergeSubLayer(int index, bool ignoreOpacity, bool ignoreMask, const QRect& area = {});
    [[nodiscard]] CDIBPtr MergeLayerDown(int upper, int lower, const Progress& progress = {});
    // With what lies around the canvas, for the next move. Nothing when nothing does, and for an adjustment.
    [[nodiscard]] std::optional<LayerContent> MergeAroundCanvas(int upper, int lower) const;
    [[nodiscard]] CDIBPtr RasterizeTextLayer(int index, bool withEffects) const;

private:
    [[nodiscard]] DocumentState GetState() const;

    std::shared_ptr<CEMMultiLayerManager> m_pDocument;
    std::atomic<bool> m_showsPreviews = true;
    std::array<std::unique_ptr<CViewComposite>, 2> m_views; // by quality
};

} // namespace orv
