#include "Common/UIControls/Progress/CEZSnakeCtrl.h"

#include "Common/ThemeLib/Look.h"

#include <cmath>

namespace {

constexpr double s_length = 0.3; // of the bar
constexpr int s_roundTripMs = 2400;

} // namespace

CEZSnakeCtrl::CEZSnakeCtrl(QWidget* parent)
    : QWidget(parent)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setAttribute(Qt::WA_TransparentForMouseEvents);
}

void CEZSnakeCtrl::showEvent(QShowEvent*)
{
    m_moving.start();
    m_timer.start(25, this);
}

void CEZSnakeCtrl::hideEvent(QHideEvent*)
{
    m_timer.stop();
}

void CEZSnakeCtrl::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_timer.timerId())
        update();
    else
        QWidget::timerEvent(event);
}

void CEZSnakeCtrl::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    const double radius = height() / 2.;
    Look::Box(painter, rect(), Look::Track(), {}, radius);
    // Slower at the ends, where it turns.
    const double phase = static_cast<double>(m_moving.elapsed() % s_roundTripMs) / s_roundTripMs;
    const double place = (1 - std::cos(2 * M_PI * phase)) / 2;
    const double length = width() * s_length;
    Look::Box(painter, QRectF(place * (width() - length), 0, length, height()), Look::Accent(), {}, radius);
}
