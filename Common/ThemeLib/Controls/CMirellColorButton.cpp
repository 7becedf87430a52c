#include "Common/ThemeLib/Controls/CMirellColorButton.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Color/CAdvancedColorPickerDialog.h"
#include "Common/ThemeLib/Color/CRecentColors.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPainter>
#include <QScreen>
#include <QToolButton>

using Shape = CAdvancedColorPickerCtrl::Shape;

namespace {

constexpr int ArrowWidth = 22;

class CMirellColorPickerPopup : public QWidget {
public:
    CMirellColorPickerPopup(CMirellColorButton* button, std::initializer_list<Shape> shapes, const Hsv& hsv)
        : QWidget(button, Qt::Popup)
        , m_button(button)
        , m_before(button->GetColor())
    {
        setAttribute(Qt::WA_DeleteOnClose);
        setAttribute(Qt::WA_NoMouseReplay); // a click on the arrow closes it, and doesn't open the next
        auto* row = new QHBoxLayout(this);
        row->setContentsMargins(4, 4, 4, 4);
        row->setSpacing(0);
        for (const Shape shape : shapes) {
            auto* picker = new CAdvancedColorPickerCtrl(shape);
            picker->SetHsv(hsv);
            row->addWidget(picker);
            connect(picker, &CAdvancedColorPickerCtrl::Picked, this, [this](const Hsv& picked) {
                for (auto* other : findChildren<CAdvancedColorPickerCtrl*>())
                    other->SetHsv(picked);
                m_button->SetColorAndNotify(picked.ToColor());
            });
            connect(picker, &CAdvancedColorPickerCtrl::DoubleClicked, this, &QWidget::close);
        }
        row->itemAt(0)->widget()->setFocus();
    }

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        if (event->key() == Qt::Key_Escape)
            m_button->SetColorAndNotify(m_before);
        if (event->key() == Qt::Key_Escape || event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            close();
    }

    void closeEvent(QCloseEvent* /*event*/) override
    {
        if (std::exchange(m_before, m_button->GetColor()) != m_button->GetColor())
            Q_EMIT m_button->EditEnded();
    }

    void paintEvent(QPaintEvent* /*event*/) override
    {
        QPainter painter(this);
        Look::Box(painter, rect(), Look::Pane(), Look::Line(), 0);
    }

private:
    CMirellColorButton* m_button;
    QColor m_before;
};

// The recent colours in rows. The arrow keys walk, Enter takes one.
class CRecentColorCells : public CThemedControl {
public:
    CRecentColorCells(const QColor& color, std::function<void(int)> pick)
        : m_pick(std::move(pick))
    {
        setFocusPolicy(Qt::StrongFocus);
        setMouseTracking(true);
        setFixedSize(Columns * Cell, CRecentColors::Count / Columns * Cell);
        setAccessibleName(orv::Str(266230, "Colours used last"));
        for (int place = 0; place < CRecentColors::Count; ++place)
            if (Colors().GetAt(place).rgb() == color.rgb())
                m_now = place;
    }
    [[nodiscard]] QString GetValueText() const override { return Colors().GetAt(m_now).name().toUpper(); }

protected:
    void PaintControl(QPainter& painter) override
    {
        for (int place = 0; place < CRecentColors::Count; ++place) {
            const QRect cell(place % Columns * Cell, place / Columns * Cell, Cell, Cell);
            if (place == m_now)
                Look::Box(painter, cell.adjusted(1, 1, -1, -1), {}, Look::Accent(), 4);
            Look::Box(painter, cell.adjusted(4, 4, -4, -4), Colors().GetAt(place), Look::Line(), 2);
        }
    }
    [[nodiscard]] QRectF FocusRect() const override { return {}; } // the frame shows it
    void mouseMoveEvent(QMouseEvent* event) override { Go(PlaceAt(event->position())); }
    void mouseReleaseEvent(QMouseEvent* event) override
    {
        if (rect().contains(event->position().toPoint()))
            m_pick(PlaceAt(event->position()));
    }
    void keyPressEvent(QKeyEvent* event) override
    {
        switch (event->key()) {
        case Qt::Key_Left:
            return Go(m_now - 1);
        case Qt::Key_Right:
            return Go(m_now + 1);
        case Qt::Key_Up:
            return Go(m_now - Columns);
        case Qt::Key_Down:
            return Go(m_now + Columns);
        case Qt::Key_Space:
        case Qt::Key_Return:
        case Qt::Key_Enter:
            return m_pick(m_now);
        default:
            CThemedControl::keyPressEvent(event);
        }
    }

private:
    static constexpr int Columns = 5, Cell = 30;
    static CRecentColors& Colors() { return CRecentColors::GetInstance(); }
    static int PlaceAt(QPointF point) { return int(point.y()) / Cell * Columns + int(point.x()) / Cell; }
    void Go(int place)
    {
        if (place < 0 || place >= CRecentColors::Count || place == m_now)
            return;
        m_now = place;
        ShowNewValue();
    }

