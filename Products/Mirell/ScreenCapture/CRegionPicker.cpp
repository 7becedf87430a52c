#include "Products/Mirell/ScreenCapture/CRegionPicker.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/ScreenCapture/X11Screen.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

#include <utility>

CRegionPicker::CRegionPicker(QImage desktop, const QRect& place)
    : QWidget(nullptr, Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint | Qt::BypassWindowManagerHint)
    , m_desktop(std::move(desktop))
{
    setObjectName(QStringLiteral("RegionPicker"));
    setWindowTitle(orv::Str(4548, "Screenshot"));
    setAttribute(Qt::WA_DeleteOnClose);
    setMouseTracking(true);
    setCursor(Qt::CrossCursor);
    setGeometry(place);
    if (X11Screen::IsThere())
        show();
    else
        showFullScreen(); // the desktop places it
    raise();
    activateWindow();
    grabKeyboard(); // the window manager gives it none
    m_pointer = mapFromGlobal(QCursor::pos());
}

QRect CRegionPicker::GetFrame() const
{
    return m_corner ? QRect(*m_corner, m_pointer).normalized() : QRect();
}

void CRegionPicker::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    painter.drawImage(rect(), m_desktop);
    const QRect frame = GetFrame();
    QPainterPath shade;
    shade.addRect(rect());
    shade.addRect(frame);
    painter.fillPath(shade, QColor(0, 0, 0, 110));
    if (frame.isEmpty())
        return;
    Look::Box(painter, frame, {}, Look::Accent(), 0);
    const double scale = double(m_desktop.width()) / width();
    painter.setPen(Qt::white);
    painter.drawText(frame.bottomLeft() + QPoint(0, 18),
        QStringLiteral("%1 × %2").arg(std::lround(frame.width() * scale)).arg(std::lround(frame.height() * scale)));
}

void CRegionPicker::Begin(QPoint corner)
{
    m_corner = m_pointer = corner;
    update();
}

void CRegionPicker::Finish()
{
    const QRect frame = GetFrame() & rect();
    const double across = double(m_desktop.width()) / width(), down = double(m_desktop.height()) / height();
    const QRect part(
        int(frame.x() * across), int(frame.y() * down), int(frame.width() * across), int(frame.height() * down));
    releaseKeyboard();
    close();
    Q_EMIT Picked(part);
}

void CRegionPicker::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        Begin(event->position().toPoint());
}

void CRegionPicker::mouseMoveEvent(QMouseEvent* event)
{
    m_pointer = event->position().toPoint();
    if (m_corner)
        update();
}

void CRegionPicker::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() == Qt::RightButton)
        m_corner.reset();
    if (event->button() == Qt::RightButton || GetFrame().width() > 2) // a click alone draws nothing
        Finish();
}

void CRegionPicker::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key(), step = event->modifiers() & Qt::ShiftModifier ? 50 : 5;
    const QPoint way((key == Qt::Key_Right) - (key == Qt::Key_Left), (key == Qt::Key_Down) - (key == Qt::Key_Up));
    if (!way.isNull())
        return QCursor::setPos(QCursor::pos() + way * step);
    if (key == Qt::Key_Escape)
        m_corner.reset();
    if (key == Qt::Key_Escape || (m_corner && (key == Qt::Key_Return || key == Qt::Key_Enter)))
        Finish();
    else if (key == Qt::Key_Return || key == Qt::Key_Enter)
        Begin(m_pointer);
}
