#include "Common/ThemeLib/Controls/CMirellFancySlider.h"

#include "Common/ThemeLib/Look.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>

namespace {

constexpr double Knob = 5.5, TrackHeight = 3;

// From one axis of the curve to the other, in straight lines between its points.
double Interpolate(const std::vector<ResponseCurvePoint>& curve, double share, double ResponseCurvePoint::*from,
    double ResponseCurvePoint::*to)
{
    const auto next
        = std::find_if(curve.begin() + 1, curve.end(), [&](const auto& point) { return point.*from >= share; });
    if (next == curve.end())
        return share;
    const auto last = next - 1;
    const double width = *next.*from - *last.*from;
    return width > 0 ? std::lerp(*last.*to, *next.*to, (share - *last.*from) / width) : *next.*to;
}

} // namespace

CMirellFancySlider::CMirellFancySlider(QWidget* parent)
    : CValueControl(parent)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void CMirellFancySlider::SetTrackGradient(TrackGradient gradient)
{
    static const QColor grey(0x80, 0x80, 0x80);
    switch (gradient) {
    case TrackGradient::None:
        return SetTrackColors({});
    case TrackGradient::GreenToMagenta:
        return SetTrackColors({Qt::green, grey, grey, Qt::magenta});
    case TrackGradient::BlueToYellow:
        return SetTrackColors({Qt::blue, grey, grey, Qt::yellow});
    case TrackGradient::Red:
        return SetTrackColors({QColor(0xE6, 0, 0)});
    case TrackGradient::Green:
        return SetTrackColors({QColor(0, 0xB3, 0)});
    case TrackGradient::Blue:
        return SetTrackColors({Qt::blue});
    case TrackGradient::Grey:
        return SetTrackColors({Qt::black, Qt::white});
    case TrackGradient::Hue:
        return SetTrackColors({Qt::red, Qt::yellow, Qt::green, Qt::cyan, Qt::blue, Qt::magenta, Qt::red});
    case TrackGradient::BlueToRed:
        return SetTrackColors({Qt::blue, Qt::red});
    }
}

void CMirellFancySlider::SetTrackColors(std::vector<QColor> colors)
{
    m_colors = std::move(colors);
    update();
}

// Between values and places

double CMirellFancySlider::ShareOf(double value) const
{
    const double share = CValueControl::ShareOf(value);
    if (m_curve.size() < 2)
        return share;
    if (!IsBipolar())
        return Interpolate(m_curve, share, &ResponseCurvePoint::value, &ResponseCurvePoint::position);
    const double away
        = Interpolate(m_curve, std::abs(share - .5) * 2, &ResponseCurvePoint::value, &ResponseCurvePoint::position);
    return share < .5 ? .5 - away / 2 : .5 + away / 2;
}

double CMirellFancySlider::ValueAt(double share) const
{
    share = std::clamp(share, 0., 1.);
    if (m_curve.size() < 2)
        return CValueControl::ValueAt(share);
    if (!IsBipolar())
        return CValueControl::ValueAt(
            Interpolate(m_curve, share, &ResponseCurvePoint::position, &ResponseCurvePoint::value));
    const double away
        = Interpolate(m_curve, std::abs(share - .5) * 2, &ResponseCurvePoint::position, &ResponseCurvePoint::value);
    return CValueControl::ValueAt(share < .5 ? .5 - away / 2 : .5 + away / 2);
}

QRectF CMirellFancySlider::TrackRect() const
{
    return {Knob, (height() - TrackHeight) / 2, width() - 2 * Knob, TrackHeight};
}

// The mouse

void CMirellFancySlider::FollowMouse(const QMouseEvent& event, Settled settled)
{
    const QRectF track = TrackRect();
    SetValueByUser(ValueAt((event.position().x() - track.left()) / std::max(1., track.width())), settled);
}

void CMirellFancySlider::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        FollowMouse(*event, Settled::No);
}

void CMirellFancySlider::mouseMoveEvent(QMouseEvent* event)
{
    if (event->buttons() & Qt::LeftButton)
        FollowMouse(*event, Settled::No);
}

void CMirellFancySlider::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        SetValueByUser(GetValue(), Settled::Yes);
}

// Painting

void CMirellFancySlider::PaintControl(QPainter& painter)
{
    const QRectF track = TrackRect();
    const double middle = track.center().y();
    const auto placeOf = [&](double value) { return track.left() + track.width() * ShareOf(value); };
    const double knob = placeOf(GetValue()), standard = placeOf(Standard());

    painter.setRenderHint(QPainter::Antialiasing);
    if (m_colors.empty()) {
        Look::Box(painter, track, Look::Track(), {}, TrackHeight / 2);
        const double from = IsBipolar() ? placeOf(0) : track.left();
        if (isEnabled())
            Look::Box(painter, QRectF(std::min(from, knob), track.top(), std::abs(knob - from), TrackHeight),
                Look::Accent(), {}, TrackHeight / 2);
    } else {
        QLinearGradient ramp(track.topLeft(), track.topRight());
        for (size_t i = 0; i < m_colors.size(); ++i)
            ramp.setColorAt(m_colors.size() > 1 ? double(i) / double(m_colors.size() - 1) : 0, m_colors[i]);
        painter.setOpacity(isEnabled() ? 1 : .6);
        painter.setPen(Qt::NoPen);
        painter.setBrush(ramp);
        painter.drawRoundedRect(track, TrackHeight / 2, TrackHeight / 2);
        painter.setOpacity(1);
    }
    if (Standard() > Least() && Standard() < Greatest())
        painter.fillRect(QRectF(standard - .5, middle + 4, 1, 3), Look::Track());

    const QColor face = !isEnabled() ? Look::Track() : Look::IsDark() ? Look::Text() : QColor(Qt::white);
    const QColor edge = ShowsFocus() ? Look::Accent() : Look::IsDark() ? Look::Pane() : QColor(0x8C, 0x8C, 0x8C);
    Look::Box(painter, QRectF(knob - Knob, middle - Knob, 2 * Knob, 2 * Knob), IsHovered() ? face.lighter(108) : face,
        edge, Knob);
}
