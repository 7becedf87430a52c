// CSelectionGesture: a tool that selects by dragging a rectangle, an ellipse or a lasso, and moves the outline.
//
// Shift adds and Ctrl subtracts. With a session each gesture is a step; without, the view gets the new selection.
#pragma once

#include "Common/LayerEngine/CSelection.h"
#include "Common/ZozuDez/View/CEditViewTool.h"

#include <QPolygonF>

namespace orv {

class CSelectionGesture : public CEditViewTool {
    Q_OBJECT

public:
    enum class Shape { Rectangle, Ellipse, Lasso };
    explicit CSelectionGesture(Shape shape);

    void SetShape(Shape shape);
    void SetSelectionCombineMode(SelectionMode mode) { m_combineMode = mode; } // unless a key says otherwise
    [[nodiscard]] SelectionMode GetSelectionCombineMode() const { return m_combineMode; }

    bool OnLButtonDown(const ToolMouse& mouse) override;
    bool OnMouseMove(const ToolMouse& mouse) override;
    bool OnLButtonUp(const ToolMouse& mouse) override;
    void OnKillFocus() override { Cancel(); }
    void Cancel() override;
    [[nodiscard]] bool TakesKey(const QKeyEvent& event) const override;
    bool OnKeyDown(const QKeyEvent& event) override;
    [[nodiscard]] bool WantsAutoScroll() const override { return m_shape != Shape::Lasso || m_state == State::Moving; }
    [[nodiscard]] std::optional<QCursor> GetCursor(const ToolMouse& mouse) const override;
    void Draw(QPainter& painter) override;

Q_SIGNALS:
    void SelectionMade(const std::shared_ptr<const orv::CSelection>& selection); // it may be empty

protected:
    [[nodiscard]] SelectionMode ModeOf(const ToolMouse& mouse) const;
    [[nodiscard]] bool GrabsOutline(const ToolMouse& mouse) const;
    [[nodiscard]] bool IsMovingOutline() const { return m_state == State::Moving; }
    [[nodiscard]] std::shared_ptr<CSelection> StartSelection(SelectionMode mode) const; // empty, or a copy
    void Deliver(const std::shared_ptr<const CSelection>& selection);

private:
    enum class State { Idle, Pressed, Drawing, Moving };

    [[nodiscard]] QPoint Offset(const ToolMouse& mouse) const;
    [[nodiscard]] std::shared_ptr<CSelection> MakeSelection(const ToolMouse& mouse) const;

    Shape m_shape;
    SelectionMode m_combineMode = SelectionMode::New, m_modeAtPress = SelectionMode::New;
    State m_state = State::Idle;
    ToolMouse m_press;
    QPolygonF m_points; // of the picture: two corners, or the lasso
};

} // namespace orv
