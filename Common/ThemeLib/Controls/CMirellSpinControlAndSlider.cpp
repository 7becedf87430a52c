#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellLabel.h"
#include "Common/ThemeLib/Controls/TypedNumber.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QLocale>
#include <QToolButton>

#include <cmath>

using namespace Qt::StringLiterals;
using Settled = CValueControl::Settled;

namespace {

constexpr QChar Minus(0x2212);

} // namespace

CMirellSpinControlAndSlider::CMirellSpinControlAndSlider(const QString& caption, const Range& range, QWidget* parent)
    : CMirellSpinControlAndSlider(caption, range, Style::Row, parent)
{
}

CMirellSpinControlAndSlider::CMirellSpinControlAndSlider(
    const QString& caption, const Range& range, Style style, QWidget* parent)
    : QWidget(parent)
    , m_caption(new CMirellLabel({}, Qt::ElideRight, this))
    , m_slider(new CMirellFancySlider(this))
    , m_number(new QLineEdit(this))
{
    const bool isUpright = style == Style::Upright;
    m_caption->setBuddy(m_slider);
    FixTextWidth(m_number, NumberWidth);
    m_number->setFixedHeight(22);
    m_number->setAlignment(isUpright ? Qt::AlignCenter : Qt::AlignRight | Qt::AlignVCenter);
    m_number->setProperty(StyleMark::Quiet, true);
    m_number->setContextMenuPolicy(Qt::NoContextMenu);
    m_number->installEventFilter(this);
    if (style == Style::RowWithoutNumber)
        m_number->hide();
    setFocusProxy(m_slider);

    auto* line = new QBoxLayout(isUpright ? QBoxLayout::TopToBottom : QBoxLayout::LeftToRight, this);
    line->setContentsMargins(0, 0, 0, 0);
    line->setSpacing(isUpright ? 2 : 6);
    line->addWidget(m_caption);
    line->addWidget(m_slider, 1, isUpright ? Qt::AlignHCenter : Qt::Alignment());
    line->addWidget(m_number);
    if (style == Style::RowWithArrows)
        line->addLayout(MakeArrows());
    if (isUpright) {
        m_slider->SetOrientation(Qt::Vertical);
        m_number->setFont(Look::Small());
        m_number->ensurePolished();
        m_number->setTextMargins({}); // eight of them share a pane
        m_number->setMinimumWidth(30);
        m_number->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    } else {
        setFixedHeight(Look::RowHeight);
    }
    SetCaptionWidth(isUpright || caption.isEmpty() ? 0 : CaptionWidth);
    SetCaption(caption);
    SetRange(range);
    SetValue(range.standard);

    connect(m_slider, &CValueControl::ValueChanging, this, [this] {
        if (!m_beforeTyping)
            ShowNumber();
        Q_EMIT ValueChanging(GetValue());
    });
    connect(m_slider, &CValueControl::ValueChanged, this, [this] {
        m_beforeTyping.reset();
        ShowNumber();
        Q_EMIT ValueChanged(GetValue());
    });
    connect(m_number, &QLineEdit::textEdited, this, &CMirellSpinControlAndSlider::FollowTyping);
    connect(m_number, &QLineEdit::editingFinished, this, &CMirellSpinControlAndSlider::TakeNumber);
    // A click then begins another number, as the first one did, and the arrow keys go on from this one.
    // Later: whoever gets the key next shall see that it ended a number.
    connect(
        m_number, &QLineEdit::returnPressed, this, [this] { m_slider->setFocus(); }, Qt::QueuedConnection);
}

QLayout* CMirellSpinControlAndSlider::MakeArrows()
{
    auto* arrows = new QVBoxLayout;
    arrows->setSpacing(0);
    for (const int direction : {1, -1}) {
        QToolButton* arrow = direction > 0 ? IconButton(u"chevron-up"_s, orv::Str(115033, "Increase"), 12, 9)
                                           : IconButton(u"chevron-down"_s, orv::Str(115034, "Decrease"), 12, 9);
        arrow->setFocusPolicy(Qt::NoFocus); // the keys of the same name do it
        arrow->setAutoRepeat(true);
        connect(arrow, &QToolButton::clicked, this, [this, direction] {
            const double step = std::max(m_slider->Step(), m_slider->DragStep());
            m_slider->SetValueByUser(m_slider->GetValue() + direction * step, Settled::Yes);
        });
        arrows->addWidget(arrow);
    }
    return arrows;
}

void CMirellSpinControlAndSlider::SetCaption(const QString& caption)
{
    const QString name = QString(caption).remove(u'&');
    m_caption->setText(caption);
    m_slider->setAccessibleName(name);
    m_number->setAccessibleName(name);
    if (m_slider->IsVertical())
        setToolTip(name);
}

void CMirellSpinControlAndSlider::SetCaptionWidth(int width)
{
    FixTextWidth(m_caption, width);
    m_caption->setVisible(width > 0);
}

void CMirellSpinControlAndSlider::SetRange(const Range& range)
{
    const double value = m_slider->GetValue();
    m_decimals = range.decimals;
    m_unit = range.unit;
    m_slider->SetRange(range.least, range.greatest, range.standard, std::pow(10, -range.decimals));
    m_slider->SetDragStep(range.increment);
    m_slider->SetValue(value);
    ShowNumber();

    constexpr int Digit = 8, Fitting = 6; // the column is made for "+20.50"
    const int length = static_cast<int>(QString::number(range.least, 'f', range.decimals).size());
    if (!m_slider->IsVertical())
        FixTextWidth(m_number, NumberWidth + std::max(length - Fitting, 0) * Digit);
}

