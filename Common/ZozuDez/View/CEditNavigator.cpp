#include "Common/ZozuDez/View/CEditNavigator.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/View/CLayerView.h"

#include <QMouseEvent>
#include <QPainter>

namespace orv {

CEditNavigator::CEditNavigator(CLayerView& view, QWidget* parent)
    : QWidget(parent)
    , m_view(view)
{
    setAccessibleName(Str(1001, "Navigator"));
    setMouseTracking(true);
    connect(&view, &CLayerView::OverviewChanged, this, qOverload<>(&QWidget::update));
    connect(&view, &CLayerView::GeometryChanged, this, qOverload<>(&QWidget::update));
}

QRectF CEditNavigator::PictureRect() const
{
    QRectF place({}, QSizeF(m_view.GetImageSize()).scaled(size(), Qt::KeepAspectRatio));
    place.moveCenter(QRectF(rect()).center());
    return place;
}

QTransform CEditNavigator::FromImage() const
{
    const QRectF place = PictureRect();
    const double scale = place.width() / std::max(m_view.GetImageSize().width(), 1);
    return {scale, 0, 0, scale, place.x(), place.y()};
}

QRectF CEditNavigator::SeenRect() const
{
    return FromImage().mapRect(m_view.ViewToImageRect(m_view.rect()) & QRectF(m_view.GetImageRect()));
}

void CEditNavigator::paintEvent(QPaintEvent* /*event*/)
{
    if (m_view.GetImageSize().isEmpty())
        return;
    QPainter painter(this);
    const QRectF all = PictureRect(), seen = SeenRect();
    const QImage& overview = m_view.GetOverview();
    const QSize pixels = (all.size() * devicePixelRatioF()).toSize().expandedTo({1, 1});
    if (std::exchange(m_overviewKey, overview.cacheKey()) != overview.cacheKey() || m_picture.size() != pixels)
        m_picture
            = overview.isNull() ? QImage() : overview.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    painter.fillRect(all, Look::Track());
    painter.drawImage(all, m_picture);
    if (!m_view.IsViewSmallerThanImage())
        return;
    painter.setClipRegion(QRegion(rect()) - seen.toRect());
    painter.fillRect(all, QColor(0, 0, 0, 130));
    painter.setClipping(false);
    painter.setPen(QPen(Look::Accent(), 1.5));
    painter.drawRect(seen & QRectF(rect()).adjusted(1, 1, -1, -1));
}

void CEditNavigator::mousePressEvent(QMouseEvent* event)
{
    m_grip = SeenRect().contains(event->position()) ? event->position() - SeenRect().center() : QPointF();
    mouseMoveEvent(event);
}

void CEditNavigator::mouseMoveEvent(QMouseEvent* event)
{
    if (event->buttons() & Qt::LeftButton)
        m_view.CentreOnImagePoint(FromImage().inverted().map(event->position() - m_grip));
    const bool isMovable = m_view.IsViewSmallerThanImage() && SeenRect().contains(event->position());
    setCursor(isMovable ? Qt::SizeAllCursor : Qt::ArrowCursor);
}

} // namespace orv
