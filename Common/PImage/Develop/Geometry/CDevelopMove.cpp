#include "Common/PImage/Develop/Geometry/CDevelopMove.h"

#include "Common/PImage/Develop/Settings/DevelopText.h"

namespace orv {

DevelopGeometry ReadDevelopGeometry(const QString& settings)
{
    CDevelopParams params;
    if (!settings.isEmpty())
        DeserializeDevelopParams(settings, params);
    return DevelopGeometry(params);
}

CDevelopMove::CDevelopMove(const DevelopGeometry& before, const DevelopGeometry& now, QSize undeveloped)
    : m_before(before, undeveloped)
    , m_now(now, undeveloped)
    , m_isNone(before == now)
{
}

QRectF CDevelopMove::Map(const QRectF& box) const
{
    const auto move = [this](const QPointF& point) { return m_now.MapToOutput(m_before.MapToSource(point)); };
    return m_isNone ? box : MoveBox(box, GetSizeBefore(), GetSize(), move);
}

QRectF MoveBox(const QRectF& box, QSizeF before, QSizeF now, const std::function<QPointF(const QPointF&)>& move)
{
    const auto place = [&](double x, double y) { return move({x * before.width(), y * before.height()}); };
    const QPointF middle = box.center(), left = place(box.left(), middle.y()), right = place(box.right(), middle.y()),
                  top = place(middle.x(), box.top()), bottom = place(middle.x(), box.bottom());
    // It stays upright and as large as it was, so that it doesn't grow with each time that a picture is straightened.
    const QPointF across = right - left, down = bottom - top;
    QSizeF size(std::hypot(across.x(), across.y()), std::hypot(down.x(), down.y()));
    if (std::abs(across.x()) < std::abs(across.y()))
        size.transpose();
    QRectF moved({}, size);
    moved.moveCenter((left + right + top + bottom) / 4);
    return {
        moved.x() / now.width(), moved.y() / now.height(), moved.width() / now.width(), moved.height() / now.height()};
}

bool IsInPicture(const QRectF& box)
{
    const QPointF middle = box.center();
    return middle.x() > 0 && middle.x() < 1 && middle.y() > 0 && middle.y() < 1;
}

} // namespace orv
