#include "Common/UIControls/CHistogramMarker.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QMouseEvent>
#include <QPainter>

#include <cmath>

namespace {

constexpr double Inset = 7, HalfWidth = 5.5;

} // namespace

CHistogramMarker::CHistogramMarker(QWidget* parent)
    : CThemedControl(parent)
{
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    setAccessibleName(orv::Str(117004, "Levels"));
}

void CHistogramMarker::SetMarker(Marker marker, int value)
{
    int &black = m_values[Black], &midtone = m_values[Midtone], &white = m_values[White];
    if (marker == Midtone) {
        midtone = std::clamp(value, black + 1, white - 1);
        m_ratio = double(midtone - black) / (white - black);
    } else if (marker != None) {
        m_values[marker] = marker == Black ? std::clamp(value, 0, white - 2) : std::clamp(value, black + 2, 255);
        if (m_keepsRatio)
            midtone = static_cast<int>((white - black) * m_ratio + black + 1e-9);
        midtone = std::clamp(midtone, black + 1, white - 1);
    }
    ShowNewValue();
}

void CHistogramMarker::SetLevels(int black, int white, double gamma)
{
    m_values[Black] = std::clamp(black, 0, 253);
    SetMarker(White, white);
    SetGamma(gamma);
}

void CHistogramMarker::SetGamma(double gamma)
{
    const double power = gamma > 0 ? std::clamp(std::log10(gamma), -1., 1.) : 0;
    const int room = m_values[White] - m_values[Black] - 2;
    SetMarker(Midtone, static_cast<int>((1 - power) * room / 2 + m_values[Black] + 1 + 1e-9));
}

double CHistogramMarker::GetGamma() const
{
    const int room = m_values[White] - m_values[Black] - 2;
    return room > 0 ? std::pow(10, 1 - 2. * (m_values[Midtone] - m_values[Black] - 1) / room) : 1;
}

void CHistogramMarker::SetLimits(int blackLimit, int whiteFloor)
{
    m_blackLimit = blackLimit;
    m_whiteFloor = whiteFloor;
}

QString CHistogramMarker::GetValueText() const
{
    const QString name = m_chosen == Black ? orv::Str(117005, "Black point")
        : m_chosen == Midtone              ? orv::Str(117006, "Midtones")
                                           : orv::Str(117007, "White point");
    return name + u' ' + QLocale().toString(m_values[m_chosen]);
}

// Mouse and keyboard

double CHistogramMarker::PlaceOf(Marker marker) const
{
    return Inset + (width() - 2 * Inset) * m_values[marker] / 255;
}

CHistogramMarker::Marker CHistogramMarker::Nearest(double x) const
{
    return std::ranges::min({White, Midtone, Black}, {}, [&](Marker marker) { return std::abs(PlaceOf(marker) - x); });
}

CHistogramMarker::Marker CHistogramMarker::MarkerAt(double x) const
{
    return std::abs(PlaceOf(Nearest(x)) - x) <= HalfWidth ? Nearest(x) : None;
}

void CHistogramMarker::MoveChosen(int value)
{
    const int before = m_values[m_chosen];
    SetMarker(m_chosen,
        m_chosen == Black       ? std::min(value, m_blackLimit - 1)
            : m_chosen == White ? std::max(value, m_whiteFloor + 3)
                                : value);
    if (m_values[m_chosen] != before) {
        m_isEdited = true;
        Q_EMIT MarkerMoved(m_chosen, m_values[m_chosen]);
    }
}

void CHistogramMarker::EndEdit()
{
    m_grip.reset();
    update();
    if (std::exchange(m_isEdited, false))
        Q_EMIT EditEnded();
}

void CHistogramMarker::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    const double x = event->position().x();
    m_chosen = Nearest(x);
    m_grip = MarkerAt(x) ? x - PlaceOf(m_chosen) : 0;
    mouseMoveEvent(event);
}

void CHistogramMarker::mouseMoveEvent(QMouseEvent* event)
{
    if (m_grip)
        MoveChosen(qRound((event->position().x() - *m_grip - Inset) / std::max(1., width() - 2 * Inset) * 255));
}

void CHistogramMarker::mouseReleaseEvent(QMouseEvent* /*event*/)
{
    EndEdit();
}

void CHistogramMarker::mouseDoubleClickEvent(QMouseEvent* event)
{
    Q_EMIT DoubleClicked(MarkerAt(event->position().x()));
}

void CHistogramMarker::contextMenuEvent(QContextMenuEvent* event)
{
    Q_EMIT MenuRequested(event->reason() == QContextMenuEvent::Keyboard ? m_chosen : MarkerAt(event->x()));
}

void CHistogramMarker::keyPressEvent(QKeyEvent* event)
{
    const int step = event->modifiers() & Qt::ShiftModifier ? 10 : 1;
    switch (event->key()) {
    case Qt::Key_Left:
    case Qt::Key_Down:
        MoveChosen(m_values[m_chosen] - step);
        break;
    case Qt::Key_Right:
    case Qt::Key_Up:
        MoveChosen(m_values[m_chosen] + step);
        break;
    case Qt::Key_Home:
    case Qt::Key_End:
        MoveChosen(event->key() == Qt::Key_Home ? 0 : 255);
        break;
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        m_chosen = Marker(std::clamp<int>(m_chosen + (event->key() == Qt::Key_PageUp ? 1 : -1), Black, White));
        ShowNewValue();
        break;
    default:
        return CThemedControl::keyPressEvent(event);
    }
    EndEdit();
}

void CHistogramMarker::PaintControl(QPainter& painter)
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isEnabled() ? 1 : .4);
    for (const Marker marker : {Black, Midtone, White}) {
        const bool chosen = marker == m_chosen && (m_grip || ShowsFocus());
        const double x = PlaceOf(marker), bottom = height() - 2.5;
        painter.setPen(
            QPen(chosen ? Look::Accent() : Look::Dim(), chosen ? 2 : 1, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.setBrush(QColor(marker == Black ? 0x000000 : marker == Midtone ? 0x7F7F7F : 0xFFFFFF));
        painter.drawPolygon(QPolygonF({{x, 1.5}, {x + HalfWidth, bottom}, {x - HalfWidth, bottom}}));
    }
}
