#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellFancySlider.h"
#include "Common/ThemeLib/Look.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QLocale>

#include <cmath>

namespace {

constexpr QChar Minus(0x2212);

} // namespace

CMirellSpinControlAndSlider::CMirellSpinControlAndSlider(const QString& caption, const Range& range, QWidget* parent)
    : QWidget(parent)
    , m_slider(new CMirellFancySlider)
    , m_number(new QLineEdit)
    , m_decimals(range.decimals)
    , m_unit(range.unit)
{
    auto* label = new QLabel(caption);
    label->setFixedWidth(CaptionWidth);
    label->setBuddy(m_slider);
    m_number->setFixedSize(NumberWidth, 22);
    m_number->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    m_number->setProperty(StyleMark::Quiet, true);
    m_number->setAccessibleName(caption);
    m_number->installEventFilter(this);
    m_slider->setAccessibleName(caption);
    m_slider->SetRange(range.least, range.greatest, range.standard, std::pow(10, -range.decimals));

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(6);
    row->addWidget(label);
    row->addWidget(m_slider, 1);
    row->addWidget(m_number);
    setFixedHeight(Look::RowHeight);

    for (const auto changed : {&CValueControl::ValueChanging, &CValueControl::ValueChanged})
        connect(m_slider, changed, this, &CMirellSpinControlAndSlider::ShowNumber);
    connect(m_slider, &CValueControl::ValueChanging, this, &CMirellSpinControlAndSlider::ValueChanging);
    connect(m_slider, &CValueControl::ValueChanged, this, &CMirellSpinControlAndSlider::ValueChanged);
    connect(m_number, &QLineEdit::editingFinished, this, &CMirellSpinControlAndSlider::TakeNumber);
    ShowNumber();
}

void CMirellSpinControlAndSlider::SetValue(double value)
{
    m_slider->SetValue(value);
    ShowNumber();
}

double CMirellSpinControlAndSlider::GetValue() const
{
    return m_slider->GetValue();
}

// "+0.35", "−24": a range with both signs shows which one it is.
void CMirellSpinControlAndSlider::ShowNumber()
{
    const double value = m_slider->GetValue();
    QString text = QLocale().toString(std::abs(value), 'f', m_decimals);
    if (value < 0)
        text.prepend(Minus);
    else if (value > 0 && m_slider->Least() < 0)
        text.prepend(u'+');
    m_number->setText(text + m_unit);

    QPalette palette = m_number->palette();
    const QColor color = !isEnabled() ? Look::Off() : value == m_slider->Standard() ? Look::Dim() : Look::Text();
    palette.setColor(QPalette::Text, color);
    m_number->setPalette(palette);
}

void CMirellSpinControlAndSlider::TakeNumber()
{
    bool isNumber = false;
    const QString typed = m_number->text().remove(m_unit).replace(Minus, u'-').trimmed();
    const double value = QLocale().toDouble(typed, &isNumber);
    const double before = GetValue();
    if (isNumber)
        m_slider->SetValue(value);
    ShowNumber();
    if (GetValue() != before)
        Q_EMIT ValueChanged(GetValue());
}

bool CMirellSpinControlAndSlider::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() != QEvent::KeyPress)
        return QWidget::eventFilter(object, event);
    const auto* key = static_cast<QKeyEvent*>(event);
    if (key->key() != Qt::Key_Up && key->key() != Qt::Key_Down)
        return false;
    TakeNumber();
    QCoreApplication::sendEvent(m_slider, event); // steps from what was typed
    return true;
}

void CMirellSpinControlAndSlider::changeEvent(QEvent* event)
{
    QWidget::changeEvent(event);
    if (event->type() == QEvent::PaletteChange || event->type() == QEvent::EnabledChange)
        ShowNumber();
}
