// CEditGeometry: changes of the picture's shape, which take all layers, masks, texts, guides and the selection along.
#pragma once

#include "Common/ZozuDez/Session/CDocumentWork.h"
#include "Common/ZozuDez/Session/Filtering/FilterRun.h"

namespace orv {

struct CResizeCanvasParams;

class CEditGeometry {
public:
    explicit CEditGeometry(CDocumentWork& work)
        : m_work(work)
    {
    }

    // One step, on the worker. The new area gets the colour on one layer, and is clear on others. False when nothing
    // would change.
    bool ResizeCanvasAllLayers(const CResizeCanvasParams& params);
    // The one that is being edited, or, as a text or a mask would not show the colour, the lowest with pixels.
    [[nodiscard]] static int GetColouredLayer(const DocumentState& document);

private:
    CDocumentWork& m_work;
};

// Where the filter moves a picture's points, of a reduced copy as of the real one. A filter that doesn't tell is taken
// to stretch it.
[[nodiscard]] QTransform GeometryOf(const FilterRun& run, QSize full, QSize before, QSize after);

// Runs a filter over everything in the state, which may be a reduced copy: `info` tells the real size and whether it
// is a preview. Any thread. After a failure the state means nothing.
[[nodiscard]] bool ApplyFilterToAllLayers(EditState& state, const FilterRun& run, const FilterRenderInfo& info);

} // namespace orv
