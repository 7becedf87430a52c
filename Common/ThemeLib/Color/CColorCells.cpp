#include "Common/ThemeLib/Color/CColorCells.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QMouseEvent>
#include <QPainter>

#include <cmath>

namespace {

constexpr double CellWidth = 17, RowHeight = 0.866; // the second in widths
constexpr int Rings = 6;

// What is nearly one of the well-known levels becomes it.
QColor Snapped(const QColor& color, int tolerance)
{
    const auto snap = [=](int level) {
        for (const int known : {0, 255, 128, 192})
            if (std::abs(level - known) < tolerance)
                return known;
        return level;
    };
    return {snap(color.red()), snap(color.green()), snap(color.blue())};
}

} // namespace

CColorCells::CColorCells(Kind kind, QWidget* parent)
    : CThemedControl(parent)
    , m_kind(kind)
{
    setAccessibleName(kind == Kind::Colors ? orv::Str(115043, "Colours") : orv::Str(115044, "Greys"));
    setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
    if (kind == Kind::Greys) {
        m_cells.push_back({{-5.1, 0}, Qt::white, 1.8});
        for (int i = 0; i < 15; ++i) {
            const int grey = 240 - 15 * i;
            m_cells.push_back({{(i - 7) / 2., (i % 2 - .5) * RowHeight}, Snapped(QColor(grey, grey, grey), 7)});
        }
        m_cells.push_back({{5.1, 0}, Qt::black, 1.8});
        return;
    }
    m_cells.push_back({{}, Qt::white});
    for (int ring = 1; ring <= Rings; ++ring) {
        QPointF center(ring, 0);
        for (int step = 0; step < 6 * ring; ++step) {
            const double hue = std::fmod(std::atan2(center.y(), center.x()) / (2 * M_PI) + 1, 1);
            m_cells.push_back({center, Snapped(QColor::fromHslF(float(hue), 1, float(7 - ring) / 7 + .1f), 16)});
            center += QLineF::fromPolar(1, -120 - 60 * (step / ring)).p2();
        }
    }
}

QSize CColorCells::sizeHint() const
{
    return {int(CellWidth * (2 * Rings + 1)) + 8, int(CellWidth * (m_kind == Kind::Colors ? 11.6 : 2.1)) + 8};
}

void CColorCells::SetColor(const QColor& color)
{
    if (m_chosen >= 0 && m_cells[size_t(m_chosen)].color.rgb() == color.rgb())
        return; // another cell may have the same colour
    const auto cell = std::ranges::find(m_cells, color.rgb(), [](const Cell& cell) { return cell.color.rgb(); });
    m_chosen = cell == m_cells.end() ? -1 : static_cast<int>(cell - m_cells.begin());
    ShowNewValue();
}

QString CColorCells::GetValueText() const
{
    return m_chosen < 0 ? orv::Str(115058, "No colour") : m_cells[size_t(m_chosen)].color.name().toUpper();
}

QPolygonF CColorCells::Outline(const Cell& cell) const
{
    QPolygonF corners;
    for (int angle = 30; angle < 360; angle += 60)
        corners << QRectF(rect()).center()
                + (cell.center + QLineF::fromPolar(cell.size / std::sqrt(3), angle).p2()) * CellWidth;
    return corners;
}

int CColorCells::CellAt(QPointF place) const
{
    const auto cell = std::ranges::find_if(
        m_cells, [&](const Cell& cell) { return Outline(cell).containsPoint(place, Qt::OddEvenFill); });
    return cell == m_cells.end() ? -1 : static_cast<int>(cell - m_cells.begin());
}

void CColorCells::Pick(int cell)
{
    if (cell < 0 || cell >= std::ssize(m_cells) || cell == m_chosen)
        return;
    m_chosen = cell;
    ShowNewValue();
    Q_EMIT Picked(m_cells[size_t(cell)].color);
}

void CColorCells::mousePressEvent(QMouseEvent* event)
{
    mouseMoveEvent(event);
}

void CColorCells::mouseMoveEvent(QMouseEvent* event)
{
    if (event->buttons() & Qt::LeftButton)
        Pick(CellAt(event->position()));
}

void CColorCells::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (CellAt(event->position()) >= 0)
        Q_EMIT DoubleClicked();
}

void CColorCells::keyPressEvent(QKeyEvent* event)
{
    const int across = (event->key() == Qt::Key_Right) - (event->key() == Qt::Key_Left);
    const int down = (event->key() == Qt::Key_Down) - (event->key() == Qt::Key_Up);
    if (!across && !down)
        return CThemedControl::keyPressEvent(event);
    if (m_chosen < 0 || m_kind == Kind::Greys)
        return Pick(m_chosen < 0 ? 0 : m_chosen + across + down);
    // The next row has two neighbours: the one nearer to the middle is always there.
    const QPointF from = m_cells[size_t(m_chosen)].center;
    const QPointF step = across ? QPointF(across, 0) : QPointF(from.x() > .1 ? -.5 : .5, down * RowHeight);
    Pick(CellAt(QRectF(rect()).center() + (from + step) * CellWidth));
}

void CColorCells::PaintControl(QPainter& painter)
{
    painter.setRenderHint(QPainter::Antialiasing);
    for (const Cell& cell : m_cells) {
        painter.setPen(m_kind == Kind::Greys || &cell == &m_cells.front() ? Look::Track() : Look::Pane());
        painter.setBrush(cell.color);
        painter.drawPolygon(Outline(cell));
    }
    painter.setBrush(Qt::NoBrush);
    if (m_chosen >= 0)
        for (const QPen& pen : {QPen(Qt::black, 4), QPen(Qt::white, 2)}) {
            painter.setPen(pen);
            painter.drawPolygon(Outline(m_cells[size_t(m_chosen)]));
        }
}
