#include "Common/ZozuDez/Tools/Shapes/CShapeTool.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Tools/Colours/CDrawingColours.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingControls.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/Rulers/CRulerGuides.h"

#include <QKeyEvent>

namespace orv {

namespace {

using Kind = CShapeInstructions::Kind;

Kind KindOf(EditToolId id)
{
    switch (id) {
    case EditToolId::Rectangle:
        return Kind::Rectangle;
    case EditToolId::Ellipse:
        return Kind::Ellipse;
    case EditToolId::Curve:
        return Kind::Curve;
    case EditToolId::Polygon:
        return Kind::Polygon;
    default:
        return Kind::Line;
    }
}

bool IsEnter(const QKeyEvent& event)
{
    return event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
}

} // namespace

CShapeTool::CShapeTool(CEditMgr& session, EditToolId id)
    : CDrawingTool(session, id)
    , m_kind(KindOf(id))
{
    connect(&CDrawingColours::Instance(), &CDrawingColours::Changed, this, &CShapeTool::ShowShape);
}

QPoint CShapeTool::PlaceOf(const ToolMouse& mouse) const
{
    const QPointF snapped = GetView()->Guides().SnapPoint(mouse.image);
    const QSizeF far = QSizeF(GetImageSize()) * 50; // what a recorded shape can hold
    const QPoint point = QPointF(
        std::clamp(snapped.x(), -far.width(), far.width()), std::clamp(snapped.y(), -far.height(), far.height()))
                             .toPoint();
    if (!mouse.HasShift() || m_placed.isEmpty())
        return point;
    const QPoint from = m_placed.last(), way = point - from;
    if (m_kind != Kind::Rectangle && m_kind != Kind::Ellipse)
        return from + (std::abs(way.y()) < std::abs(way.x()) ? QPoint(way.x(), 0) : QPoint(0, way.y()));
    const int side = std::min(std::abs(way.x()), std::abs(way.y()));
    return from + QPoint(way.x() < 0 ? -side : side, way.y() < 0 ? -side : side);
}

std::shared_ptr<CShapeInstructions> CShapeTool::MakeShape(QPolygon points) const
{
    if (m_kind == Kind::Curve) // placed are its ends, and then one point for both control points
        points = QPolygon({points[0], points.last(), points.last(), points[1]});
    else if (m_kind == Kind::Polygon && points.size() > 2 && points.last() != points.first())
        points << QPoint(points.first());
    const DrawingOptions& options = GetDrawingOptions();
    auto shape = std::make_shared<CShapeInstructions>(m_kind);
    shape->PenWidth = float(options.NibWidth);
    shape->LineColour = GetForegroundColor();
    shape->FillColour = GetBackgroundColor();
    shape->Fill = options.Fill;
    shape->Opacity = options.Opacity;
    shape->BlendMode = options.BlendMode;
    shape->CornerRounding = options.CornerRoundness;
    shape->LineStyle = options.LineStyle;
    shape->Arrows
        = GetId() == EditToolId::Arrow ? options.ArrowMode | CShapeInstructions::ArrowAtEnd : options.ArrowMode;
    shape->SetPixelPoints(points, GetImageSize());
    return shape;
}

void CShapeTool::ShowShape()
{
    if (m_placed.isEmpty() || (m_placed.size() == 1 && m_placed[0] == m_pointer))
        m_preview.Hide();
    else
        m_preview.Show(MakeShape(m_placed.last() == m_pointer ? m_placed : QPolygon(m_placed) << m_pointer));
}

bool CShapeTool::OnLButtonDown(const ToolMouse& mouse)
{
    if (m_placed.isEmpty() && MayDraw())
        m_placed << (m_pointer = PlaceOf(mouse));
    return true;
}

bool CShapeTool::OnMouseMove(const ToolMouse& mouse)
{
    if (m_placed.isEmpty())
        return false;
    m_pointer = PlaceOf(mouse);
    ShowShape();
    return true;
}

bool CShapeTool::OnLButtonUp(const ToolMouse& mouse)
{
    if (!OnMouseMove(mouse))
        return true;
    const bool isNew = m_pointer != m_placed.last();
    if (isNew)
        m_placed << m_pointer;
    const bool goesOn = m_kind == Kind::Polygon
        ? !isNew || m_placed.size() < 3 || GetView()->GetImageRect().contains(mouse.Pixel())
        : m_kind == Kind::Curve && isNew && m_placed.size() == 2;
    if (!goesOn)
        Commit();
    return true;
}

bool CShapeTool::OnLButtonDblClk(const ToolMouse& /*mouse*/)
{
    if (m_kind != Kind::Polygon || m_placed.size() < 2)
        return false;
    Commit();
    return true;
}

bool CShapeTool::TakesKey(const QKeyEvent& event) const
{
    return (IsDrawing() && IsEnter(event)) || CDrawingTool::TakesKey(event);
}

bool CShapeTool::OnKeyDown(const QKeyEvent& event)
{
    if (!IsDrawing() || !IsEnter(event))
        return CDrawingTool::OnKeyDown(event);
    Commit();
    return true;
}

void CShapeTool::Commit()
{
    if (m_placed.size() < 2)
        return Cancel();
    m_preview.Apply(MakeShape(std::exchange(m_placed, {})));
}

void CShapeTool::Cancel()
{
    m_placed.clear();
    m_preview.Hide();
}

bool CShapeTool::UndoOwnStep()
{
    if (m_placed.isEmpty())
        return false;
    m_placed.remove(m_kind == Kind::Polygon ? m_placed.size() - 1 : 0, m_kind == Kind::Polygon ? 1 : m_placed.size());
    ShowShape();
    return true;
}

QWidget* CShapeTool::CreateOptionBar()
{
    auto* bar = new CDrawingControls(*this);
    bar->AddWidth(Str(26956, "Width"));
    if (m_kind != Kind::Line && m_kind != Kind::Curve)
        bar->AddCheck(Str(219043, "Filled"), &DrawingOptions::Fill);
    bar->AddOpacity();
    bar->AddBlendMode();
    bar->AddSelectionAdjustment();
    return bar;
}

} // namespace orv
