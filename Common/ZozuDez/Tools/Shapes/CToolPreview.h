// CToolPreview: shows a shape or a gradient in the selected layer while the hand still holds it.
//
// Only what is in sight is drawn, at the view's scale, once for each turn of the event loop. The layer stays as it is.
#pragma once

#include "Common/LayerEngine/CEMLayer.h"

#include <QObject>
#include <QTimer>

namespace orv {

class CDrawingTool;
class DrawingInstruction;

class CToolPreview final : public QObject {
public:
    explicit CToolPreview(CDrawingTool& tool);

    void Show(std::shared_ptr<const DrawingInstruction> instruction);
    void Hide();
    void Apply(const std::shared_ptr<const DrawingInstruction>& instruction); // for good, as one step

private:
    void Render();

    CDrawingTool& m_tool;
    std::shared_ptr<const DrawingInstruction> m_pShown;
    uint64_t m_layerId = 0;
    EditTarget m_target = EditTarget::Image;
    CDIBAndCachedVersions m_selection;
    QTimer m_rendering;
    QMetaObject::Connection m_followsView;
};

} // namespace orv
