#include "Common/ThemeLib/CValueControl.h"

#include <QAccessibleWidget>
#include <QKeyEvent>
#include <QLocale>
#include <QWheelEvent>

#include <cmath>

namespace {

class ValueAccessible
    : public QAccessibleWidget
    , public QAccessibleValueInterface {
public:
    explicit ValueAccessible(CValueControl* control)
        : QAccessibleWidget(control, QAccessible::Slider)
    {
    }

    void* interface_cast(QAccessible::InterfaceType type) override
    {
        return type == QAccessible::ValueInterface ? static_cast<QAccessibleValueInterface*>(this)
                                                   : QAccessibleWidget::interface_cast(type);
    }
    QString text(QAccessible::Text kind) const override
    {
        return kind == QAccessible::Value ? Control()->GetValueText() : QAccessibleWidget::text(kind);
    }

    QVariant currentValue() const override { return Control()->GetValue(); }
    void setCurrentValue(const QVariant& value) override { Control()->SetValue(value.toDouble()); }
    QVariant minimumValue() const override { return Control()->Least(); }
    QVariant maximumValue() const override { return Control()->Greatest(); }
    QVariant minimumStepSize() const override { return Control()->Step(); }

private:
    CValueControl* Control() const { return static_cast<CValueControl*>(widget()); }
};

QAccessibleInterface* MakeAccessible(const QString&, QObject* object)
{
    auto* control = qobject_cast<CValueControl*>(object);
    return control ? new ValueAccessible(control) : nullptr;
}

} // namespace

CValueControl::CValueControl(QWidget* parent)
    : CThemedControl(parent)
{
    [[maybe_unused]] static const bool s_once = (QAccessible::installFactory(MakeAccessible), true);
}

void CValueControl::SetRange(double least, double greatest, double standard, double step)
{
    m_least = least;
    m_greatest = std::max(least, greatest);
    m_step = step > 0 ? step : 1;
    m_pageStep = 10 * m_step;
    m_standard = std::clamp(standard, m_least, m_greatest);
    SetValue(m_standard);
}

// Steps are counted from the least value; the greatest can always be reached.
double CValueControl::Snap(double value) const
{
    if (value >= m_greatest)
        return m_greatest;
    return std::clamp(m_least + std::round((value - m_least) / m_step) * m_step, m_least, m_greatest);
}

void CValueControl::SetValue(double value)
{
    value = std::clamp(value, m_least, m_greatest);
    if (value == m_value)
        return;
    m_value = value;
    update();
    if (QAccessible::isActive()) {
        QAccessibleValueChangeEvent event(this, m_value);
        QAccessible::updateAccessibility(&event);
    }
}

void CValueControl::SetValueByUser(double value, Settled settled)
{
    const double before = m_value;
    SetValue(Snap(value));
    if (settled == Settled::No) {
        if (m_value != before) {
            m_changing = true;
            Q_EMIT ValueChanging(m_value);
        }
    } else if (std::exchange(m_changing, false) || m_value != before) {
        Q_EMIT ValueChanged(m_value);
    }
}

QString CValueControl::GetValueText() const
{
    return QLocale().toString(m_value, 'g', 6);
}

double CValueControl::ShareOf(double value) const
{
    return m_greatest > m_least ? (value - m_least) / (m_greatest - m_least) : 0;
}

double CValueControl::ValueAt(double share) const
{
    return m_least + std::clamp(share, 0., 1.) * (m_greatest - m_least);
}

void CValueControl::keyPressEvent(QKeyEvent* event)
{
    const bool mirrored = layoutDirection() == Qt::RightToLeft;
    double value = m_value;
    switch (event->key()) {
    case Qt::Key_Left:
        value += mirrored ? m_step : -m_step;
        break;
    case Qt::Key_Right:
        value += mirrored ? -m_step : m_step;
        break;
    case Qt::Key_Down:
        value -= m_step;
        break;
    case Qt::Key_Up:
        value += m_step;
        break;
    case Qt::Key_PageDown:
        value -= m_pageStep;
        break;
    case Qt::Key_PageUp:
        value += m_pageStep;
        break;
    case Qt::Key_Home:
        value = m_least;
        break;
    case Qt::Key_End:
        value = m_greatest;
        break;
    default:
        CThemedControl::keyPressEvent(event);
        return;
    }
    SetValueByUser(value, Settled::Yes);
}

void CValueControl::wheelEvent(QWheelEvent* event)
{
    // Only with the focus: turning the wheel over a panel scrolls the panel.
    if (!hasFocus() || event->angleDelta().y() == 0) {
        event->ignore();
        return;
    }
    SetValueByUser(m_value + (event->angleDelta().y() > 0 ? m_step : -m_step), Settled::Yes);
}

void CValueControl::mouseDoubleClickEvent(QMouseEvent*)
{
    SetValueByUser(m_standard, Settled::Yes);
}
