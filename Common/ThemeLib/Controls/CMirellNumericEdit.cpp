#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QScopedValueRollback>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

// Of a field that goes round, 360 and -90 are other names of 0 and 270.
double BringIntoRange(double number, const CMirellNumericEdit& field)
{
    const double least = field.minimum(), greatest = field.maximum(), turn = greatest - least + field.singleStep();
    if (field.wrapping() && (number < least || number > greatest))
        number -= std::floor((number - least) / turn) * turn;
    return std::clamp(number, least, greatest);
}

} // namespace

CMirellNumericEdit::CMirellNumericEdit(const Rules& rules, QWidget* parent)
    : QDoubleSpinBox(parent)
{
    setAccelerated(true);
    SetRules(rules);
    SetValue(rules.value);
    lineEdit()->installEventFilter(this);
    connect(this, &QDoubleSpinBox::valueChanged, this, [this](double value) {
        if (!m_isQuiet)
            Q_EMIT ValueChanged(value);
    });
}

void CMirellNumericEdit::SetRules(const Rules& rules)
{
    const QScopedValueRollback quiet(m_isQuiet, true);
    m_rules = rules;
    setDecimals(rules.decimals);
    setRange(rules.least, rules.greatest);
    setSingleStep(rules.step);
    setSuffix(rules.unit);
    setButtonSymbols(rules.hasArrows ? UpDownArrows : NoButtons);
}

void CMirellNumericEdit::SetLimits(double least, double greatest)
{
    const QScopedValueRollback quiet(m_isQuiet, true);
    setRange(least, greatest);
}

void CMirellNumericEdit::SetValue(double value)
{
    if (!std::isfinite(value))
        return;
    const QScopedValueRollback quiet(m_isQuiet, true);
    const double scale = std::pow(10, decimals());
    const double rounded = std::round(value * scale * (1 + 1e-14)) / scale; // 1.005 lies just below itself
    if (rounded != this->value() || !hasFocus()) // "2." stays while the owner hands back the 2
        setValue(rounded);
}

// The limits are written without their zeros, but other numbers need that room.
QSize CMirellNumericEdit::sizeHint() const
{
    const int places = decimals() > 0 && !m_rules.padsDecimals ? decimals() + 1 : 0;
    return QDoubleSpinBox::sizeHint() + QSize(places * fontMetrics().horizontalAdvance(u'0'), 0);
}

// Between text and number

TypedNumber CMirellNumericEdit::Read(QString text) const
{
    if (isGroupSeparatorShown()) // then that sign means nothing else, also when "12,345" loses a digit
        text.remove(locale().groupSeparator());
    TypedNumber number
        = ReadTypedNumber(text, {.decimals = decimals(), .greatest = std::max(maximum(), -minimum())}, locale());
    number.isNegative = number.isNegative && (minimum() < 0 || wrapping());
    number.whole.truncate(m_rules.wholeDigits);
    number.fraction.truncate(decimals());
    return number;
}

QString CMirellNumericEdit::GetCorrectedText(const QString& text) const
{
    const TypedNumber number = Read(text);
    // A whole number keeps its point while one types: what follows is no part of it.
    return (number.isNegative ? u"-"_s : QString())
        + (number.mayGroup        ? number.typed
                : number.hasPoint ? number.whole + locale().decimalPoint() + number.fraction
                                  : number.whole);
}

QValidator::State CMirellNumericEdit::validate(QString& input, int& position) const
{
    const auto withoutUnit = [this](QString text) {
        if (!suffix().isEmpty() && text.endsWith(suffix()))
            text.chop(suffix().size());
        return text;
    };
    const QString typed = withoutUnit(input);
    QString text = GetCorrectedText(typed);
    std::optional<double> number = Read(typed).GetValue();
    if (isGroupSeparatorShown() && number && typed == textFromValue(*number))
        text = typed;
    else
        position = static_cast<int>(std::min(GetCorrectedText(typed.left(position)).size(), text.size()));
    // More digits can only lead farther away from zero: such a number is lost, and the limit takes its place.
    if (number && !m_rules.explainsRange && !wrapping()
        && ((*number > maximum() && *number > 0) || (*number < minimum() && *number < 0))) {
        number = std::clamp(*number, minimum(), maximum());
        text = textFromValue(*number);
        position = static_cast<int>(text.size());
    }
    input = text + suffix();
    return number && (wrapping() || (*number >= minimum() && *number <= maximum())) ? QValidator::Acceptable
                                                                                    : QValidator::Intermediate;
}

void CMirellNumericEdit::fixup(QString& input) const
{
    input = textFromValue(valueFromText(input)) + suffix();
}

double CMirellNumericEdit::valueFromText(const QString& text) const
{
    return BringIntoRange(Read(text).GetValue().value_or(value()), *this) + 0.;
}

