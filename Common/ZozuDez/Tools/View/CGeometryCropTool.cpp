#include "Common/ZozuDez/Tools/View/CGeometryCropTool.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QPainter>

namespace orv {

namespace {

constexpr double GridSide = 1500;

FrameHandle HandleOf(Qt::Edges handle)
{
    using enum FrameHandle;
    constexpr FrameHandle ByEdges[3][3]
        = {{TopLeft, Top, TopRight}, {Left, Whole, Right}, {BottomLeft, Bottom, BottomRight}};
    return ByEdges[1 + handle.testFlag(Qt::BottomEdge) - handle.testFlag(Qt::TopEdge)]
                  [1 + handle.testFlag(Qt::RightEdge) - handle.testFlag(Qt::LeftEdge)];
}

// The largest of this aspect within it, at the side opposite the handle.
QRect Trimmed(const QRect& rect, double aspect, Qt::Edges handle = {})
{
    if (aspect <= 0)
        return rect;
    const QSize size = QSizeF(aspect, 1).scaled(rect.size(), Qt::KeepAspectRatio).toSize().expandedTo({1, 1});
    const QSize spare = rect.size() - size;
    const auto share = [&](Qt::Edge low, Qt::Edge high) { return 1 + handle.testFlag(low) - handle.testFlag(high); };
    return {rect.topLeft()
            + QPoint(spare.width() * share(Qt::LeftEdge, Qt::RightEdge) / 2,
                spare.height() * share(Qt::TopEdge, Qt::BottomEdge) / 2),
        size};
}

QRect Around(QPointF centre, QSizeF size)
{
    return {(centre - QPointF(size.width(), size.height()) / 2).toPoint(), size.toSize().expandedTo({1, 1})};
}

} // namespace

CGeometryCropTool::CGeometryCropTool()
{
    connect(this, &CFrameTool::RectChanged, this, [this] {
        m_committed = GetCropRect();
        Q_EMIT CropChanged(m_committed);
    });
    m_fade.setDuration(100);
    connect(&m_fade, &QVariantAnimation::valueChanged, this, [this](const QVariant& opacity) {
        m_opacity = opacity.toDouble();
        Redraw();
    });
}

// ---- Fractions, pixels and the outline's grid

void CGeometryCropTool::SetImageGeometry(QSize size, const QPolygonF& outline, std::optional<QPointF> fitCentre)
{
    const QRectF crop = GetCropRect();
    m_size = size;
    m_fitCentre = fitCentre;
    m_gridScale = std::min(GridSide / std::max({size.width(), size.height(), 1}), 1.0);
    m_outline.reset();
    if (IsCropVisible())
        SetRect(ToPixels(crop));

    const QPolygonF all = QRectF(GetImageRect()).adjusted(0.5, 0.5, -0.5, -0.5);
    if (outline.size() < 3
        || std::ranges::all_of(all, [&](QPointF corner) { return outline.containsPoint(corner, Qt::OddEvenFill); }))
        return;
    // A point of the grid is a corner between pixels. Rounded towards the middle, none lies outside.
    const QPolygonF valid
        = QTransform::fromScale(m_gridScale, m_gridScale).map(outline.intersected(QRectF(GetImageRect())));
    const QPointF middle = valid.boundingRect().center();
    const auto inwards
        = [](double at, double centre) { return int(at < centre ? std::ceil(at + 0.5) : std::floor(at - 0.5)); };
    QPolygon points;
    for (const QPointF point : valid)
        points << QPoint(inwards(point.x(), middle.x()), inwards(point.y(), middle.y()));
    if (!points.isEmpty())
        m_outline = PolygonSpanMap::Build(points << QPoint(points.first()));
}

QRectF CGeometryCropTool::GetCropRect() const
{
    const QSizeF space = GetSpace();
    if (!IsCropVisible() || space.isEmpty())
        return {0, 0, 1, 1};
    return QTransform::fromScale(1 / space.width(), 1 / space.height()).mapRect(QRectF(GetRect()));
}

QRect CGeometryCropTool::ToPixels(const QRectF& crop) const
{
    const QRectF exact = QTransform::fromScale(GetSpace().width(), GetSpace().height())
                             .mapRect(crop.normalized() & QRectF(0, 0, 1, 1));
    return {exact.topLeft().toPoint(), exact.size().toSize().expandedTo({1, 1})};
}

Rect CGeometryCropTool::ToGrid(const QRect& rect) const
{
    const QRectF scaled = QTransform::fromScale(m_gridScale, m_gridScale).mapRect(QRectF(rect));
    return {qRound(scaled.left()), qRound(scaled.top()), qRound(scaled.right()), qRound(scaled.bottom())};
}

QRect CGeometryCropTool::FromGrid(const Rect& rect) const
{
    const QPoint low = (QPointF(rect.left, rect.top) / m_gridScale).toPoint(),
                 high = (QPointF(rect.right, rect.bottom) / m_gridScale).toPoint();
    return {low, QSize(high.x() - low.x(), high.y() - low.y()).expandedTo({1, 1})};
}

PolygonSpanMap::Aspect CGeometryCropTool::GetAspect() const
{
    return m_aspect > 0 ? std::optional(m_aspect) : std::nullopt;
}

// ---- Keeping it inside

QRect CGeometryCropTool::Constrain(const QRect& rect, Qt::Edges handle) const
{
    const QRect inPicture = ShiftedInside(rect, GetImageRect());
    Rect onGrid = ToGrid(inPicture);
    if (!m_outline || m_outline->ContainsRect(onGrid))
        return inPicture;
    if (!handle) {
        const std::optional<Rect> moved = m_outline->MoveRectInside(onGrid);
        return moved ? Around(QRectF(FromGrid(*moved)).center(), inPicture.size()) : GetRect();
    }
    return m_outline->ConstrainRect(onGrid, HandleOf(handle), GetAspect()) ? Trimmed(FromGrid(onGrid), m_aspect, handle)
                                                                           : GetRect();
}

// With the aspect and about the same area, as near as can be.
QRect CGeometryCropTool::Fitted(const QRect& rect) const
{
    QSizeF size = rect.size();
    if (m_aspect > 0 && std::abs(size.width() - size.height() * m_aspect) > std::max(m_aspect, 1.0)) {
        const double width = std::min({std::sqrt(size.width() * size.height() * m_aspect), double(GetSpace().width()),
            GetSpace().height() * m_aspect});
        size = {width, width / m_aspect};
    }
    const QRect inPicture = ShiftedInside(Around(QRectF(rect).center(), size), GetImageRect());
    Rect onGrid = ToGrid(inPicture);
    if (!m_outline || m_outline->ContainsRect(onGrid))
        return inPicture;
    if (const std::optional<Rect> moved = m_outline->MoveRectInside(onGrid))
        return Around(QRectF(FromGrid(*moved)).center(), inPicture.size());
    return m_outline->ConstrainRect(onGrid, FrameHandle::Whole, GetAspect()) ? Trimmed(FromGrid(onGrid), m_aspect)
                                                                             : inPicture;
}

void CGeometryCropTool::Keep(const QRect& rect)
{
    SetRect(rect);
    m_committed = GetCropRect();
}

void CGeometryCropTool::SetCropRect(const QRectF& crop)
{
    if (!GetSpace().isEmpty())
        Keep(Fitted(ToPixels(crop)));
}

void CGeometryCropTool::ResetCrop()
{
    SetRect({});
}

void CGeometryCropTool::RestoreCrop()
{
    if (m_committed.isEmpty() || GetSpace().isEmpty())
        return;
    const QRect rect = Fitted(ToPixels(m_committed));
    SetRect(rect == GetImageRect() ? QRect() : rect);
}

void CGeometryCropTool::FitCrop()
{
    if (GetSpace().isEmpty())
        return;
    const QPointF centre = m_fitCentre.value_or(QRectF(GetImageRect()).center());
    if (const std::optional<Rect> largest
        = m_outline ? m_outline->FindLargestRect((centre * m_gridScale).toPoint(), GetAspect()) : std::nullopt)
        return Keep(Trimmed(FromGrid(*largest), m_aspect));
    const QRectF before = IsCropVisible() ? GetRect() : GetImageRect();
    Keep(ShiftedInside(Around(before.center(), Trimmed(GetImageRect(), m_aspect).size()), GetImageRect()));
}

QSizeF CGeometryCropTool::SetCropSize(QSizeF size)
{
    const QSizeF space = GetSpace();
    const QRectF before = IsCropVisible() ? GetRect() : GetImageRect();
    if (!space.isEmpty() && !size.isEmpty())
        Keep(Fitted(Around(
            before.center(), QSizeF(size.width() * space.width(), size.height() * space.height()).boundedTo(space))));
    return GetCropRect().size();
}

void CGeometryCropTool::SetAspectRatio(double widthByHeight, Refit refit)
{
    m_aspect = std::max(widthByHeight, 0.0);
    if (refit == Refit::Largest)
        FitCrop();
    else if (IsCropVisible())
        Keep(Fitted(GetRect()));
}

// ---- The hand

CFrameTool::Hit CGeometryCropTool::HitTest(const ToolMouse& mouse) const
{
    const Hit hit = mouse.HasShift() || mouse.HasControl() ? Hit() : CFrameTool::HitTest(mouse);
    const QPoint onGrid = (ToView().inverted().map(mouse.view) * m_gridScale).toPoint();
    const bool isValid = m_outline ? m_outline->ContainsPoint(onGrid) : IsOverImage(mouse);
    const bool isStuck = hit.kind == Hit::Inside && GetRect() == GetImageRect();
    return (hit.kind == Hit::Nothing || isStuck) && isValid ? Hit{Hit::NewFrame, {}} : hit;
}

bool CGeometryCropTool::OnLButtonDblClk(const ToolMouse& mouse)
{
    if (CFrameTool::HitTest(mouse).kind == Hit::Nothing)
        return false;
    Q_EMIT ApplyRequested();
    return true;
}

bool CGeometryCropTool::OnMouseWheel(const ToolMouse& mouse, int delta)
{
    if (IsDragging()) // the frame is held within the outline that it had at the press
        return true;
    m_wheel += mouse.HasShift() || mouse.HasControl() ? delta * 10 : delta;
    if (const int notches = m_wheel / 120) {
        m_wheel -= notches * 120;
        Q_EMIT WheelTurned(notches);
    }
    return true;
}

// ---- Painting

void CGeometryCropTool::SetPreviewMode(bool on)
{
    const double from = m_opacity, to = on ? 0 : 1;
    m_fade.stop();
    m_fade.setKeyValues({{0, IsDragging() || !GetView() ? to : from}, {1, to}});
    m_fade.start();
}

void CGeometryCropTool::SetGridVisible(bool on)
{
    m_showsGrid = on;
    Redraw();
}

void CGeometryCropTool::SetGridSpacing(int spacing)
{
    m_gridSpacing = spacing;
    Redraw();
}

void CGeometryCropTool::SetShadeLevel(int level)
{
    m_shadeLevel = level;
    Redraw();
}

void CGeometryCropTool::DrawGrid(QPainter& painter) const
{
    const QRect view = GetView()->rect();
    const QRect frame = ToView().mapRect(QRectF(IsCropVisible() ? GetRect() : GetImageRect())).toRect(),
                seen = frame & view;
    const int step = std::max(std::min(m_gridSpacing, std::min(view.width(), view.height()) / 6), 5);
    if (std::min(frame.width(), frame.height()) / step <= 2)
        return;
    for (const auto& [shift, colour] : {std::pair(1, QColor(255, 255, 255, 60)), {0, QColor(0, 0, 0, 60)}}) {
        for (int x = seen.x() - (seen.x() - frame.x()) % step; x < seen.right(); x += step)
            painter.fillRect(x + shift, seen.y(), 1, seen.height(), colour);
        for (int y = seen.y() - (seen.y() - frame.y()) % step; y < seen.bottom(); y += step)
            painter.fillRect(seen.x(), y + shift, seen.width(), 1, colour);
    }
}

void CGeometryCropTool::Draw(QPainter& painter)
{
    if (IsCropVisible()) {
        const QRectF picture = ToView().mapRect(QRectF(GetImageRect()));
        DrawShade(painter, picture, QColor(0, 0, 0, ShadeAlpha(m_shadeLevel)));
        painter.setOpacity(1 - m_opacity);
        DrawShade(painter, picture, Look::Canvas());
    }
    painter.setOpacity(m_opacity);
    if (m_showsGrid && !IsPressed())
        DrawGrid(painter);
    if (!IsCropVisible())
        return;
    if (IsPressed()) {
        const QRectF frame = GetViewRect();
        const double arm = std::min(std::min(frame.width(), frame.height()) / 10, 16.0);
        DrawThirds(painter);
        for (const QPointF way : {QPointF(arm, 0), QPointF(0, arm)})
            DrawContrastLine(painter, {frame.center() - way, frame.center() + way});
    }
    DrawFrameAndHandles(painter);
}

} // namespace orv