void CMirellSpinControlAndSlider::SetValue(double value)
{
    if (m_reported && m_reported->first != m_reported->second)
        value = std::lerp(m_slider->Least(), m_slider->Greatest(),
            (value - m_reported->first) / (m_reported->second - m_reported->first));
    if (m_beforeTyping && std::abs(value - m_slider->GetValue()) < m_slider->Step() / 2)
        return; // the owner hands back what is being typed
    m_beforeTyping.reset();
    m_slider->SetValue(value);
    ShowNumber();
}

double CMirellSpinControlAndSlider::GetValue() const
{
    const double value = m_slider->GetValue(), span = m_slider->Greatest() - m_slider->Least();
    if (!m_reported)
        return value;
    return std::lerp(m_reported->first, m_reported->second, span > 0 ? (value - m_slider->Least()) / span : 0);
}

// "+0.35", "−24": a range with both signs shows which one it is.
void CMirellSpinControlAndSlider::ShowNumber()
{
    const double value = m_slider->GetValue();
    QString text = QLocale().toString(std::abs(value), 'f', m_decimals).remove(QLocale().groupSeparator());
    if (std::abs(value) >= m_slider->Step() / 2 && m_slider->Least() < 0)
        text.prepend(value < 0 ? Minus : u'+');
    m_number->setText(text + m_unit);

    const QColor color = !isEnabled() ? Look::Off() : IsDefault() ? Look::Dim() : Look::Text();
    if (m_number->palette().color(QPalette::Text) != color) {
        QPalette palette;
        palette.setColor(QPalette::Text, color);
        m_number->setPalette(palette);
    }
}

std::optional<double> CMirellSpinControlAndSlider::ReadNumber() const
{
    const double greatest = std::max(m_slider->Greatest(), -m_slider->Least());
    return ReadTypedNumber(m_number->text(), {.decimals = m_decimals, .greatest = greatest}).GetValue();
}

// The picture follows at once; but the "1" of "120" isn't yet meant when the range begins at 50.
void CMirellSpinControlAndSlider::FollowTyping()
{
    if (!m_beforeTyping)
        m_beforeTyping = m_slider->GetValue();
    if (const auto value = ReadNumber(); value && *value >= m_slider->Least())
        m_slider->SetValueByUser(*value, Settled::No);
}

void CMirellSpinControlAndSlider::TakeNumber()
{
    const double shown = m_slider->GetValue();
    const double value = ReadNumber().value_or(m_beforeTyping.value_or(shown));
    m_beforeTyping.reset();
    m_slider->SetValueByUser(std::abs(value - shown) < m_slider->Step() / 2 ? shown : value, Settled::Yes);
    ShowNumber();
}

bool CMirellSpinControlAndSlider::TakeKey(QKeyEvent& event)
{
    switch (event.key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        TakeNumber(); // steps from what was typed
        break;
    case Qt::Key_Escape:
        if (m_beforeTyping) { // takes the typing back, and closes nothing
            m_slider->SetValueByUser(*std::exchange(m_beforeTyping, {}), Settled::Yes);
            ShowNumber();
            m_slider->setFocus(); // as after Return
            return true;
        }
        break;
    default:
        if (const QString typed = GetTypedText(event); typed != event.text()) {
            m_number->insert(typed);
            return true;
        }
        return false;
    }
    QCoreApplication::sendEvent(m_slider, &event);
    return true;
}

bool CMirellSpinControlAndSlider::eventFilter(QObject* /*number*/, QEvent* event)
{
    switch (event->type()) {
    case QEvent::KeyPress:
        return TakeKey(*static_cast<QKeyEvent*>(event));
    case QEvent::ShortcutOverride:
        if (m_beforeTyping && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape)
            event->accept();
        return false;
    case QEvent::Wheel:
        if (const auto* wheel = static_cast<QWheelEvent*>(event); m_number->hasFocus() && wheel->angleDelta().y()) {
            TakeNumber(); // steps from what was typed
            m_slider->TurnWheel(*wheel);
            return true;
        }
        return false;
    case QEvent::MouseButtonDblClick: // else a sign or the digits beyond the decimal sign stay
        QTimer::singleShot(0, m_number, &QLineEdit::selectAll);
        return false;
    case QEvent::FocusIn: // typing replaces the number, also after a click
        if (static_cast<QFocusEvent*>(event)->reason() == Qt::MouseFocusReason)
            QTimer::singleShot(0, m_number, &QLineEdit::selectAll);
        return false;
    default:
        return false;
    }
}

void CMirellSpinControlAndSlider::contextMenuEvent(QContextMenuEvent* event)
{
    if (!m_slider->ResetsOnRightClick())
        return event->ignore();
    m_slider->ResetToDefault();
    if (m_number->hasFocus())
        m_slider->setFocus(); // as after Return
}

void CMirellSpinControlAndSlider::changeEvent(QEvent* event)
{
    QWidget::changeEvent(event);
    if (event->type() == QEvent::PaletteChange || event->type() == QEvent::EnabledChange)
        ShowNumber();
}