    const std::function<void(int)> m_pick;
    int m_now = 0;
};

class CRecentColorsPopup : public QWidget {
public:
    CRecentColorsPopup(CMirellColorButton* button, const QColor& shown, std::function<void()> pickAnother)
        : QWidget(button, Qt::Popup)
    {
        setAttribute(Qt::WA_DeleteOnClose);
        setAttribute(Qt::WA_NoMouseReplay);
        auto* const rows = new QVBoxLayout(this);
        rows->setContentsMargins(8, 8, 8, 8);
        auto* const cells = new CRecentColorCells(shown, [this, button](int place) {
            CRecentColors& colors = CRecentColors::GetInstance();
            const QColor color = colors.GetAt(place);
            colors.Use(place);
            colors.Save();
            close();
            if (color != button->GetColor()) {
                button->SetColorAndNotify(color);
                Q_EMIT button->EditEnded();
            }
        });
        auto* const other = TextButton(QStringLiteral("palette"), orv::Str(266231, "Another colour…"));
        rows->addWidget(cells);
        rows->addWidget(other);
        connect(other, &QToolButton::clicked, button, [this, pickAnother = std::move(pickAnother)] {
            const auto pick = pickAnother;
            close();
            pick();
        });
        cells->setFocus();
    }

protected:
    void paintEvent(QPaintEvent* /*event*/) override
    {
        QPainter painter(this);
        Look::Box(painter, rect(), Look::Pane(), Look::Line(), 0);
    }
};

} // namespace

CMirellColorButton::CMirellColorButton(const QString& name, const QColor& colour, QWidget* parent)
    : QPushButton(parent)
{
    setAutoDefault(false);
    setAccessibleName(name);
    setToolTip(name);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    SetColor(colour);
    connect(this, &QPushButton::clicked, this, &CMirellColorButton::Pick);
}

QSize CMirellColorButton::sizeHint() const
{
    return {m_label.isEmpty() ? 64 : 40 + fontMetrics().horizontalAdvance(m_label) + ArrowWidth,
        QPushButton::sizeHint().height()};
}

void CMirellColorButton::SetColor(const QColor& colour)
{
    m_colour = colour;
    setAccessibleDescription(colour.isValid() ? colour.name().toUpper()
            : m_label.isEmpty()               ? orv::Str(115058, "No colour")
                                              : m_label);
    update();
}

void CMirellColorButton::SetColorAndNotify(const QColor& colour)
{
    if (colour == m_colour)
        return;
    SetColor(colour);
    Q_EMIT ColorChanged(colour);
}

void CMirellColorButton::SetAutomatic(const QColor& colour, const QString& label)
{
    m_automatic = colour;
    m_label = label;
    SetColor(m_colour);
    updateGeometry();
}

void CMirellColorButton::Pick()
{
    if (m_picksHue || m_offersRecent)
        return ShowPopup();
    PickInDialog();
}

void CMirellColorButton::PickInDialog()
{
    const auto chosen = CAdvancedColorPickerDialog::Pick(this, ShownColor(), accessibleName());
    if (chosen && m_offersRecent) {
        CRecentColors::GetInstance().Use(*chosen);
        CRecentColors::GetInstance().Save();
    }
    if (chosen && chosen != m_colour) {
        SetColorAndNotify(*chosen);
        Q_EMIT EditEnded();
    }
}

void CMirellColorButton::ShowPopup()
{
    Hsv hsv = Hsv().With(ShownColor());
    if (m_picksHue && hsv.parts[Hsv::Saturation] * hsv.parts[Hsv::Value] == 0) // a grey has no hue to change
        hsv.parts = {0, 1, 1};
    QWidget* const popup = m_offersRecent ? new CRecentColorsPopup(this, ShownColor(), [this] { PickInDialog(); })
        : m_picksHue ? static_cast<QWidget*>(new CMirellColorPickerPopup(this, {Shape::Strip}, hsv))
                     : new CMirellColorPickerPopup(this, {Shape::Plane, Shape::Bar}, hsv);
    const QRect room = screen()->availableGeometry();
    QRect place(mapToGlobal(QPoint(0, height())), popup->sizeHint());
    if (place.bottom() > room.bottom())
        place.moveBottom(place.top() - height() - 1);
    place.moveRight(std::min(place.right(), room.right()));
    popup->setGeometry(place);
    popup->show();
}

void CMirellColorButton::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton && event->position().x() >= width() - ArrowWidth)
        ShowPopup();
    else
        QPushButton::mousePressEvent(event);
}

void CMirellColorButton::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Down || event->key() == Qt::Key_F4)
        ShowPopup();
    else
        QPushButton::keyPressEvent(event);
}

void CMirellColorButton::paintEvent(QPaintEvent* event)
{
    QPushButton::paintEvent(event);
    QPainter painter(this);
    const QColor ink = isEnabled() ? Look::Text() : Look::Off();
    PaintChevron(painter, {width() - 12.5, height() / 2.}, Chevron::Down, ink);
    QRect swatch = rect().adjusted(7, 6, -ArrowWidth, -6);
    if (!m_colour.isValid() && !m_label.isEmpty()) {
        painter.setPen(ink);
        painter.drawText(swatch.adjusted(swatch.height() + 7, -6, 0, 6), Qt::AlignVCenter, m_label);
        swatch.setWidth(swatch.height());
    }
    Look::Box(painter, swatch, isEnabled() ? ShownColor() : QColor(), isEnabled() ? Look::Dim() : Look::Off(), 2);
}
