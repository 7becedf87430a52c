#include "Common/ZozuDez/View/CSelectionGesture.h"

#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/Rulers/CRulerGuides.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainterPath>

namespace orv {

CSelectionGesture::CSelectionGesture(Shape shape)
    : m_shape(shape)
{
}

void CSelectionGesture::SetShape(Shape shape)
{
    Cancel();
    m_shape = shape;
}

SelectionMode CSelectionGesture::ModeOf(const ToolMouse& mouse) const
{
    return mouse.HasShift() ? SelectionMode::Add : mouse.HasControl() ? SelectionMode::Subtract : m_combineMode;
}

bool CSelectionGesture::GrabsOutline(const ToolMouse& mouse) const
{
    return ModeOf(mouse) == SelectionMode::New && GetView()->IsSelectionShown()
        && GetView()->GetSelection()->IsSelected(mouse.Pixel());
}

QPoint CSelectionGesture::Offset(const ToolMouse& mouse) const
{
    const QPointF way = mouse.image - m_press.image;
    const QRect bounds = GetView()->GetSelection() ? GetView()->GetSelection()->GetBounds() : QRect();
    return (way + GetView()->Guides().GetSnapOffset(QRectF(bounds).translated(way))).toPoint();
}

bool CSelectionGesture::OnLButtonDown(const ToolMouse& mouse)
{
    m_press = mouse;
    m_modeAtPress = ModeOf(mouse);
    m_points = {GetView()->Guides().SnapPoint(mouse.image)};
    m_state = GrabsOutline(mouse) ? State::Moving : State::Pressed;
    return true;
}

bool CSelectionGesture::OnMouseMove(const ToolMouse& mouse)
{
    if (m_state == State::Pressed
        && (mouse.view - m_press.view).manhattanLength() >= QApplication::startDragDistance() / 4)
        m_state = State::Drawing;
    if (m_state == State::Moving)
        GetView()->SetSelectionOffset(Offset(mouse));
    if (m_state != State::Drawing)
        return m_state != State::Idle;

    if (m_shape != Shape::Lasso)
        m_points.resize(1);
    m_points << GetView()->Guides().SnapPoint(mouse.image);
    GetView()->ShowSelection((m_shape == Shape::Lasso ? m_modeAtPress : ModeOf(mouse)) != SelectionMode::New);
    return true;
}

std::shared_ptr<CSelection> CSelectionGesture::MakeSelection(const ToolMouse& mouse) const
{
    const std::shared_ptr<const CSelection>& before = GetView()->GetSelection();
    const SelectionMode mode = m_shape == Shape::Lasso ? m_modeAtPress : ModeOf(mouse);
    const bool buildsOnIt = before && (m_state == State::Moving || mode != SelectionMode::New);
    if ((m_state == State::Pressed && (!before || buildsOnIt))
        || (m_state == State::Moving && (!before || Offset(mouse).isNull())))
        return nullptr;
    const auto made = StartSelection(buildsOnIt ? SelectionMode::Add : SelectionMode::New);
    if (m_state == State::Moving)
        made->Offset(Offset(mouse));
    else if (m_state == State::Drawing && m_shape == Shape::Lasso) {
        made->BeginEdit(mode);
        for (const QPointF point : m_points)
            made->AddPoint(point.toPoint());
        made->ApplyPolygon();
    } else if (m_state == State::Drawing)
        made->ApplyShape(QRectF(m_points.first().toPoint(), m_points.last().toPoint()).normalized().toRect(), mode,
            m_shape == Shape::Ellipse ? SelectionShape::Ellipse : SelectionShape::Rectangle);
    return made; // a click has left it empty
}

bool CSelectionGesture::OnLButtonUp(const ToolMouse& mouse)
{
    if (m_state == State::Idle)
        return false;
    OnMouseMove(mouse);
    const std::shared_ptr<const CSelection> made = MakeSelection(mouse);
    Cancel();
    if (made)
        Deliver(made);
    return true;
}

std::shared_ptr<CSelection> CSelectionGesture::StartSelection(SelectionMode mode) const
{
    const std::shared_ptr<const CSelection>& before = GetView()->GetSelection();
    return before && mode != SelectionMode::New ? std::make_shared<CSelection>(*before)
                                                : std::make_shared<CSelection>(GetView()->GetImageSize());
}

void CSelectionGesture::Deliver(const std::shared_ptr<const CSelection>& selection)
{
    if (CEditMgr* session = GetView()->GetEditSession())
        session->Selection().SetSelection(selection);
    else
        GetView()->SetSelection(selection);
    Q_EMIT SelectionMade(selection);
}

void CSelectionGesture::Cancel()
{
    if (std::exchange(m_state, State::Idle) == State::Idle || !GetView())
        return;
    GetView()->SetSelectionOffset({});
    GetView()->ShowSelection(true);
}

bool CSelectionGesture::TakesKey(const QKeyEvent& event) const
{
    return m_state != State::Idle && event.key() == Qt::Key_Escape;
}

bool CSelectionGesture::OnKeyDown(const QKeyEvent& event)
{
    if (!CSelectionGesture::TakesKey(event))
        return false;
    Cancel();
    return true;
}

std::optional<QCursor> CSelectionGesture::GetCursor(const ToolMouse& mouse) const
{
    return m_state == State::Moving || (m_state == State::Idle && GrabsOutline(mouse)) ? Qt::SizeAllCursor
                                                                                       : Qt::CrossCursor;
}

void CSelectionGesture::Draw(QPainter& painter)
{
    if (m_state != State::Drawing)
        return;
    const QRectF box = QRectF(m_points.first().toPoint(), m_points.last().toPoint()).normalized();
    QPainterPath path;
    if (m_shape == Shape::Lasso)
        path.addPolygon(m_points);
    else if (m_shape == Shape::Ellipse)
        path.addEllipse(box);
    else
        path.addRect(box);
    DrawAntsPath(painter, GetView()->GetViewTransform().map(path));
}

} // namespace orv
