#include "Common/ThemeLib/Controls/CMirellFancySlider.h"

#include "Common/ThemeLib/Look.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <cmath>

namespace {

constexpr double Knob = 5.5, TrackHeight = 3, WideTrackHeight = 7;
constexpr double Steepness = 4.8; // of the logarithmic track: its first half covers a twelfth of the range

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

std::vector<QColor> ColorsOf(TrackGradient gradient)
{
    const QColor grey(0xB4B4B4), red(0xD9453F), green(0x4FAE58), blue(0x4A73DB), magenta(0xCB62C4);
    switch (gradient) {
    case TrackGradient::GreenToMagenta:
        return {green, grey, magenta};
    case TrackGradient::BlueToYellow:
        return {blue, grey, QColor(0xE6B840)};
    case TrackGradient::Red:
        return {red};
    case TrackGradient::Green:
        return {green};
    case TrackGradient::Blue:
        return {blue};
    case TrackGradient::Grey:
        return {Qt::black, Qt::white};
    case TrackGradient::Hue:
        return {Qt::red, Qt::yellow, Qt::green, Qt::cyan, Qt::blue, Qt::magenta, Qt::red};
    case TrackGradient::BlueToRed:
        return {blue, red};
    case TrackGradient::CyanToRed:
        return {QColor(0x3FC4CC), magenta, red};
    case TrackGradient::GreenBlueRedAcross:
        return {green, blue, red};
    case TrackGradient::GreenBlueAcross:
        return {green, blue};
    default:
        return {};
    }
}

QBrush Ramp(const std::vector<QColor>& colors, QPointF from, QPointF to)
{
    QLinearGradient ramp(from, to);
    for (size_t i = 0; i < colors.size(); ++i)
        ramp.setColorAt(colors.size() > 1 ? double(i) / double(colors.size() - 1) : 0, colors[i]);
    return ramp;
}

QBrush Checkers(const QRectF& track)
{
    QImage squares(2, 2, QImage::Format_RGB32);
    squares.fill(Look::Line());
    squares.setPixelColor(0, 0, Look::Dim());
    squares.setPixelColor(1, 1, Look::Dim());
    QBrush brush(squares);
    brush.setTransform(QTransform::fromTranslate(0, track.top()).scale(track.height() / 2, track.height() / 2));
    return brush;
}

// The theme names a channel's colours from the greatest value downwards. One that fades has them across the track.
std::vector<QBrush> ChannelBrushes(const std::string& key, const QRectF& track)
{
    const auto channel = GetCurrentTheme()->GetElement("ThickSlider")->GetChild("ChannelVertical")->GetChild(key);
    const auto has = [&](const char* color) { return channel->GetColorRef(color) != Theme::InvalidColor; };
    const bool fades = has("FadeOverlayColor1");
    QLinearGradient ramp(track.topRight(), fades ? track.bottomRight() : track.topLeft());
    ramp.setColorAt(0, channel->GetColor("BackgroundGradient1"));
    ramp.setColorAt(1, channel->GetColor(has("BackgroundGradient3") ? "BackgroundGradient3" : "BackgroundGradient2"));
    if (has("BackgroundGradient3"))
        for (const double side : {-1, 1})
            ramp.setColorAt(.5 + side * (key == "VibranceTall" ? .17 : .05), channel->GetColor("BackgroundGradient2"));
    if (!fades)
        return {ramp};
    return {ramp,
        Ramp({channel->GetColor("FadeOverlayColor1", 0), channel->GetColor("FadeOverlayColor2")}, track.topRight(),
            track.topLeft())};
}

} // namespace

CMirellFancySlider::CMirellFancySlider(QWidget* parent)
    : CValueControl(parent)
{
    SetOrientation(Qt::Horizontal);
}

