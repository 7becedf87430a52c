#include "Common/ZozuDez/Tools/View/CDMMultiRedEyeTool.h"

#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QKeyEvent>
#include <QPainter>
#include <QPainterPath>

namespace orv {

void CDMMultiRedEyeTool::SetMarkRects(std::vector<QRectF> marks)
{
    const bool areTheSame = m_drag && marks.size() == m_marks.size(); // the page answers a move
    m_marks = std::move(marks);
    SelectMark(areTheSame ? m_selected : int(m_marks.size()) - 1);
}

void CDMMultiRedEyeTool::SetMarkRect(const QRectF& mark, int index)
{
    if (index >= 0 && size_t(index) < m_marks.size())
        m_marks[size_t(index)] = mark;
    Redraw();
}

void CDMMultiRedEyeTool::SelectMark(int index)
{
    m_selected = std::clamp(index, -1, int(m_marks.size()) - 1);
    Redraw();
}

void CDMMultiRedEyeTool::SetMarksVisible(bool visible)
{
    m_areVisible = visible;
    Redraw();
}

bool CDMMultiRedEyeTool::DeleteSelected()
{
    const int index = m_selected;
    if (index < 0)
        return false;
    m_drag.reset();
    m_marks.erase(m_marks.begin() + index);
    SelectMark(int(m_marks.size()) - 1);
    Q_EMIT MarkDeleted(index);
    if (m_selected >= 0)
        Q_EMIT MarkSelected(m_selected);
    return true;
}

QTransform CDMMultiRedEyeTool::ToView() const
{
    const QSize size = GetView()->GetImageSize();
    return QTransform::fromScale(size.width(), size.height()) * GetView()->GetViewTransform();
}

int CDMMultiRedEyeTool::HitTest(QPointF viewPoint) const
{
    const auto hit = std::ranges::find_if(m_marks, [&](const QRectF& mark) {
        return !mark.isEmpty() && ToView().mapRect(mark).adjusted(-2, -2, 2, 2).contains(viewPoint);
    });
    return hit == m_marks.end() ? -1 : int(hit - m_marks.begin());
}

bool CDMMultiRedEyeTool::OnLButtonDown(const ToolMouse& mouse)
{
    if (const int hit = HitTest(mouse.view); hit >= 0) {
        SelectMark(hit);
        Q_EMIT MarkSelected(hit);
    } else if (GetView()->GetImageRect().contains(mouse.Pixel())) {
        const QPointF centre = ToView().inverted().map(mouse.view);
        m_marks.emplace_back(centre, centre);
        SelectMark(int(m_marks.size()) - 1);
        Q_EMIT MarkAdded(m_selected, centre);
    } else
        return false;
    if (m_selected >= 0)
        m_drag = Drag{mouse.view, m_marks[size_t(m_selected)].center()};
    return true;
}

bool CDMMultiRedEyeTool::OnMouseMove(const ToolMouse& mouse)
{
    if (!m_drag || m_selected < 0)
        return false;
    m_drag->hasMoved |= (mouse.view - m_drag->pressed).manhattanLength() > 3;
    if (!m_drag->hasMoved)
        return true;
    const QPointF wanted = ToView().inverted().map(ToView().map(m_drag->centre) + mouse.view - m_drag->pressed);
    const QPointF centre(std::clamp(wanted.x(), 0.0, 1.0), std::clamp(wanted.y(), 0.0, 1.0));
    m_marks[size_t(m_selected)].moveCenter(centre);
    Redraw();
    Q_EMIT MarkMoved(m_selected, centre);
    return true;
}

bool CDMMultiRedEyeTool::OnLButtonUp(const ToolMouse& /*mouse*/)
{
    OnKillFocus();
    return true;
}

void CDMMultiRedEyeTool::OnKillFocus()
{
    if (const std::optional<Drag> drag = std::exchange(m_drag, {}); drag && drag->hasMoved)
        Q_EMIT DragEnded();
}

bool CDMMultiRedEyeTool::OnMouseWheel(const ToolMouse& mouse, int delta)
{
    if (m_selected < 0 || mouse.HasControl()) // then it zooms
        return false;
    Q_EMIT WheelTurned(delta);
    return true;
}

bool CDMMultiRedEyeTool::TakesKey(const QKeyEvent& event) const
{
    return event.key() == Qt::Key_Delete; // also without a mark: one press too many mustn't ask for the file
}

std::optional<QCursor> CDMMultiRedEyeTool::GetCursor(const ToolMouse& mouse) const
{
    if (m_drag || HitTest(mouse.view) >= 0)
        return Qt::SizeAllCursor;
    return GetView()->GetImageRect().contains(mouse.Pixel()) ? std::optional<QCursor>(Qt::CrossCursor) : std::nullopt;
}

void CDMMultiRedEyeTool::Draw(QPainter& painter)
{
    for (size_t i = 0; m_areVisible && i < m_marks.size(); ++i) {
        const QRectF box = ToView().mapRect(m_marks[i]);
        const double radius = std::max(box.width(), box.height()) / 2 + 1;
        QPainterPath circle;
        circle.addEllipse(box.center(), radius, radius);
        painter.setOpacity(int(i) == m_selected ? 1 : 0.45);
        DrawContrastPath(painter, circle);
    }
}

} // namespace orv
