#include "Common/RImage/View/SurveyWindow.h"

#include "Common/PImage/ToQImage.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/ThemeLib/Look.h"

#include <QMouseEvent>
#include <QPainter>

namespace orv {

SurveyWindow::SurveyWindow(ImageView& host, QWidget* parent)
    : QWidget(parent)
    , m_host(host)
{
    setMinimumSize(120, 90);
    connect(&host, &ImageView::PageChanged, this, qOverload<>(&QWidget::update));
    connect(&host, &ImageView::GeometryChanged, this, qOverload<>(&QWidget::update));
}

void SurveyWindow::TakePicture()
{
    const ViewPage& page = m_host.GetPage();
    const QSize room = size() * devicePixelRatioF();
    if (!page.HasPixels() || !(page.isComplete || page.isAnimated)) {
        if (page.nativeSize.isEmpty())
            m_picture = {};
        return; // what is here stands in
    }
    const QSize wanted = page.dib->GetRect().size().scaled(room, Qt::KeepAspectRatio);
    if (m_source == page.dib->GetBits() && m_picture.size() == wanted)
        return;
    m_source = page.dib->GetBits();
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
    const QRectF part = m_host.GetVisiblePart();
    const QRectF seen(all.x() + part.x() * all.width(), all.y() + part.y() * all.height(), part.width() * all.width(),
        part.height() * all.height());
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
    if (event->button() == Qt::LeftButton)
        ScrollHostTo(event->position());
}

void SurveyWindow::mouseMoveEvent(QMouseEvent* event)
{
    if (event->buttons() & Qt::LeftButton)
        ScrollHostTo(event->position());
}

} // namespace orv
