#include "Common/UIControls/Wheels/CBrightnessSelector.h"

#include "Common/PImage/Curves.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

constexpr double Tip = 5;

// Of a handle, which has its number inside.
int Width()
{
    return Look::ForText(28);
}

int Height()
{
    return Look::ForText(16) + int(Tip);
}

bool IsUpper(size_t handle)
{
    return handle == 1 || handle == 2;
}

} // namespace

CBrightnessSelector::CBrightnessSelector(QWidget* parent)
    : CThemedControl(parent)
{
    setMouseTracking(true);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    setAccessibleName(orv::Str(116011, "Brightness range"));
}

void CBrightnessSelector::SetRange(const Range& range)
{
    for (size_t i = 0; i < range.size(); ++i)
        m_range[i] = std::clamp(range[i], i ? m_range[i - 1] : 0, 255);
    ShowNewValue();
}

void CBrightnessSelector::SetInverted(bool isInverted)
{
    m_isInverted = isInverted;
    update();
}

void CBrightnessSelector::SetMarker(int brightness)
{
    m_marker.MoveTo(brightness >= 0 && brightness <= 255 ? std::optional<double>(brightness) : std::nullopt);
}

std::array<uint8_t, 256> CBrightnessSelector::GetWeights(int spread) const
{
    const auto [begins, full, stillFull, ends] = m_range;
    const int rise = std::min(stillFull, full + spread / 4);
    auto weights = orv::IP_MakeTrapezoidTable(std::max(0, begins - spread), rise,
        spread ? std::max(rise + 1, stillFull - spread / 4) : stillFull, std::min(255, ends + spread));
    if (m_isInverted)
        for (uint8_t& weight : weights)
            weight = 255 - weight;
    return weights;
}

QString CBrightnessSelector::GetValueText() const
{
    const QStringList names{orv::Str(116012, "Begins at %1"), orv::Str(116013, "Full from %1"),
        orv::Str(116014, "Full up to %1"), orv::Str(116015, "Ends at %1")};
    return names[qsizetype(m_chosen)].arg(m_range[m_chosen]);
}

QSize CBrightnessSelector::sizeHint() const
{
    return {256, 34 + 2 * Height()};
}

// Mouse and keyboard

QRectF CBrightnessSelector::Strip() const
{
    return QRectF(rect()).adjusted(Width() / 2., Height(), -Width() / 2., -Height());
}

double CBrightnessSelector::PlaceOf(double brightness) const
{
    return Strip().left() + Strip().width() * brightness / 255;
}

QRectF CBrightnessSelector::HandleRect(size_t handle) const
{
    const double left = PlaceOf(m_range[handle]) - Width() / 2.;
    return {left, IsUpper(handle) ? 0 : Strip().bottom(), double(Width()), double(Height())};
}

// Of two that lie on each other, the one that was moved last; at an end of the strip, the one that can leave it.
std::optional<size_t> CBrightnessSelector::HandleAt(QPointF place) const
{
    const size_t left = place.y() < height() / 2. ? 1 : 0, right = 3 - left;
    const bool hitsLeft = HandleRect(left).contains(place), hitsRight = HandleRect(right).contains(place);
    if (hitsLeft && hitsRight)
        return m_range[right] < 13 || (m_chosen == right && m_range[left] <= 242) ? right : left;
    return hitsLeft ? std::optional(left) : hitsRight ? std::optional(right) : std::nullopt;
}

void CBrightnessSelector::Choose(size_t handle)
{
    m_chosen = handle;
    m_slope = handle < 2 ? m_range[1] - m_range[0] : m_range[3] - m_range[2];
    ShowNewValue();
}

void CBrightnessSelector::MoveChosen(int brightness)
{
    const Range before = m_range;
    Range range = m_range;
    if (m_chosen == 1) {
        range[1] = std::clamp(brightness, 0, range[2]);
        range[0] = range[1] - m_slope;
    } else if (m_chosen == 2) {
        range[2] = std::clamp(brightness, range[1], 255);
        range[3] = range[2] + m_slope;
    } else {
        range[m_chosen] = m_chosen == 0 ? std::min(brightness, range[1]) : brightness;
    }
    SetRange(range);
    if (m_range != before)
        Q_EMIT RangeChanged();
}

void CBrightnessSelector::mousePressEvent(QMouseEvent* event)
{
    if (const auto handle = HandleAt(event->position()); handle && event->button() == Qt::LeftButton) {
        Choose(*handle);
        m_grip = event->position().x() - PlaceOf(m_range[*handle]);
    }
}

