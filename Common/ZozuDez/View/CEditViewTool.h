// CEditViewTool: the base of every tool that works on the picture in a CEditDIBView, of either family.
//
// The view hands it the mouse and the keys and lets it paint over the picture. Handlers answer true when they have
// taken the event; else it goes to the next tool, and at last pans or zooms. What a tool has to tell are signals of
// its own class. CDragTool is a small one to imitate.
#pragma once

#include "Common/ZozuDez/Session/IEditTool.h"

#include <QCursor>
#include <QObject>
#include <QPointF>
#include <QVariant>

#include <optional>

class QInputMethodEvent;
class QKeyEvent;
class QPainter;
class QWidget;

namespace orv {

class CEditDIBView;

struct ToolMouse {
    QPointF view, image;      // the same point; it may lie far outside of both
    Qt::MouseButtons buttons; // that are down afterwards
    Qt::KeyboardModifiers modifiers;

    [[nodiscard]] QPoint Pixel() const; // that holds the point
    [[nodiscard]] bool HasShift() const { return modifiers & Qt::ShiftModifier; }
    [[nodiscard]] bool HasControl() const { return modifiers & Qt::ControlModifier; }
    [[nodiscard]] bool HasAlt() const { return modifiers & Qt::AltModifier; }
};

class CEditViewTool
    : public QObject
    , public IEditTool {
    Q_OBJECT

public:
    ~CEditViewTool() override;

    void SetView(CEditDIBView* view); // by CEditDIBView::SetTool
    [[nodiscard]] CEditDIBView* GetView() const { return m_pView; }

    // 0: it gets no input, but still paints. Other values mean what the tool says.
    virtual void SetMode(int /*mode*/) { }
    [[nodiscard]] virtual int GetMode() const { return -1; }

    // A tool that takes a press gets every move, none of them merged, until that button is up.
    virtual bool OnLButtonDown(const ToolMouse&) { return false; }
    virtual bool OnLButtonUp(const ToolMouse&) { return false; }
    virtual bool OnRButtonDown(const ToolMouse&) { return false; }
    virtual bool OnRButtonUp(const ToolMouse&) { return false; }
    virtual bool OnMButtonUp(const ToolMouse&) { return false; }
    // In the place of the second press, which comes after all when they aren't taken.
    virtual bool OnLButtonDblClk(const ToolMouse&) { return false; }
    virtual bool OnRButtonDblClk(const ToolMouse&) { return false; }
    virtual bool OnMouseMove(const ToolMouse&) { return false; }
    virtual bool OnMouseWheel(const ToolMouse&, int /*delta*/) { return false; } // 120 for a notch away from the hand
    virtual void OnMouseLeave() { }
    // The release won't come: the focus has gone, or the tool is taken from its view.
    virtual void OnKillFocus() { }
    virtual void Reset() { } // the mouse moves, but not for this tool: hide what follows it

    // Nothing: the view's own. Asked after every event; UpdateCursor asks at other times.
    [[nodiscard]] virtual std::optional<QCursor> GetCursor(const ToolMouse&) const { return {}; }
    [[nodiscard]] virtual bool HasHandleAt(const ToolMouse&) const { return false; } // it beats a guide
    // While its button is held at the view's edge, the picture scrolls and moves keep coming.
    [[nodiscard]] virtual bool WantsAutoScroll() const { return false; }

    // TakesKey: this one is the tool's even where it is a shortcut of the window.
    [[nodiscard]] virtual bool TakesKey(const QKeyEvent&) const { return false; }
    virtual bool OnKeyDown(const QKeyEvent&) { return false; }
    virtual bool OnKeyUp(const QKeyEvent&) { return false; }
    // For a tool that has set Qt::WA_InputMethodEnabled on its view.
    virtual bool OnInputMethod(const QInputMethodEvent&) { return false; }
    [[nodiscard]] virtual QVariant QueryInputMethod(Qt::InputMethodQuery) const { return {}; }

    // Over picture, selection and grid, in the view's units and antialiased. ToolPainting.h has frames and handles.
    virtual void Draw(QPainter&) { }

    // A CEditModeToolbar for the bar above the picture, which owns it and deletes it before the tool goes.
    [[nodiscard]] virtual QWidget* CreateOptionBar() { return nullptr; }

protected:
    // It has a view now; it is about to lose it. A tool that is deleted in its view doesn't get the second.
    virtual void OnAttached() { }
    virtual void OnDetaching() { }
    void Redraw() const; // the overlays of the whole view
    void UpdateCursor() const;

private:
    CEditDIBView* m_pView = nullptr;
};

} // namespace orv
