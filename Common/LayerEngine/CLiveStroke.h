// CLiveStroke: a stroke on a layer's image or mask while it is being drawn.
//
// A tool takes a part of the pixels as they were before the stroke, draws on it and puts it into the layer, where it is
// seen at once through all masks, modes and adjustments. Only the touched parts are kept, to take the stroke back.
// Places are the layer's pixels, counted from the top left. For one thread.
#pragma once

#include "Common/LayerEngine/CEMLayer.h"
#include "Common/LayerEngine/CPixelSquares.h"

namespace orv {

class CEMMultiLayerManager;

class CLiveStroke {
public:
    CLiveStroke(std::shared_ptr<CEMMultiLayerManager> document, int index, EditTarget target);
    ~CLiveStroke(); // takes back what wasn't finished
    CLiveStroke(const CLiveStroke&) = delete;
    CLiveStroke& operator=(const CLiveStroke&) = delete;

    [[nodiscard]] QRect GetRect() const { return {{}, m_size}; } // empty when there is nothing to draw on
    [[nodiscard]] const QRect& GetTouchedArea() const { return m_touched; }

    // New buffers in the layer's format, for the caller to draw on. Empty without memory.
    [[nodiscard]] CDIBPtr GetOriginal(const QRect& area) const;
    [[nodiscard]] CDIBPtr GetCurrent(const QRect& area) const;

    bool Put(const CDIBPtr& patch, QPoint at);

    // The layer is as it was, and the stroke may go on: for a shape that follows the hand.
    void TakeBack();

    // The pixels stay. Returns those from before the stroke; none when nothing was drawn.
    [[nodiscard]] CPixelSquares Finish();

private:
    [[nodiscard]] int LayerIndex() const;

    std::shared_ptr<CEMMultiLayerManager> m_pDocument;
    uint64_t m_layerId = 0;
    EditTarget m_target;
    QSize m_size{0, 0};
    std::shared_ptr<const CEMLayerArchive> m_pArchive; // that the first patch ends
    QRect m_touched;
    CPixelSquares m_original;
};

} // namespace orv
