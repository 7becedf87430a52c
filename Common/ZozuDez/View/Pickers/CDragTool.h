// CDragTool: makes the picture a control of a page: it tells every press, drag, hover and turn of the wheel on it.
#pragma once

#include "Common/ZozuDez/View/CEditViewTool.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectInfo.h"

namespace orv {

struct DragToolEvent {
    enum Kind { DragStarted = 0, DragMoved = 1, DragEnded = 2, Hovered = 4, Wheel = 5, Pressed = 6, DoubleClick = 7 };

    Kind kind = Hovered;
    QPointF start, current;                 // in the view; the first is where the last press was
    QPointF startRelative, currentRelative; // 0 to 1 within the picture
    Qt::MouseButtons buttons;
    Qt::KeyboardModifiers modifiers;
    int wheelDelta = 0;
    bool isKeyADown = false; // pages may let it mean "everywhere alike"
};

class CDragTool : public CEditViewTool {
    Q_OBJECT

public:
    CDragTool();

    void SetDragThreshold(int distance) { m_threshold = distance; }
    void SetCursor(const QCursor& cursor);
    [[nodiscard]] ColourSampler& Sampler() { return m_sampler; }
    [[nodiscard]] QColor SampleAt(QPointF viewPoint) const;                     // invalid beside the picture
    void SetColor(const QColor& colour) { m_info.SetColor(GetView(), colour); } // shown beside the pointer
    void ShowColorAtCursor();
    [[nodiscard]] CDIBPtr GetLayerImage() const;

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnRButtonDown(const ToolMouse& mouse) override { return OnLButtonDown(mouse); }
    bool OnLButtonUp(const ToolMouse& mouse) override;
    bool OnRButtonUp(const ToolMouse& mouse) override;
    bool OnLButtonDblClk(const ToolMouse& mouse) override { return Report(DragToolEvent::DoubleClick, mouse); }
    bool OnRButtonDblClk(const ToolMouse& mouse) override { return OnLButtonDblClk(mouse); }
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnMouseWheel(const ToolMouse& mouse, int delta) override;
    void OnMouseLeave() override;
    void OnKillFocus() override;
    bool OnKeyDown(const QKeyEvent& event) override { return NoteKeyA(event, true); }
    bool OnKeyUp(const QKeyEvent& event) override { return NoteKeyA(event, false); }
    void Reset() override { m_info.Clear(GetView()); }
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;
    void Draw(QPainter& painter) override;

Q_SIGNALS:
    void Reported(const orv::DragToolEvent& event);
    void PointerLeft();

private:
    bool Report(DragToolEvent::Kind kind, const ToolMouse& mouse, int wheelDelta = 0); // false without a picture
    bool NoteKeyA(const QKeyEvent& event, bool isDown);                                // false: others get it too

    QCursor m_cursor;
    int m_threshold;
    bool m_isPressed = false, m_isDragging = false, m_isKeyADown = false;
    QPointF m_start;
    ToolMouse m_last;
    ColourSampler m_sampler;
    CColorSelectInfo m_info;
};

} // namespace orv
