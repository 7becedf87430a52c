#include "Common/ThemeLib/Controls/CMirellColorButton.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Color/CAdvancedColorPickerDialog.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPainter>
#include <QScreen>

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
    if (m_picksHue)
        return ShowPopup();
    if (!m_picksOnClick)
        return;
    const auto chosen = CAdvancedColorPickerDialog::Pick(this, ShownColor(), accessibleName());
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
    auto* popup = m_picksHue ? new CMirellColorPickerPopup(this, {Shape::Strip}, hsv)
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
