#include "Common/ZozuDez/Tools/Place/CObjectManipulator.h"

#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/Rulers/CRulerGuides.h"
#include "Common/ZozuDez/View/ToolPainting.h"

#include <QPainterPath>

#include <cmath>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr QPoint Sides[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {0, -1}, {0, 1}, {1, 0}, {-1, 0}}; // corners first
constexpr double Reach = 10, KnobDistance = 32;

double Distance(QPointF a, QPointF b)
{
    return QLineF(a, b).length();
}

double AtLeastOnePixel(double length)
{
    return std::copysign(std::max(std::abs(length), 1.0), length);
}

} // namespace

QPointF CObjectManipulator::KnobInView() const
{
    const QPointF outwards = QTransform().rotate(m_place.degrees).map(QPointF(0, m_place.scaleY < 0 ? 1 : -1));
    return ToView().map(Anchor({0, -1})) + outwards * KnobDistance;
}

CObjectManipulator::Grip CObjectManipulator::HitTest(QPointF viewPoint, bool isOnContent) const
{
    if (m_rules.turns && Distance(viewPoint, KnobInView()) <= Reach + 2)
        return {Grip::Turn};
    const auto away = [&](QPoint side) { return Distance(viewPoint, ToView().map(Anchor(side))); };
    if (const QPoint nearest = std::ranges::min(Sides, {}, away); away(nearest) <= (isOnContent ? HandleReach : Reach))
        return {Grip::Resize, nearest};
    const QPointF own = m_place.Unscaled().inverted().map(m_view.ViewToImagePoint(viewPoint));
    const double margin = m_rules.moveMargin / m_view.GetViewScale();
    const bool isNear = std::abs(own.x()) <= std::abs(m_size.width() * m_place.scaleX) / 2 + margin
        && std::abs(own.y()) <= std::abs(m_size.height() * m_place.scaleY) / 2 + margin;
    return {isNear && !isOnContent ? Grip::Move : Grip::None};
}

bool CObjectManipulator::HasHandleAt(QPointF viewPoint) const
{
    return HitTest(viewPoint, false).kind > Grip::Move;
}

bool CObjectManipulator::BeginDrag(const ToolMouse& mouse, bool isOnContent)
{
    m_grip = HitTest(mouse.view, isOnContent);
    if (m_grip.kind == Grip::None)
        return false;
    m_sizeAtPress = m_size;
    NotePress(mouse);
    return true;
}

void CObjectManipulator::DragTo(const ToolMouse& mouse)
{
    m_place = m_atPress;
    m_size = m_sizeAtPress;
    const QPointF way = mouse.image - m_pressed;
    if (way.isNull())
        return;
    if (m_grip.kind == Grip::Move) {
        MoveBy(way.toPoint());
        MoveBy(m_view.Guides().GetSnapOffset(GetBounds()));
    } else if (m_grip.kind == Grip::Turn) {
        const double degrees = m_atPress.degrees + TurnSincePress(mouse);
        m_place.degrees = std::fmod(mouse.HasShift() ? std::round(degrees / 45) * 45 : degrees, 360);
    } else
        Resize(m_view.Guides().SnapPoint(GetTransform().map(Anchor(m_grip.side)) + way),
            mouse.HasShift() != m_rules.keepsProportions);
}

// Worked out in the turned frame, with lengths as they are seen; mirrored ones are negative.
void CObjectManipulator::Resize(QPointF handle, bool keepsProportions)
{
    const QPoint side = m_grip.side;
    const QTransform unscaled = m_place.Unscaled();
    const double width = AtLeastOnePixel(m_size.width() * m_place.scaleX),
                 height = AtLeastOnePixel(m_size.height() * m_place.scaleY);
    const QPointF fixed(-side.x() * width / 2, -side.y() * height / 2), reach = unscaled.inverted().map(handle) - fixed;
    double across = side.x() ? side.x() * reach.x() / width : 1, down = side.y() ? side.y() * reach.y() / height : 1;
    if (keepsProportions) {
        const double both = std::abs(!side.y() || (side.x() && std::abs(across) >= std::abs(down)) ? across : down);
        across = std::copysign(both, across);
        down = std::copysign(both, down);
    }
    across = AtLeastOnePixel(across * width) / width;
    down = AtLeastOnePixel(down * height) / height;
    m_place.origin = unscaled.map(fixed + QPointF(side.x() * across * width, side.y() * down * height) / 2);
    if (m_rules.changesSize)
        m_size = {m_size.width() * std::abs(across), m_size.height() * std::abs(down)};
    else {
        m_place.scaleX *= across;
        m_place.scaleY *= down;
    }
}

std::optional<QCursor> CObjectManipulator::GetCursor(const ToolMouse& mouse, bool isOnContent) const
{
    const Grip grip = IsDragging() ? m_grip : HitTest(mouse.view, isOnContent);
    if (grip.kind == Grip::None)
        return {};
    if (grip.kind == Grip::Turn)
        return IconCursor(u"arrow-clockwise"_s);
    const double x = grip.side.x() * m_place.scaleX, y = grip.side.y() * m_place.scaleY;
    const Qt::Edges edges = Qt::Edges()
                                .setFlag(Qt::LeftEdge, x < 0)
                                .setFlag(Qt::RightEdge, x > 0)
                                .setFlag(Qt::TopEdge, y < 0)
                                .setFlag(Qt::BottomEdge, y > 0);
    return GetHandleCursor(edges, m_place.degrees);
}

void CObjectManipulator::Draw(QPainter& painter) const
{
    DrawFrame(painter, ToView().map(QPolygonF(Box())));
    if (m_rules.turns) {
        DrawFrame(painter, QPolygonF({ToView().map(Anchor({0, -1})), KnobInView()}));
        DrawHandle(painter, KnobInView(), false, HandleShape::Round);
    }
    for (const QPoint side : Sides)
        DrawHandle(painter, ToView().map(Anchor(side)));
}

void DrawThirdsGrid(QPainter& painter, const QRectF& frame)
{
    QPainterPath grid;
    grid.addRect(frame.adjusted(frame.width() / 3, 0, -frame.width() / 3, 0));
    grid.addRect(frame.adjusted(0, frame.height() / 3, 0, -frame.height() / 3));
    grid.addRect(frame);
    DrawContrastPath(painter, grid);
}

} // namespace orv
