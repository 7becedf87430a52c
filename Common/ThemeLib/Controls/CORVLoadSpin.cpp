#include "Common/ThemeLib/Controls/CORVLoadSpin.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPainter>

CORVLoadSpin::CORVLoadSpin(QWidget* parent, int size)
    : QWidget(parent)
{
    setFixedSize(size, size);
    setAttribute(Qt::WA_TransparentForMouseEvents);
}

void CORVLoadSpin::Start()
{
    if (!IsRunning())
        m_timer.start(40, this);
    setAccessibleName(orv::Str(115070, "Working"));
    update();
}

void CORVLoadSpin::Stop()
{
    m_timer.stop();
    setAccessibleName({});
    update();
}

void CORVLoadSpin::DrawFrame(QPainter& painter, const QRectF& cell) const
{
    const double line = std::max(2., width() / 10.);
    QRectF circle(0, 0, width() - line, width() - line);
    circle.moveCenter(cell.center());
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Look::Line(), line));
    painter.drawArc(circle, 0, 360 * 16);
    painter.setPen(QPen(Look::Accent(), line, Qt::SolidLine, Qt::RoundCap));
    painter.drawArc(circle, -m_degrees * 16, 100 * 16);
    painter.restore();
}

void CORVLoadSpin::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    if (IsRunning())
        DrawFrame(painter, rect());
}

void CORVLoadSpin::timerEvent(QTimerEvent* /*event*/)
{
    m_degrees = (m_degrees + 15) % 360;
    update();
    Q_EMIT Turned();
}
