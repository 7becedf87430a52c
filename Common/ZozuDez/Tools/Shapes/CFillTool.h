// CFillTool: a click fills what looks like the pixel under it with the foreground colour. It works on the worker.
#pragma once

#include "Common/ZozuDez/Tools/Drawing/CDrawingTool.h"

namespace orv {

class CFillTool final : public CDrawingTool {
public:
    explicit CFillTool(CEditMgr& session)
        : CDrawingTool(session, EditToolId::Fill)
    {
    }

    bool OnLButtonDown(const ToolMouse& mouse) override;
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse&) const override;
    [[nodiscard]] QWidget* CreateOptionBar() override;
};

} // namespace orv
