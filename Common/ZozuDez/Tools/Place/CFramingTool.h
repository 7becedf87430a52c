// CFramingTool: what the move tool and the canvas tool share: a frame whose changes wait for Enter or Escape, arrow
// keys that nudge it, and the first part of their bars.
#pragma once

#include "Common/ZozuDez/Tools/Place/CObjectManipulator.h"

namespace orv {

class CEditModeToolbar;

class CFramingTool : public CEditViewTool {
    Q_OBJECT

public:
    void Nudge(QPointF way);
    void SetKeepProportions(bool keep);
    void SetShowGrid(bool show);

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    bool OnLButtonDblClk(const ToolMouse& mouse) override;
    void OnKillFocus() override;
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;
    [[nodiscard]] bool HasHandleAt(const ToolMouse& mouse) const override
    {
        return m_frame && m_frame->HasHandleAt(mouse.view);
    }
    [[nodiscard]] bool WantsAutoScroll() const override { return true; }
    [[nodiscard]] bool TakesKey(const QKeyEvent& event) const override;
    bool OnKeyDown(const QKeyEvent& event) override;
    bool UndoOwnStep() override;

Q_SIGNALS:
    void FrameChanged(); // or whether a change is pending

protected:
    // `settings` names the key under which the bar is remembered.
    CFramingTool(CEditMgr& session, QString settings, bool keepsProportions);

    virtual void FollowDocument() = 0; // sets the frame, unless a change is pending
    virtual void OnFrameMoved() = 0;
    void Announce();
    [[nodiscard]] CEditModeToolbar* MakeBar();

    CEditMgr& m_session;
    std::optional<CObjectManipulator> m_frame; // nothing: there is nothing to take hold of
    const QString m_settings;
    bool m_keepsProportions, m_showsGrid;
};

// The two buttons with which a bar begins whose tool has changes pending. Call the answer when that may have changed.
[[nodiscard]] std::function<void()> AddCommitButtons(CEditModeToolbar& bar, IEditTool& tool);

} // namespace orv
