#include "Common/ThemeLib/CValueControl.h"

#include <QAccessibleWidget>
#include <QKeyEvent>
#include <QLocale>
#include <QMetaMethod>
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
    void setCurrentValue(const QVariant& value) override
    {
        Control()->SetValueByUser(value.toDouble(), CValueControl::Settled::Yes);
    }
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
    m_step = step > 0 ? step : 1;
    SetLimits(least, greatest);
    SetStandard(standard);
    SetValue(m_standard);
}

void CValueControl::SetLimits(double least, double greatest)
{
    m_least = least;
    m_greatest = std::max(least, greatest);
    const double reach = m_least < 0 && m_greatest > 0 ? std::max(-m_least, m_greatest) : m_greatest - m_least;
    m_pageStep = std::max(1., std::floor(reach / 10 / m_step + 1e-6)) * m_step;
    SetStandard(m_standard);
    SetValue(m_value);
}

void CValueControl::SetStandard(double standard)
{
    if (std::isfinite(standard))
        m_standard = std::clamp(standard, m_least, m_greatest);
    update();
}

// Steps are counted from the least value; the greatest and the default can always be reached.
double CValueControl::Snap(double value) const
{
    if (value >= m_greatest || value == m_standard)
        return value;
    const double stepped = m_least + std::round((value - m_least) / m_step) * m_step;
    return std::round(stepped * 1e9) / 1e9 + 0.; // 0.3 rather than 0.30000000000000004, and never -0
}

void CValueControl::SetValue(double value)
{
    if (!std::isfinite(value))
        return;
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

void CValueControl::ResetToDefault()
{
    SetValueByUser(m_standard, Settled::Yes);
}

void CValueControl::DragTo(double value)
{
    if (m_dragStep > 0 && value > m_least && value < m_greatest) {
        const double stepped = Snap(value); // 0.58 is 28.999999999999996 steps of 0.02
        value = std::trunc((stepped + std::copysign(m_step / 2, stepped)) / m_dragStep) * m_dragStep;
    }
    SetValueByUser(value, Settled::No);
}

void CValueControl::SetValueByUser(double value, Settled settled)
{
    const double before = m_value;
    if (value != m_value) // one that the program set between two steps stays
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

void CValueControl::SetAltDown(bool isDown)
{
    if (std::exchange(m_isAltDown, isDown) != isDown)
        Q_EMIT AltChanged(isDown);
}

bool CValueControl::event(QEvent* event)
{
    // Else letting go of the key would mark the menu bar.
    if (event->type() == QEvent::ShortcutOverride && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Alt
        && isSignalConnected(QMetaMethod::fromSignal(&CValueControl::AltChanged))) {
        event->accept();
        return true;
    }
    const bool handled = CThemedControl::event(event);
    if (!isEnabled() && event->type() != QEvent::EnabledChange)
        return handled;
    switch (event->type()) {
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
        if (const auto* key = static_cast<QKeyEvent*>(event); key->key() == Qt::Key_Alt && !key->isAutoRepeat())
            SetAltDown(event->type() == QEvent::KeyPress);
        else if (key->key() == Qt::Key_Escape && event->type() == QEvent::KeyPress)
            Q_EMIT EscapePressed();
        break;
    case QEvent::MouseButtonPress: // Alt may have gone down while another control had the keyboard
        SetAltDown(static_cast<QMouseEvent*>(event)->modifiers() & Qt::AltModifier);
        break;
    case QEvent::HoverMove:
        Q_EMIT PointerMoved();
        break;
    case QEvent::MouseButtonRelease:
        if (static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton)
            Q_EMIT PointerReleased();
        break;
    case QEvent::EnabledChange: // no release will come
        EndDrag();
        [[fallthrough]];
    case QEvent::FocusOut:
        SetAltDown(false);
        break;
    default:
        break;
    }
    return handled;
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
    if (hasFocus() && event->angleDelta().y() != 0)
        TurnWheel(*event);
    else
        event->ignore();
}

void CValueControl::TurnWheel(const QWheelEvent& event)
{
    m_wheelRest += event.angleDelta().y();
    const int notches = m_wheelRest / QWheelEvent::DefaultDeltasPerStep;
    m_wheelRest %= QWheelEvent::DefaultDeltasPerStep;
    SetValueByUser(ValueAfter(notches * (event.modifiers() & Qt::ShiftModifier ? m_pageStep : m_step)), Settled::Yes);
}

void CValueControl::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        ResetToDefault();
}

void CValueControl::contextMenuEvent(QContextMenuEvent* event) // the menu key, too
{
    if (m_resetsOnRightClick)
        ResetToDefault();
    else
        event->ignore();
}
