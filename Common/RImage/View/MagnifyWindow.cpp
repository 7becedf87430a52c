#include "Common/RImage/View/MagnifyWindow.h"

#include "Common/PImage/Pixels/PictureDraw.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/ThemeLib/Look.h"

#include <QMouseEvent>
#include <QPainter>

namespace orv {

namespace {

constexpr int GlassSize = 200;

} // namespace

MagnifyWindow::MagnifyWindow(ImageView& host, Kind kind, QWidget* parent)
    : QWidget(parent)
    , m_host(host)
    , m_kind(kind)
{
    host.installEventFilter(this);
    connect(&host, &ImageView::PageChanged, this, qOverload<>(&QWidget::update));
    connect(&host, &ImageView::GeometryChanged, this, qOverload<>(&QWidget::update));
    if (kind == Kind::Docked)
        return;
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setFixedSize(GlassSize, GlassSize);
    hide(); // until the mouse comes
}

void MagnifyWindow::SetSettings(const MagnifierSettings& settings)
{
    m_settings = settings;
    update();
}

bool MagnifyWindow::eventFilter(QObject* /*host*/, QEvent* event)
{
    if (event->type() == QEvent::MouseMove) {
        m_pointer = static_cast<QMouseEvent*>(event)->position();
        if (m_kind == Kind::Floating) {
            move(m_pointer->toPoint() - rect().center());
            show();
        }
        update();
    } else if (event->type() == QEvent::Leave && m_kind == Kind::Floating)
        hide();
    return false;
}

void MagnifyWindow::paintEvent(QPaintEvent* /*event*/)
{
    const double scale = devicePixelRatioF();
    const QPointF point = m_host.ToPicture(m_pointer.value_or(QRectF(m_host.rect()).center()));
    const double zoom = m_settings.factor * (m_settings.fromActualSize ? 1 : m_host.GetZoom());
    QImage part = m_host.DrawPart(
        point, zoom, (QSizeF(size()) * scale).toSize(), m_settings.smooth ? Enlarging::Smooth : Enlarging::Squares);
    part.setDevicePixelRatio(scale);
    QPainter painter(this);
    if (m_kind == Kind::Docked)
        return painter.drawImage(0, 0, part);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Look::Text(), 1.5));
    painter.setBrush(part);
    painter.drawEllipse(QRectF(rect()).adjusted(1, 1, -1, -1));
}

} // namespace orv