QString CMirellNumericEdit::textFromValue(double value) const
{
    if (isGroupSeparatorShown())
        return locale().toString(value, 'f', decimals());
    QString text = QString::number(std::abs(value), 'f', decimals());
    if (m_rules.padsWholeDigits)
        text = text.rightJustified(m_rules.wholeDigits + (decimals() ? decimals() + 1 : 0), u'0');
    while (!m_rules.padsDecimals && text.contains(u'.') && (text.endsWith(u'0') || text.endsWith(u'.')))
        text.chop(1);
    return text.prepend(value < 0 ? u"-" : u"").replace(u'.', locale().decimalPoint());
}

// Typing

bool CMirellNumericEdit::TakeCharacter(const QString& typed)
{
    QLineEdit& edit = *lineEdit();
    const QString text = cleanText();
    const int caret = edit.cursorPosition();
    const auto isSign = [this](QChar c) {
        return IsNumberSign(c, locale()) && !(isGroupSeparatorShown() && locale().groupSeparator().startsWith(c));
    };
    const auto sign = static_cast<int>(std::ranges::find_if(text, isSign) - text.begin());
    const bool hasSign = sign < text.size(), atEnd = caret >= text.size();
    const TypedNumber number = Read(text);
    if (IsMinus(typed.front())) {
        const bool canBeNegative = minimum() < 0 || wrapping();
        if (!canBeNegative || edit.hasSelectedText())
            return !canBeNegative;
        const bool isNegative = text.startsWith(u'-');
        if (!isNegative || caret > 0) {
            edit.setText((isNegative ? text.mid(1) : u'-' + text) + suffix());
            edit.setCursorPosition(caret + (isNegative ? -1 : 1));
        }
        return true;
    }
    if (isSign(typed.front())) {
        const bool isReplaced = std::ranges::any_of(edit.selectedText(), isSign);
        // "1,920" may go on with a sign, "2.5" can't.
        if (!hasSign || isReplaced || (atEnd && Read(text + typed).typed.size() > number.typed.size()))
            return false;
        edit.setCursorPosition(sign + 1);
        return true;
    }
    if (!typed.front().isDigit())
        return true;

    // Where all places are taken, a digit replaces the next one.
    const bool isDecimal = hasSign && caret > sign;
    const qsizetype taken = isDecimal ? number.fraction.size() : number.whole.size();
    if (edit.hasSelectedText() || taken < (isDecimal ? decimals() : m_rules.wholeDigits)
        || (atEnd && Read(text + typed).mayGroup))
        return false;
    if (atEnd || !text[caret].isDigit())
        return true;
    edit.setSelection(caret, 1);
    return false;
}

void CMirellNumericEdit::keyPressEvent(QKeyEvent* event)
{
    if ((event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) && IsOutOfRange())
        return ShowRangeError(); // and the dialog stays
    const QString typed = GetTypedText(*event, locale());
    const bool isCharacter = !typed.isEmpty() && typed.front().isPrint()
        && !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier));
    if (!isCharacter || isReadOnly())
        return QDoubleSpinBox::keyPressEvent(event);
    if (TakeCharacter(typed))
        return;
    QKeyEvent character(event->type(), event->key(), event->modifiers(), typed, event->isAutoRepeat());
    QDoubleSpinBox::keyPressEvent(&character);
}

void CMirellNumericEdit::focusOutEvent(QFocusEvent* event)
{
    const bool isLeft = event->reason() != Qt::PopupFocusReason && event->reason() != Qt::ActiveWindowFocusReason;
    if (isLeft && IsOutOfRange())
        ShowRangeError();
    QDoubleSpinBox::focusOutEvent(event);
}

// A double click means the number, not the digits on one side of its decimal sign.
bool CMirellNumericEdit::eventFilter(QObject* edit, QEvent* event)
{
    if (event->type() == QEvent::MouseButtonDblClick)
        QTimer::singleShot(0, this, &QAbstractSpinBox::selectAll);
    return QDoubleSpinBox::eventFilter(edit, event);
}

bool CMirellNumericEdit::IsOutOfRange() const
{
    const std::optional<double> number = Read(text()).GetValue();
    return m_rules.explainsRange && (!number || *number < minimum() || *number > maximum());
}

// Later: a window can't open while the keyboard is changing hands.
void CMirellNumericEdit::ShowRangeError()
{
    setValue(valueFromText(text()));
    QTimer::singleShot(0, this, [this] {
        if (!isVisible())
            return;
        setFocus();
        selectAll();
        MirellMessageBox(this,
            orv::Str(17369, "Enter a number from %1 to %2.").arg(textFromValue(minimum()), textFromValue(maximum())));
    });
}

CMirellIntegerEdit::CMirellIntegerEdit(int least, int greatest, int value, const QString& unit, QWidget* parent)
    : CMirellNumericEdit(
        {.least = double(least), .greatest = double(greatest), .value = double(value), .unit = unit, .wholeDigits = 10},
        parent)
{
}
