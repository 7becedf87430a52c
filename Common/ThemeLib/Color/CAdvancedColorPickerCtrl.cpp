#include "Common/ThemeLib/Color/CAdvancedColorPickerCtrl.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QMouseEvent>
#include <QPainter>

QColor Hsv::ToColor() const
{
    return QColor::fromHsvF(float(parts[Hue] * 359 / 360), float(parts[Saturation]), float(parts[Value])).rgb();
}

Hsv Hsv::With(const QColor& color) const
{
    if (color.rgb() == ToColor().rgb())
        return *this;
    const double hue = color.hsvHueF();
    return {{hue < 0 ? parts[Hue] : std::min(1., hue * 360 / 359),
        color.value() == 0 ? parts[Saturation] : color.hsvSaturationF(), color.valueF()}};
}

CAdvancedColorPickerCtrl::CAdvancedColorPickerCtrl(Shape shape, QWidget* parent)
    : CThemedControl(parent)
    , m_shape(shape)
{
    setSizePolicy(shape == Shape::Bar ? QSizePolicy::Fixed : QSizePolicy::Expanding,
        shape == Shape::Strip ? QSizePolicy::Fixed : QSizePolicy::Expanding);
    SetChannel(Hsv::Hue);
}

void CAdvancedColorPickerCtrl::SetChannel(Hsv::Channel channel)
{
    m_channel = channel;
    setAccessibleName(m_shape == Shape::Plane ? orv::Str(115057, "Colour field")
            : channel == Hsv::Hue             ? orv::Str(115045, "Hue")
            : channel == Hsv::Saturation      ? orv::Str(115046, "Saturation")
                                              : orv::Str(115047, "Brightness"));
    update();
}

void CAdvancedColorPickerCtrl::SetHsv(const Hsv& hsv)
{
    if (std::exchange(m_hsv, hsv) != hsv)
        ShowNewValue();
}

QString CAdvancedColorPickerCtrl::GetValueText() const
{
    return m_hsv.ToColor().name().toUpper();
}

QSize CAdvancedColorPickerCtrl::sizeHint() const
{
    return {m_shape == Shape::Bar ? 28 : 220, m_shape == Shape::Strip ? 28 : 200};
}

std::optional<Hsv::Channel> CAdvancedColorPickerCtrl::Across() const
{
    if (m_shape == Shape::Bar)
        return {};
    return m_shape == Shape::Strip ? m_channel : m_channel == Hsv::Hue ? Hsv::Saturation : Hsv::Hue;
}

std::optional<Hsv::Channel> CAdvancedColorPickerCtrl::Upwards() const
{
    if (m_shape == Shape::Strip)
        return {};
    return m_shape == Shape::Bar ? m_channel : m_channel == Hsv::Value ? Hsv::Saturation : Hsv::Value;
}

QRectF CAdvancedColorPickerCtrl::Area() const
{
    return QRectF(rect()).adjusted(6, 6, -6, -6);
}

Hsv CAdvancedColorPickerCtrl::Moved(Hsv hsv, std::optional<double> across, std::optional<double> upwards) const
{
    if (across && Across())
        hsv.parts[*Across()] = std::clamp(*across, 0., 1.);
    if (upwards && Upwards())
        hsv.parts[*Upwards()] = std::clamp(*upwards, 0., 1.);
    return hsv;
}

void CAdvancedColorPickerCtrl::Pick(const Hsv& hsv)
{
    if (hsv == m_hsv)
        return;
    SetHsv(hsv);
    Q_EMIT Picked(hsv);
}

void CAdvancedColorPickerCtrl::mousePressEvent(QMouseEvent* event)
{
    mouseMoveEvent(event);
}

void CAdvancedColorPickerCtrl::mouseMoveEvent(QMouseEvent* event)
{
    if (!(event->buttons() & Qt::LeftButton))
        return;
    const QRectF area = Area();
    std::optional across = (event->position().x() - area.left()) / area.width();
    std::optional upwards = (area.bottom() - event->position().y()) / area.height();
    if (m_shape == Shape::Plane && event->modifiers() & Qt::ControlModifier)
        across.reset();
    if (m_shape == Shape::Plane && event->modifiers() & Qt::ShiftModifier)
        upwards.reset();
    Pick(Moved(m_hsv, across, upwards));
}

void CAdvancedColorPickerCtrl::mouseDoubleClickEvent(QMouseEvent* /*event*/)
{
    Q_EMIT DoubleClicked();
}

void CAdvancedColorPickerCtrl::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    const double step = (event->modifiers() & Qt::ShiftModifier ? 1. / 255 : .05)
        * (key == Qt::Key_Left || key == Qt::Key_Down ? -1 : 1);
    if ((key == Qt::Key_Left || key == Qt::Key_Right) && Across())
        Pick(Moved(m_hsv, m_hsv.parts[*Across()] + step, {}));
    else if ((key == Qt::Key_Up || key == Qt::Key_Down) && Upwards())
        Pick(Moved(m_hsv, {}, m_hsv.parts[*Upwards()] + step));
    else
        CThemedControl::keyPressEvent(event);
}

void CAdvancedColorPickerCtrl::PaintControl(QPainter& painter)
{
    // Hues are shown pure, so that they can be told apart while the colour is dark.
    Hsv shown = m_hsv;
    if (m_shape != Shape::Plane && m_channel == Hsv::Hue)
        shown.parts = {0, 1, 1};
    else if (m_shape == Shape::Plane && m_channel != Hsv::Hue)
        shown.parts[m_channel] = 1;

    // Between these few samples the colours run straight, so stretching them is exact, and takes no time.
    const auto samples = [](auto channel) { return !channel ? 1 : *channel == Hsv::Hue ? 61 : 17; };
    QImage field(samples(Across()), samples(Upwards()), QImage::Format_RGB32);
    const QSizeF steps = QSize(field.width() - 1, field.height() - 1).expandedTo({1, 1});
    for (int y = 0; y < field.height(); ++y)
        for (int x = 0; x < field.width(); ++x)
            field.setPixelColor(x, y, Moved(shown, x / steps.width(), 1 - y / steps.height()).ToColor());
    const QRectF area = Area();
    painter.setOpacity(isEnabled() ? 1 : .4);
    painter.setRenderHints(QPainter::SmoothPixmapTransform | QPainter::Antialiasing);
    painter.drawImage(area, field, QRectF(QPointF(Across() ? .5 : 0, Upwards() ? .5 : 0), steps));

    QRectF marker(QPointF(),
        m_shape == Shape::Plane     ? QSizeF(10, 10)
            : m_shape == Shape::Bar ? QSizeF(22, 6)
                                    : QSizeF(6, 22));
    marker.moveCenter({area.left() + area.width() * (Across() ? m_hsv.parts[*Across()] : .5),
        area.bottom() - area.height() * (Upwards() ? m_hsv.parts[*Upwards()] : .5)});
    const double radius = std::min(marker.width(), marker.height()) / 2;
    for (const QPen& pen : {QPen(QColor(0, 0, 0, 150), 3.5), QPen(Qt::white, 1.5)}) {
        painter.setPen(pen);
        painter.drawRoundedRect(marker, radius, radius);
    }
    painter.setBrush(Qt::NoBrush);
}
