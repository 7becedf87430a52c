#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QScopedValueRollback>

#include <cmath>

namespace {

bool IsMinus(QChar c)
{
    return c == u'-' || c == u'\u2212';
}

} // namespace

CMirellNumericEdit::CMirellNumericEdit(const Rules& rules, QWidget* parent)
    : QDoubleSpinBox(parent)
{
    setAccelerated(true);
    SetRules(rules);
    SetValue(rules.value);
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

QString CMirellNumericEdit::GetCorrectedText(QString text) const
{
    if (!suffix().isEmpty() && text.endsWith(suffix()))
        text.chop(suffix().size());
    const QString point = locale().decimalPoint();
    // A pasted "2.5" is no 25 where one writes "2,5". Only three digits may be thousands, as in "1.920".
    const QChar other = point == u"," ? u'.' : u',';
    if (const qsizetype at = text.indexOf(other);
        at >= 0 && !text.contains(point) && text.count(other) == 1 && (text.size() - at != 4 || text.startsWith(u'0')))
        text.replace(at, 1, point);
    QString whole, fraction;
    bool isNegative = false, hasPoint = false;
    for (const QChar c : std::as_const(text))
        if (IsMinus(c))
            isNegative = minimum() < 0;
        else if (c == point)
            hasPoint = true;
        else if (c.isDigit())
            (hasPoint ? fraction : whole) += QChar(u'0' + c.digitValue());
    return (isNegative ? QStringLiteral("-") : QString()) + whole.left(m_rules.wholeDigits)
        + (hasPoint && decimals() > 0 ? point + fraction.left(decimals()) : QString());
}

std::optional<double> CMirellNumericEdit::Read(const QString& text) const
{
    bool isNumber = false;
    const double number
        = GetCorrectedText(text).replace(locale().decimalPoint(), QStringLiteral(".")).toDouble(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

QValidator::State CMirellNumericEdit::validate(QString& input, int& position) const
{
    QString text = GetCorrectedText(input);
    position = static_cast<int>(GetCorrectedText(input.left(position)).size());
    std::optional<double> number = Read(text);
    // More digits can only lead farther away from zero: such a number is lost, and the limit takes its place.
    if (number && !m_rules.explainsRange
        && ((*number > maximum() && *number > 0) || (*number < minimum() && *number < 0))) {
        number = std::clamp(*number, minimum(), maximum());
        text = textFromValue(*number);
        position = static_cast<int>(text.size());
    }
    input = text + suffix();
    return number && *number >= minimum() && *number <= maximum() ? QValidator::Acceptable : QValidator::Intermediate;
}

void CMirellNumericEdit::fixup(QString& input) const
{
    input = textFromValue(valueFromText(input)) + suffix();
}

double CMirellNumericEdit::valueFromText(const QString& text) const
{
    return std::clamp(Read(text).value_or(value()), minimum(), maximum()) + 0.;
}

QString CMirellNumericEdit::textFromValue(double value) const
{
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
    const int point = static_cast<int>(text.indexOf(locale().decimalPoint()));
    if (IsMinus(typed.front())) {
        if (minimum() >= 0 || edit.hasSelectedText())
            return minimum() >= 0;
        const bool isNegative = text.startsWith(u'-');
        if (!isNegative || caret > 0) {
            edit.setText((isNegative ? text.mid(1) : u'-' + text) + suffix());
            edit.setCursorPosition(caret + (isNegative ? -1 : 1));
        }
        return true;
    }
    if (typed == locale().decimalPoint()) {
        if (point < 0 || edit.selectedText().contains(typed))
            return decimals() == 0;
        edit.setCursorPosition(point + 1);
        return true;
    }
    if (!typed.front().isDigit())
        return true;

    // Where all places are taken, a digit replaces the next one.
    const bool isDecimal = point >= 0 && caret > point;
    const qsizetype taken
        = isDecimal ? text.size() - point - 1 : (point < 0 ? text.size() : point) - text.startsWith(u'-');
    if (edit.hasSelectedText() || taken < (isDecimal ? decimals() : m_rules.wholeDigits))
        return false;
    if (caret >= text.size() || !text[caret].isDigit())
        return true;
    edit.setSelection(caret, 1);
    return false;
}

void CMirellNumericEdit::keyPressEvent(QKeyEvent* event)
{
    if ((event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) && IsOutOfRange())
        return ShowRangeError(); // and the dialog stays
    const bool isCharacter = !event->text().isEmpty() && event->text().front().isPrint()
        && !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier));
    if (!isCharacter || isReadOnly() || !TakeCharacter(event->text()))
        QDoubleSpinBox::keyPressEvent(event);
}

void CMirellNumericEdit::focusOutEvent(QFocusEvent* event)
{
    const bool isLeft = event->reason() != Qt::PopupFocusReason && event->reason() != Qt::ActiveWindowFocusReason;
    if (isLeft && IsOutOfRange())
        ShowRangeError();
    QDoubleSpinBox::focusOutEvent(event);
}

bool CMirellNumericEdit::IsOutOfRange() const
{
    const std::optional<double> number = Read(text());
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
