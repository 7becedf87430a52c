// CDMMultiRedEyeTool: the circles that mark red eyes. A press beside them asks for a new one; they can be dragged.
//
// A mark is the square around its circle, in fractions of the picture from the top left. What the marks mean is their
// page's, which gives a new one its square while it hears MarkAdded, so that the same press drags it.
#pragma once

#include "Common/ZozuDez/View/CEditViewTool.h"

#include <QRectF>

#include <vector>

namespace orv {

class CDMMultiRedEyeTool : public CEditViewTool {
    Q_OBJECT

public:
    // Silent. After the first the last one is selected.
    void SetMarkRects(std::vector<QRectF> marks);
    void SetMarkRect(const QRectF& mark, int index);
    void DeleteAllMarks() { SetMarkRects({}); }
    void SelectMark(int index);
    void SetMarksVisible(bool visible);
    [[nodiscard]] const std::vector<QRectF>& GetMarkRects() const { return m_marks; }
    [[nodiscard]] int GetSelected() const { return m_selected; } // -1: there is none

    bool DeleteSelected(); // as the Delete key

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    bool OnMouseWheel(const ToolMouse& mouse, int delta) override;
    void OnKillFocus() override;
    [[nodiscard]] bool TakesKey(const QKeyEvent& event) const override;
    bool OnKeyDown(const QKeyEvent& event) override { return TakesKey(event) && DeleteSelected(); }
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;
    void Draw(QPainter& painter) override;

Q_SIGNALS:
    void MarkAdded(int index, QPointF centre);
    void MarkSelected(int index);
    void MarkMoved(int index, QPointF centre); // at every move of a drag
    void DragEnded();
    void MarkDeleted(int index);
    void WheelTurned(int delta); // for the size of the selected one; 120 is a notch

private:
    [[nodiscard]] QTransform ToView() const;
    [[nodiscard]] int HitTest(QPointF viewPoint) const;

    std::vector<QRectF> m_marks;
    int m_selected = -1;
    bool m_areVisible = true;
    struct Drag {
        QPointF pressed, centre; // in the view; of the mark
        bool hasMoved = false;
    };
    std::optional<Drag> m_drag;
};

} // namespace orv
