// CSelectionBrushTool: a brush that selects, as strongly as its options say; the right button takes away.
#pragma once

#include "Common/ZozuDez/Tools/Brush/CAirBrushTool.h"

namespace orv {

class CSelectionBrushTool final : public CAirBrushTool {
public:
    explicit CSelectionBrushTool(CEditMgr& session)
        : CAirBrushTool(session, EditToolId::SelectionBrush)
    {
    }

    [[nodiscard]] QWidget* CreateOptionBar() override;

private:
    class CSelectionTarget;

    [[nodiscard]] std::unique_ptr<Target> OpenTarget() override;
    [[nodiscard]] ColorRef GetStrokeColour(Qt::MouseButton button) const override;
};

} // namespace orv
