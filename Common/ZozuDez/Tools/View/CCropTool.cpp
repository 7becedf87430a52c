#include "Common/ZozuDez/Tools/View/CCropTool.h"

#include "Common/LayerEngine/CSelection.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/ToolPainting.h"

namespace orv {

namespace {

constexpr double LabelReach = 15;

} // namespace

void CCropTool::OnAttached()
{
    const std::shared_ptr<const CSelection>& selection = GetView()->GetSelection();
    const QRect seen = GetView()->GetVisibleImageRect();
    m_isFromSelection = selection && !selection->IsEmpty();
    PositioningPacket packet;
    packet.m_rectEdgeH = PositioningPacket::Edge::Centre;
    packet.m_active = GetView()->GetEditSession();
    packet.m_rect = m_isFromSelection
        ? selection->GetBounds()
        : seen.marginsRemoved({seen.width() / 4, seen.height() / 4, seen.width() / 4, seen.height() / 4});
    SetPlacement(packet);
}

void CCropTool::OnImageChanged()
{
    if (const QRect inside = GetRect() & GetImageRect(); inside != GetRect())
        ChangeRect(inside.isEmpty() ? GetImageRect() : inside);
}

void CCropTool::SetCropRect(const QRect& rect)
{
    const QRect inside = rect.normalized() & GetImageRect();
    SetRect(inside.isEmpty() ? GetImageRect() : inside);
}

bool CCropTool::SetCropSize(QSize size)
{
    if (size.isEmpty() || size.boundedTo(GetSpace()) != size)
        return false;
    const QSize growth = size - GetCropSize();
    const QPoint corner
        = GetRect().topLeft() - QPoint(growth.width() - growth.width() / 2, growth.height() - growth.height() / 2);
    SetRect(ShiftedInside({corner, size}, GetImageRect()));
    return true;
}

QSize CCropTool::SetProportion(double ratio, Size size, Keep keep)
{
    SetAspectRatio(keep == Keep::WhileDragging ? ratio : 0);
    if (size == Size::Largest)
        SetRect(GetImageRect());
    if (ratio > 0) { // the longer side stays, as far as the picture allows
        const double longer = std::max(GetRect().width(), GetRect().height());
        const double width
            = std::min({ratio > 1 ? longer / ratio : longer, double(GetSpace().width()), GetSpace().height() / ratio});
        SetCropSize(QSizeF(width, width * ratio).toSize().expandedTo({1, 1}));
    }
    return GetCropSize();
}

void CCropTool::SetOutsideBrightness(int level)
{
    m_outsideBrightness = level;
    Redraw();
}

CFrameTool::Hit CCropTool::HitTest(const ToolMouse& mouse) const
{
    const Hit hit = CFrameTool::HitTest(mouse);
    const bool canMove = GetRect() != GetImageRect();
    return (hit.kind == Hit::Nothing || (hit.kind == Hit::Inside && !canMove)) && IsOverImage(mouse)
        ? Hit{Hit::NewFrame, {}}
        : hit;
}

Qt::Orientation CCropTool::NearerGuide(QPointF point) const
{
    return GetGuide(Qt::Vertical).DistanceTo(point) < GetGuide(Qt::Horizontal).DistanceTo(point) ? Qt::Vertical
                                                                                                 : Qt::Horizontal;
}

// A guide runs through the middle of a side, where the frame has a handle: that stays the frame's.
CCropTool::GuideHit CCropTool::HitGuide(const ToolMouse& mouse) const
{
    if (!GetPlacement().m_active || IsPressed() || HitTestFrameHandles(GetViewRect(), mouse.view))
        return {};
    const Qt::Orientation axis = NearerGuide(mouse.view);
    const GuideHit hit{axis, GetGuide(axis).HitTest(mouse.view)};
    return hit ? hit : GuideHit();
}

bool CCropTool::OnLButtonDown(const ToolMouse& mouse)
{
    m_hotGuide = HitGuide(mouse);
    m_dragsGuide = bool(m_hotGuide);
    Redraw();
    return m_dragsGuide || CFrameTool::OnLButtonDown(mouse);
}

bool CCropTool::OnRButtonDown(const ToolMouse& mouse)
{
    const Qt::Orientation axis = NearerGuide(mouse.view);
    if (!GetPlacement().m_active || GetGuide(axis).DistanceTo(mouse.view) > LabelReach)
        return false;
    CRectPositioningParam placement = GetAxis(GetPlacement(), axis);
    placement.inPercent = !placement.inPercent;
    ChangeAxis(axis, placement);
    return true;
}

bool CCropTool::OnLButtonDblClk(const ToolMouse& mouse)
{
    if (CFrameTool::HitTest(mouse).kind != Hit::Inside)
        return false;
    Q_EMIT ApplyRequested();
    return true;
}

bool CCropTool::OnMouseMove(const ToolMouse& mouse)
{
    if (m_dragsGuide)
        ChangeAxis(m_hotGuide.axis, GetGuide(m_hotGuide.axis).DraggedTo(m_hotGuide.part, mouse.view));
    else if (const GuideHit hit = HitGuide(mouse); std::exchange(m_hotGuide, hit) != hit)
        Redraw();
    return CFrameTool::OnMouseMove(mouse);
}

bool CCropTool::OnLButtonUp(const ToolMouse& mouse)
{
    Redraw();
    return std::exchange(m_dragsGuide, false) || CFrameTool::OnLButtonUp(mouse);
}

void CCropTool::OnKillFocus()
{
    m_dragsGuide = false;
    CFrameTool::OnKillFocus();
}

std::optional<QCursor> CCropTool::GetCursor(const ToolMouse& mouse) const
{
    return m_dragsGuide || HitGuide(mouse) ? std::optional<QCursor>(Qt::PointingHandCursor)
                                           : CFrameTool::GetCursor(mouse);
}

void CCropTool::Draw(QPainter& painter)
{
    if (GetRect().isEmpty())
        return;
    DrawShade(painter, ToView().mapRect(QRectF(GetImageRect())), QColor(0, 0, 0, ShadeAlpha(m_outsideBrightness)));
    DrawThirds(painter);
    if (ShowsGuides() || m_dragsGuide)
        for (const Qt::Orientation axis : {Qt::Horizontal, Qt::Vertical})
            GetGuide(axis).Draw(painter, axis == m_hotGuide.axis ? m_hotGuide.part : CDistanceGuide::Part::None);
    DrawFrameAndHandles(painter);
    if (m_dragsGuide)
        GetGuide(m_hotGuide.axis).DrawTargets(painter, m_hotGuide.part);
}

} // namespace orv
