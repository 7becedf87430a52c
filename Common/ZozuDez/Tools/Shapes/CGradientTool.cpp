#include "Common/ZozuDez/Tools/Shapes/CGradientTool.h"

#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/Rulers/CRulerGuides.h"

#include <cmath>

namespace orv {

namespace {

constexpr double LeastDrag = 3; // in the view

QPointF SnapTo45(QPointF point, QPointF anchor)
{
    QLineF line(anchor, point);
    line.setAngle(std::round(line.angle() / 45) * 45);
    return line.p2();
}

// Both ends stay as far from the middle as the point is along the axis.
void Stretch(QPointF& grabbed, QPointF& opposite, QPointF point)
{
    const QPointF middle = (grabbed + opposite) / 2, half = grabbed - middle;
    const double length = std::hypot(half.x(), half.y());
    if (length == 0)
        return;
    const QPointF reach = half / length * std::max(QPointF::dotProduct(point - middle, half) / length, 1.0);
    grabbed = middle + reach;
    opposite = middle - reach;
}

} // namespace

CGradientTool::CGradientTool(CEditMgr& session, EditToolId id, bool isRadial)
    : CDrawingTool(session, id, {.ToolMode = isRadial, .RealFeatheringRadius = id == EditToolId::None ? 30 : 50})
{
}

QTransform CGradientTool::ToPicture() const
{
    return QTransform::fromScale(GetView()->GetImageSize().width(), GetView()->GetImageSize().height());
}

void CGradientTool::SetHandles(const std::optional<Handles>& handles)
{
    m_handles = handles;
    m_dragged = GradientHandle::None;
    ShowHandles();
}

void CGradientTool::ShowHandles()
{
    if (!GetView())
        return;
    const auto at = [this](size_t index) { return ToPicture().map((*m_handles)[index]); };
    GetView()->SetGradientCursor(m_handles
            ? std::optional(GradientCursor{at(0), at(1), at(2), at(3), IsRadial(), GetDrawingOptions().CornerRoundness})
            : std::nullopt);
}

std::shared_ptr<CGradientInstructions> CGradientTool::MakeGradient() const
{
    const DrawingOptions& options = GetDrawingOptions();
    auto gradient = std::make_shared<CGradientInstructions>(IsRadial());
    gradient->Points = *m_handles;
    gradient->Feathering = options.RealFeatheringRadius;
    gradient->Squareness = options.CornerRoundness;
    return gradient;
}

bool CGradientTool::OnLButtonDown(const ToolMouse& mouse)
{
    if (!MayBegin())
        return true;
    m_dragged = m_handles ? GetView()->HitTestGradientHandles(mouse.view) : GradientHandle::None;
    m_isNew = m_dragged == GradientHandle::None;
    m_hasMoved = false;
    m_pressed = m_isNew ? GetView()->Guides().SnapPoint(mouse.image) : mouse.image;
    for (size_t i = 0; i < m_atPress.size(); ++i)
        m_atPress[i] = m_isNew ? m_pressed : ToPicture().map((*m_handles)[i]);
    if (m_isNew)
        m_dragged = GradientHandle::End;
    return true;
}

CGradientTool::Handles CGradientTool::DraggedTo(QPointF point, bool isConstrained) const
{
    Handles handles = m_atPress;
    const QPointF middle = (handles[0] + handles[1]) / 2;
    if (m_dragged == GradientHandle::Centre) {
        for (QPointF& handle : handles)
            handle += point - m_pressed;
    } else if (m_dragged == GradientHandle::Direction) {
        const double now = QLineF(handles[0], handles[1]).angle(),
                     wanted = now + QLineF(middle, m_pressed).angleTo({middle, point});
        const QTransform turn = QTransform().rotate(now - (isConstrained ? std::round(wanted / 45) * 45 : wanted));
        for (QPointF& handle : handles)
            handle = middle + turn.map(handle - middle);
    } else if (m_isNew && IsRadial()) {
        const QPointF across(std::max(std::abs(point.x() - middle.x()), 1.0), 0);
        const QPointF down(0, isConstrained ? across.x() : std::max(std::abs(point.y() - middle.y()), 1.0));
        handles = {middle - across, middle + across, middle - down, middle + down};
    } else {
        const size_t index = m_dragged == GradientHandle::Start ? 0
            : m_dragged == GradientHandle::End                  ? 1
            : m_dragged == GradientHandle::Third                ? 2
                                                                : 3;
        if (IsRadial())
            Stretch(handles[index], handles[index ^ 1], point);
        else
            handles[index] = isConstrained ? SnapTo45(point, handles[index ^ 1]) : point;
        if (const QPointF half = handles[index] - middle; IsRadial() && isConstrained) {
            handles[index ^ 2] = middle + QPointF(-half.y(), half.x());
            handles[index ^ 3] = middle - QPointF(-half.y(), half.x());
        }
    }
    return handles;
}

bool CGradientTool::OnMouseMove(const ToolMouse& mouse)
{
    if (m_dragged == GradientHandle::None)
        return false;
    m_hasMoved |= QLineF(m_pressed, mouse.image).length() * GetView()->GetViewScale() >= LeastDrag;
    if (!m_hasMoved)
        return true;
    m_handles = DraggedTo(GetView()->Guides().SnapPoint(mouse.image), mouse.HasShift());
    const auto stored
        = [](double part) { return std::round(std::clamp(part, -50.0, 50.0) * 1e6) / 1e6; }; // as in a text
    for (QPointF& handle : *m_handles) {
        const QPointF part = ToPicture().inverted().map(handle);
        handle = {stored(part.x()), stored(part.y())};
    }
    ShowHandles();
    OnGradientMoved();
    return true;
}

bool CGradientTool::OnLButtonUp(const ToolMouse& mouse)
{
    OnMouseMove(mouse);
    EndDrag();
    return true;
}

void CGradientTool::EndDrag()
{
    if (std::exchange(m_dragged, GradientHandle::None) != GradientHandle::None && m_hasMoved)
        OnGradientPlaced();
}

bool CGradientTool::OnLButtonDblClk(const ToolMouse& mouse)
{
    if (!m_handles || !IsRadial() || GetView()->HitTestGradientHandles(mouse.view) != GradientHandle::Centre)
        return false;
    SetHandles(Handles{{{0, 0.5}, {1, 0.5}, {0.5, 0}, {0.5, 1}}});
    OnGradientMoved();
    OnGradientPlaced();
    return true;
}

std::optional<QCursor> CGradientTool::GetCursor(const ToolMouse& mouse) const
{
    return m_handles && GetView()->HitTestGradientHandles(mouse.view) != GradientHandle::None ? Qt::SizeAllCursor
                                                                                              : Qt::CrossCursor;
}

} // namespace orv
