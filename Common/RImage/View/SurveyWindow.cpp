#include "Common/RImage/View/SurveyWindow.h"

#include "Common/PImage/ToQImage.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/ThemeLib/Look.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScreen>

namespace orv {

SurveyWindow::SurveyWindow(ImageView& host, QWidget* parent)
    : QWidget(parent)
    , m_host(host)
{
    setMinimumSize(120, 90);
    setMouseTracking(true);
    connect(&host, &ImageView::PageChanged, this, [this] {
        m_isCurrent = false;
        update();
    });
    connect(&host, &ImageView::GeometryChanged, this, qOverload<>(&QWidget::update));
}

void SurveyWindow::PopUp(ImageView& host, QPoint globalPosition)
{
    auto* window = new SurveyWindow(host, &host);
    window->setWindowFlags(Qt::Popup);
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->setFixedSize(host.GetPage().nativeSize.scaled(240, 240, Qt::KeepAspectRatio).expandedTo({16, 16}));
    window->TakePicture();
    const QPoint middle = window->SeenRect().center().toPoint(), wanted = globalPosition - middle;
    const QRect room = host.screen()->availableGeometry().adjusted(0, 0, -window->width(), -window->height());
    window->move(qBound(room.left(), wanted.x(), room.right()), qBound(room.top(), wanted.y(), room.bottom()));
    window->m_grip = globalPosition - window->pos() - middle;
    window->show();
}

void SurveyWindow::TakePicture()
{
    const ViewPage& page = m_host.GetPage();
    const QSize room = size() * devicePixelRatioF();
    if (!page.HasPixels() || !(page.isComplete || page.isAnimated)) {
        if (page.nativeSize.isEmpty() || page.isComplete)
            m_picture = {};
        return; // what is here stands in
    }
    const QSize wanted = page.dib->GetRect().size().scaled(room, Qt::KeepAspectRatio).expandedTo({1, 1});
    if (m_isCurrent && m_picture.size() == wanted)
        return;
    m_isCurrent = true;
    // Some of many pixels are enough for a small picture.
    m_picture = WrapAsQImage(page.dib)
                    .scaled(wanted * 3, Qt::IgnoreAspectRatio, Qt::FastTransformation)
                    .scaled(wanted, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                    .mirrored()
                    .convertToFormat(QImage::Format_RGB32);
    if (page.colours)
        for (int y = 0; y < m_picture.height(); ++y)
            page.colours->Apply(m_picture.scanLine(y), m_picture.width());
}

QRectF SurveyWindow::PictureRect() const
{
    QRectF place({}, QSizeF(m_picture.size()) / devicePixelRatioF());
    place.moveCenter(QRectF(rect()).center());
    return place;
}

QRectF SurveyWindow::SeenRect() const
{
    const QRectF all = PictureRect(), part = m_host.GetVisiblePart();
    return {all.x() + part.x() * all.width(), all.y() + part.y() * all.height(), part.width() * all.width(),
        part.height() * all.height()};
}

void SurveyWindow::paintEvent(QPaintEvent* /*event*/)
{
    TakePicture();
    if (m_picture.isNull())
        return;
    QPainter painter(this);
    const QRectF all = PictureRect();
    painter.drawImage(all, m_picture);
    if (!m_host.IsScrollable())
        return;
    const QRectF seen = SeenRect();
    QRegion dark(all.toAlignedRect());
    dark -= seen.toAlignedRect();
    painter.setClipRegion(dark);
    painter.fillRect(all, QColor(0, 0, 0, 130));
    painter.setClipping(false);
    painter.setPen(QPen(Look::Accent(), 1.5));
    painter.drawRect(seen);
}

void SurveyWindow::ScrollHostTo(QPointF position)
{
    const QRectF all = PictureRect();
    const QRectF part = m_host.GetVisiblePart();
    if (all.isEmpty() || !m_host.IsScrollable())
        return;
    const auto fraction = [](double middle, double length) {
        return length < 1 ? std::clamp((middle - length / 2) / (1 - length), 0.0, 1.0) : 0.5;
    };
    m_host.SetScrollFraction({fraction((position.x() - all.x()) / all.width(), part.width()),
        fraction((position.y() - all.y()) / all.height(), part.height())});
}

void SurveyWindow::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !rect().contains(event->pos()))
        return QWidget::mousePressEvent(event);
    m_grip = SeenRect().contains(event->position()) ? event->position() - SeenRect().center() : QPointF();
    ScrollHostTo(event->position() - m_grip);
}

void SurveyWindow::mouseMoveEvent(QMouseEvent* event)
{
    if (event->buttons() & Qt::LeftButton)
        ScrollHostTo(event->position() - m_grip);
    else
        setCursor(
            m_host.IsScrollable() && SeenRect().contains(event->position()) ? Qt::SizeAllCursor : Qt::ArrowCursor);
}

void SurveyWindow::mouseReleaseEvent(QMouseEvent* /*event*/)
{
    if (isWindow())
        close();
}

void SurveyWindow::keyPressEvent(QKeyEvent* event)
{
    if (!m_host.ScrollByKey(*event) && isWindow())
        close();
}

} // namespace orv
