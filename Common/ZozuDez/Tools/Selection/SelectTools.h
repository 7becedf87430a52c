// The tools that select: by rectangle, ellipse, lasso, polygon and magic wand.
//
// All replace, add or subtract as their bar or Shift and Ctrl say, and move the outline by a drag inside of it.
// They share their settings and remember them.
#pragma once

#include "Common/PImage/Filters/Selection/CMagicWandSelector.h"
#include "Common/ZozuDez/View/CSelectionGesture.h"

namespace orv {

class CEditModeToolbar;

class CSelectTool : public CSelectionGesture {
public:
    explicit CSelectTool(Shape shape);

    [[nodiscard]] QWidget* CreateOptionBar() final;

protected:
    virtual void AddOptions(CEditModeToolbar& /*bar*/) { }
};

struct CRectSelectTool final : CSelectTool {
    CRectSelectTool()
        : CSelectTool(Shape::Rectangle)
    {
    }
};

struct CEllipseSelectTool final : CSelectTool {
    CEllipseSelectTool()
        : CSelectTool(Shape::Ellipse)
    {
    }
};

struct CFreeSelectTool final : CSelectTool {
    CFreeSelectTool()
        : CSelectTool(Shape::Lasso)
    {
    }
};

// Each click sets a corner. A double click, a click on the first corner or Enter closes it; Backspace takes a corner
// back, and Escape all.
class CPolygonSelectTool final : public CSelectTool {
public:
    CPolygonSelectTool();

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    bool OnLButtonDblClk(const ToolMouse& mouse) override;
    void OnKillFocus() override;
    [[nodiscard]] bool TakesKey(const QKeyEvent& event) const override;
    bool OnKeyDown(const QKeyEvent& event) override;
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;
    void Draw(QPainter& painter) override;

    void Cancel() override;
    bool UndoOwnStep() override;
    void OnImageChanged() override { Cancel(); }

protected:
    void AddOptions(CEditModeToolbar& bar) override;
    void OnDetaching() override { Cancel(); }

private:
    [[nodiscard]] bool IsAtStart(const ToolMouse& mouse) const;
    void Close();

    QPolygonF m_corners;
    QPointF m_next; // where the pointer is
    SelectionMode m_mode = SelectionMode::New;
    bool m_showsArea;
};

class CMagicWandTool final : public CSelectTool {
public:
    struct Options {
        int threshold = 20;
        WandMode comparison = WandMode::HueAndLightness;
        bool isConnected = false;
    };

    explicit CMagicWandTool(CEditMgr& session);

    [[nodiscard]] const Options& GetOptions() const { return m_options; }
    void SetOptions(const Options& options);

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;

protected:
    void AddOptions(CEditModeToolbar& bar) override;

private:
    void SelectAt(QPoint pixel, SelectionMode mode); // on the session's worker

    CEditMgr& m_session;
    Options m_options;
    QPointF m_pressed;
};

} // namespace orv
