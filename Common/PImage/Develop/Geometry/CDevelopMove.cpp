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
    if (m_isNone)
        return box;
    const QSizeF before = GetSizeBefore(), now = GetSize();
    const auto move = [&](double x, double y) {
        return m_now.MapToOutput(m_before.MapToSource({x * before.width(), y * before.height()}));
    };
    const QPointF middle = box.center(), left = move(box.left(), middle.y()), right = move(box.right(), middle.y()),
                  top = move(middle.x(), box.top()), bottom = move(middle.x(), box.bottom());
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
