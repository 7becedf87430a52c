// Makes something vanish from the selected layer: what is selected, or what the smart eraser is drawn over.
#pragma once

#include "Common/ZozuDez/Tools/Brush/CAirBrushTool.h"

namespace orv {

// `area` is a mask of the picture's size. It runs on the worker, as one step; a refusal is told to the person.
void SmartFill(CEditMgr& session, const CDIBPtr& area);

class CSmartEraseTool : public CAirBrushTool {
public:
    CSmartEraseTool(CEditMgr& session, EditToolId id);

    bool OnLButtonDown(const ToolMouse& mouse) override { return !MayDraw() || CAirBrushTool::OnLButtonDown(mouse); }
    bool OnRButtonDown(const ToolMouse&) override { return false; }
    [[nodiscard]] QWidget* CreateOptionBar() override;

private:
    void Erase(const CAirbrushInstructions& stroke);
};

} // namespace orv
