#include "Common/ZozuDez/View/Rulers/CRulerControls.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/Rulers/CRulerGuides.h"

#include <QMenu>
#include <QMouseEvent>
#include <QPainter>

namespace orv {

namespace {

constexpr double LeastTickGap = 5;

// Into how many parts the way between two numbers is divided.
int CountTicks(int labelStep, double length, RulerUnit unit)
{
    const bool isHalved = unit == RulerUnit::Inches && labelStep <= 2;
    for (const int count : isHalved ? std::array{32, 16, 8, 4} : std::array{20, 10, 5, 2}) {
        const bool arePixelsWhole = unit != RulerUnit::Pixels || labelStep % count == 0;
        if (length / count >= LeastTickGap && arePixelsWhole)
            return count;
    }
    return 1;
}

} // namespace

int GetRulerLabelStep(double lengthOfUnit, RulerUnit unit)
{
    constexpr std::pair<double, int> Steps[] = {{0.011, 10000}, {0.022, 5000}, {0.055, 2000}, {0.11, 1000}, {0.22, 500},
        {0.55, 200}, {1.1, 100}, {2.2, 50}, {4.4, 25}, {11, 10}, {22, 5}, {55, 2}};
    for (const auto& [below, step] : Steps)
        if (lengthOfUnit < below && (step != 100 || unit == RulerUnit::Pixels))
            return step;
    return 1;
}

CRulerControls::CRulerControls(Qt::Orientation orientation, CEditDIBView& view, QWidget* parent)
    : QWidget(parent)
    , m_isHorizontal(orientation == Qt::Horizontal)
    , m_view(view)
{
    m_isHorizontal ? setFixedHeight(Thickness) : setFixedWidth(Thickness);
    setAccessibleName(m_isHorizontal ? Str(142039, "Top ruler") : Str(142040, "Left ruler"));
    setToolTip(Str(142041, "Drag onto the picture to add a guide"));
    setAttribute(Qt::WA_OpaquePaintEvent);
    connect(&view, &CLayerView::GeometryChanged, this, qOverload<>(&QWidget::update));
    connect(&view, &CEditDIBView::PointerMoved, this, qOverload<>(&QWidget::update));
}

void CRulerControls::SetUnit(RulerUnit unit)
{
    m_unit = unit;
    update();
}

void CRulerControls::SetResolution(double pixelsPerInch)
{
    if (pixelsPerInch >= 0.01 && pixelsPerInch <= 1e6) // files say anything
        m_pixelsPerInch = pixelsPerInch;
    update();
}

double CRulerControls::PixelsPerUnit() const
{
    switch (m_unit) {
    case RulerUnit::Centimetres:
        return m_pixelsPerInch / 2.54;
    case RulerUnit::Inches:
        return m_pixelsPerInch;
    case RulerUnit::Percent:
        return (m_isHorizontal ? m_view.GetImageSize().width() : m_view.GetImageSize().height()) / 100.0;
    default:
        return 1;
    }
}

void CRulerControls::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    painter.fillRect(rect(), Look::Bar());
    const auto drawTick = [&](double place, int length, const QColor& colour) {
        const int at = int(std::floor(place));
        painter.fillRect(
            m_isHorizontal ? QRect(at, Thickness - length, 1, length) : QRect(Thickness - length, at, length, 1),
            colour);
    };
    painter.fillRect(
        m_isHorizontal ? QRect(0, Thickness - 1, width(), 1) : QRect(Thickness - 1, 0, 1, height()), Look::Line());
    if (m_view.GetImageSize().isEmpty())
        return;

    const double origin = Along(m_view.ImageToViewPoint({})), end = Along(QPointF(width(), height()));
    const double unitLength = Along(m_view.ImageToViewPoint(QPointF(1, 1) * PixelsPerUnit())) - origin;
    const int step = GetRulerLabelStep(unitLength, m_unit);
    const double length = step * unitLength;
    const int ticks = CountTicks(step, length, m_unit);
    QFont font = Look::Small();
    font.setPixelSize(10);
    painter.setFont(font);
    painter.setPen(Look::Dim());
    for (auto i = qint64(std::floor(-origin / length)); length >= 2 && origin + double(i) * length < end; ++i) {
        const double place = origin + double(i) * length;
        drawTick(place, Thickness - 4, Look::Off());
        for (int tick = 1; tick < ticks; ++tick)
            drawTick(place + length * tick / ticks, tick * 2 == ticks ? 8 : 4, Look::Off());
        painter.save();
        painter.translate(m_isHorizontal ? QPointF(std::floor(place) + 4, 11) : QPointF(11, std::floor(place) - 3));
        painter.rotate(m_isHorizontal ? 0 : -90);
        painter.drawText(QPointF(), QString::number(std::abs(i * step)));
        painter.restore();
    }
    if (const std::optional<QPointF> pointer = m_view.GetPointerPosition())
        drawTick(Along(*pointer), Thickness, Look::Accent());
}

void CRulerControls::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    m_view.Guides().BeginNewGuide(m_isHorizontal ? Qt::Horizontal : Qt::Vertical);
    if (m_view.Guides().IsDragging())
        setCursor(m_isHorizontal ? Qt::SplitVCursor : Qt::SplitHCursor);
}

void CRulerControls::mouseMoveEvent(QMouseEvent* event)
{
    m_view.Guides().MoveDragged(m_view.mapFromGlobal(event->globalPosition()));
}

void CRulerControls::mouseReleaseEvent(QMouseEvent* event)
{
    m_view.Guides().EndDrag(m_view.mapFromGlobal(event->globalPosition()));
    unsetCursor();
}

void CRulerControls::contextMenuEvent(QContextMenuEvent* event)
{
    const std::pair<RulerUnit, QString> units[]
        = {{RulerUnit::Pixels, Str(142042, "&Pixels")}, {RulerUnit::Centimetres, Str(142043, "&Centimetres")},
            {RulerUnit::Inches, Str(142044, "&Inches")}, {RulerUnit::Percent, Str(142045, "Pe&r cent")}};
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const auto& [unit, name] : units) {
        QAction* action = menu->addAction(name, this, [this, unit] { Q_EMIT UnitChosen(unit); });
        action->setCheckable(true);
        action->setChecked(unit == m_unit);
    }
    menu->popup(event->globalPos());
}

} // namespace orv
