#include "Common/ZozuDez/Tools/Place/IViewManipulator.h"

#include "Common/ZozuDez/View/CEditDIBView.h"

#include <QtMath>

namespace orv {

QTransform IViewManipulator::GetTransform() const
{
    return m_place.Unscaled().scale(m_place.scaleX, m_place.scaleY);
}

void IViewManipulator::SetTransform(const QTransform& transform)
{
    const double scaleX = std::hypot(transform.m11(), transform.m12());
    m_place = {scaleX, scaleX > 0 ? transform.determinant() / scaleX : 0,
        qRadiansToDegrees(std::atan2(transform.m12(), transform.m11())), {transform.dx(), transform.dy()}};
}

QTransform IViewManipulator::ToView() const
{
    return GetTransform() * m_view.GetViewTransform();
}

double IViewManipulator::TurnSincePress(const ToolMouse& mouse) const
{
    return QLineF(m_atPress.origin, mouse.image).angleTo(QLineF(m_atPress.origin, m_pressed));
}

void IViewManipulator::NotePress(const ToolMouse& mouse)
{
    m_atPress = m_place;
    m_pressed = mouse.image;
    m_isDragging = true;
}

} // namespace orv