void CMirellFancySlider::SetOrientation(Qt::Orientation orientation)
{
    m_isVertical = orientation == Qt::Vertical;
    const QSizePolicy lying(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setSizePolicy(m_isVertical ? lying.transposed() : lying);
    update();
}

QSize CMirellFancySlider::sizeHint() const
{
    return m_isVertical ? QSize(20, m_channel.ends_with("Tall") ? 220 : 85) : QSize(140, 20);
}

void CMirellFancySlider::SetTrackGradient(TrackGradient gradient)
{
    SetTrackColors(ColorsOf(gradient));
    m_gradient = gradient;
}

void CMirellFancySlider::SetTrackColors(std::vector<QColor> colors)
{
    m_colors = std::move(colors);
    m_gradient = TrackGradient::None;
    m_channel.clear();
    update();
}

void CMirellFancySlider::SetChannel(std::string key)
{
    SetTrackColors({});
    m_channel = std::move(key);
    updateGeometry();
}

void CMirellFancySlider::SetResponseCurve(std::vector<ResponseCurvePoint> curve)
{
    m_curve = std::move(curve);
    m_isLogarithmic = false;
    update();
}

void CMirellFancySlider::SetLogarithmic()
{
    m_isLogarithmic = true;
    update();
}

void CMirellFancySlider::SetHighlighted(bool isOn)
{
    if (std::exchange(m_isHighlighted, isOn) != isOn)
        update();
}

// Between values and places

double CMirellFancySlider::ShareOf(double value) const
{
    const double share = CValueControl::ShareOf(value);
    if (m_isLogarithmic)
        return std::log1p(share * std::expm1(Steepness)) / Steepness;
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
    if (m_isLogarithmic)
        return CValueControl::ValueAt(std::expm1(share * Steepness) / std::expm1(Steepness));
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
    const QSize lying = m_isVertical ? size().transposed() : size();
    const double thickness
        = !m_channel.empty() || m_gradient >= TrackGradient::GreenBlueRedAcross ? WideTrackHeight : TrackHeight;
    return {Knob, (lying.height() - thickness) / 2, std::max(1., lying.width() - 2 * Knob), thickness};
}

double CMirellFancySlider::AlongTrack(double value) const
{
    return TrackRect().left() + TrackRect().width() * ShareOf(value);
}

// The mouse

double CMirellFancySlider::AlongTrack(const QMouseEvent& event) const
{
    return m_isVertical ? height() - event.position().y() : event.position().x();
}

// Taking the knob changes nothing; beside it, the knob comes to the pointer.
void CMirellFancySlider::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    const double beside = AlongTrack(*event) - AlongTrack(GetValue());
    const bool takesKnob = std::abs(beside) <= Knob;
    m_grip = takesKnob ? beside : 0;
    if (!takesKnob)
        mouseMoveEvent(event);
    update();
}

void CMirellFancySlider::mouseMoveEvent(QMouseEvent* event)
{
    if (m_grip)
        DragTo(ValueAt((AlongTrack(*event) - *m_grip - TrackRect().left()) / TrackRect().width()));
}

void CMirellFancySlider::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    m_grip.reset();
    update();
    EndDrag();
}

bool CMirellFancySlider::event(QEvent* event)
{
    if (event->type() == QEvent::EnabledChange)
        m_grip.reset();
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease)
        update(); // Shift shows
    return CValueControl::event(event);
}

// Painting

void CMirellFancySlider::PaintTrack(QPainter& painter) const
{
    const QRectF track = TrackRect();
    const double radius = track.height() / 2;
    std::vector<QBrush> layers;
    if (!m_channel.empty())
        layers = ChannelBrushes(m_channel, track);
    else if (m_gradient == TrackGradient::Checkered)
        layers = {Checkers(track)};
    else if (m_gradient == TrackGradient::Speckled)
        layers = {Look::Line(), QBrush(Look::Dim(), Qt::Dense6Pattern)};
    else if (!m_colors.empty())
        layers
            = {Ramp(m_colors, track.topLeft(), track.height() > TrackHeight ? track.bottomLeft() : track.topRight())};

    if (layers.empty()) {
        Look::Box(painter, track, ThemeColor("Slider/Channel/Track"), {}, radius);
        const double from = Least() < 0 ? AlongTrack(std::min(Greatest(), 0.)) : track.left(),
                     to = AlongTrack(GetValue());
        if (isEnabled())
            Look::Box(painter, QRectF(std::min(from, to), track.top(), std::abs(to - from), track.height()),
                ThemeColor("Slider/Channel/Selection"), {}, radius);
        return;
    }
    painter.setOpacity(isEnabled() ? 1 : .4);
    painter.setPen(Qt::NoPen);
    for (const QBrush& layer : layers) {
        painter.setBrush(layer);
        painter.drawRoundedRect(track, radius, radius);
    }
    if (!m_channel.empty()) // its ends may be as dark or as light as the pane
        Look::Box(painter, track, {}, Look::Track(), radius);
    painter.setOpacity(1);
}

void CMirellFancySlider::PaintControl(QPainter& painter)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    if (m_isVertical) {
        painter.translate(0, height());
        painter.rotate(-90);
    }
    const QRectF track = TrackRect();
    const QPointF knob(AlongTrack(GetValue()), track.center().y());
    const bool isActive = isEnabled() && (m_grip || m_isHighlighted);
    if ((isActive || IsHovered()) && QGuiApplication::queryKeyboardModifiers() & Qt::ShiftModifier) // large steps
        Look::Box(painter, QRectF(knob - QPointF(9, 9), QSizeF(18, 18)), Look::Select(), {}, 9);

    PaintTrack(painter);
    if (Standard() > Least() && Standard() < Greatest())
        painter.fillRect(QRectF(AlongTrack(Standard()) - .5, track.bottom() + 2.5, 1, 3), Look::Track());

    const QColor face = ThemeColor(!isEnabled() ? "Slider/Thumb/BackgroundDisabled"
            : isActive                          ? "Slider/Thumb/BackgroundPressed"
                                                : "Slider/Thumb/Background");
    const QColor edge = ShowsFocus() ? Look::Accent() : ThemeColor("Slider/Thumb/Line");
    Look::Box(painter, QRectF(knob - QPointF(Knob, Knob), QSizeF(2 * Knob, 2 * Knob)),
        IsHovered() ? face.lighter(108) : face, edge, Knob);
    painter.restore();
}