void CBrightnessSelector::mouseMoveEvent(QMouseEvent* event)
{
    if (m_grip)
        return MoveChosen(
            qRound((event->position().x() - *m_grip - Strip().left()) / std::max(1., Strip().width()) * 255));
    if (const auto hot = HandleAt(event->position()); std::exchange(m_hot, hot) != hot) {
        setCursor(hot ? Qt::SizeHorCursor : Qt::ArrowCursor);
        update();
    }
}

void CBrightnessSelector::mouseReleaseEvent(QMouseEvent* /*event*/)
{
    if (std::exchange(m_grip, {}))
        Q_EMIT EditEnded();
    update();
}

void CBrightnessSelector::leaveEvent(QEvent* /*event*/)
{
    m_hot.reset();
}

void CBrightnessSelector::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    const int direction = (key == Qt::Key_Right || key == Qt::Key_Up) - (key == Qt::Key_Left || key == Qt::Key_Down);
    if (key == Qt::Key_PageUp || key == Qt::Key_PageDown)
        return Choose(size_t(std::clamp(int(m_chosen) + (key == Qt::Key_PageUp ? 1 : -1), 0, 3)));
    if (!direction)
        return CThemedControl::keyPressEvent(event);
    Choose(m_chosen);
    MoveChosen(m_range[m_chosen] + direction * (event->modifiers() & Qt::ShiftModifier ? 10 : 1));
    Q_EMIT EditEnded();
}

// Painting

void CBrightnessSelector::PaintControl(QPainter& painter)
{
    const QRectF strip = Strip();
    painter.setOpacity(isEnabled() ? 1 : .35);
    QLinearGradient greys(strip.topLeft(), strip.topRight());
    greys.setStops({{0, Qt::black}, {1, Qt::white}});
    painter.fillRect(strip, greys);
    Look::Box(painter, strip, {}, Look::Track(), 0);

    const double none = m_isInverted ? strip.top() : strip.bottom(), all = m_isInverted ? strip.bottom() : strip.top();
    QPolygonF outline{{strip.left(), none}};
    for (size_t handle = 0; handle < m_range.size(); ++handle)
        outline << QPointF(PlaceOf(m_range[handle]), IsUpper(handle) ? all : none);
    outline << QPointF(strip.right(), none);
    QColor tint = Look::Accent();
    tint.setAlpha(70);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(tint);
    painter.drawPolygon(QPolygonF(outline) << strip.bottomRight() << strip.bottomLeft());
    painter.setPen(QPen(Look::Accent(), 2, Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin));
    painter.drawPolyline(outline);

    const auto upright = [&](double brightness, const QPen& pen) {
        painter.setPen(pen);
        painter.drawLine(
            QPointF(PlaceOf(brightness), strip.top() + 2), QPointF(PlaceOf(brightness), strip.bottom() - 2));
    };
    if (const auto marker = m_marker.Place()) {
        upright(*marker, QPen(Qt::black, 3));
        upright(*marker, QPen(Qt::white, 1.5, Qt::DashLine));
    }
    if (m_grip && !IsUpper(m_chosen) && std::abs(m_range[m_chosen] - m_range[m_chosen ? 2 : 1]) < 2)
        upright(m_range[m_chosen], QPen(QColor(0xE5484D), 3)); // a hard edge, which shows in a picture

    painter.setFont(Look::Small());
    for (size_t turn = 1; turn <= m_range.size(); ++turn) { // the chosen one lies on top
        const size_t handle = (m_chosen + turn) % m_range.size();
        const bool isActive = m_grip ? handle == m_chosen : handle == m_hot || (ShowsFocus() && handle == m_chosen);
        const double x = PlaceOf(m_range[handle]), edge = IsUpper(handle) ? strip.top() : strip.bottom();
        const double base = edge + (IsUpper(handle) ? -Tip : Tip);
        const QRectF plate = HandleRect(handle).adjusted(0, IsUpper(handle) ? 0 : Tip, 0, IsUpper(handle) ? -Tip : 0);
        painter.setPen(Qt::NoPen);
        painter.setBrush(isActive ? Look::Accent() : Look::Dim());
        painter.drawPolygon(QPolygonF({{x, edge}, {x - Tip, base}, {x + Tip, base}}));
        Look::Box(
            painter, plate, isActive ? Look::Accent() : Look::Raised(), isActive ? Look::Accent() : Look::Dim(), 3);
        painter.setPen(isActive ? Look::OnAccent() : Look::Text());
        painter.drawText(plate, Qt::AlignCenter, QLocale().toString(m_range[handle]));
    }
}
