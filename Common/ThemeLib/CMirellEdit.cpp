#include "Common/ThemeLib/CMirellEdit.h"

#include <QClipboard>
#include <QCompleter>
#include <QKeyEvent>
#include <QValidator>

namespace {

class CAlphanumericRules : public QValidator {
public:
    CAlphanumericRules(const CMirellAlphanumericEdit::Rules& rules, QObject* parent)
        : QValidator(parent)
        , m_rules(rules)
    {
    }

    State validate(QString& input, int& /*position*/) const override
    {
        QString corrected = input;
        fixup(corrected);
        return corrected == input ? Acceptable : Invalid;
    }

    void fixup(QString& input) const override
    {
        input.removeIf([this](QChar c) { return m_rules.refused.contains(c); });
        if (m_rules.maxChars)
            input.truncate(m_rules.maxChars);
    }

private:
    const CMirellAlphanumericEdit::Rules m_rules;
};

} // namespace

CMirellEdit::CMirellEdit(QWidget* parent)
    : QLineEdit(parent)
{
}

QString CMirellEdit::GetCorrectedText(const QString& text) const
{
    QString corrected = text;
    if (validator())
        validator()->fixup(corrected);
    return corrected;
}

void CMirellEdit::setText(const QString& text)
{
    const QString corrected = GetCorrectedText(text);
    if (corrected != this->text())
        QLineEdit::setText(corrected);
}

void CMirellEdit::PasteCorrected()
{
    // A validator would refuse the whole clipboard for one character.
    insert(GetCorrectedText(QGuiApplication::clipboard()->text().simplified()));
}

void CMirellEdit::keyPressEvent(QKeyEvent* event)
{
    if (event->matches(QKeySequence::Paste) && !isReadOnly())
        return PasteCorrected();

    const QString before = text();
    QLineEdit::keyPressEvent(event);
    const bool typed = !event->text().isEmpty() && event->text().front().isPrint();
    if (typed && event->modifiers() <= Qt::ShiftModifier && text() == before && validator())
        QApplication::beep();
}

CMirellAlphanumericEdit::CMirellAlphanumericEdit(const Rules& rules, QWidget* parent)
    : CMirellEdit(parent)
{
    setValidator(new CAlphanumericRules(rules, this));
    if (rules.maxChars)
        setMaxLength(rules.maxChars);
}

void CMirellAlphanumericEdit::SetRefusedCharacters(const QString& refused)
{
    setValidator(new CAlphanumericRules({.maxChars = 0, .refused = refused}, this));
    ReapplyRules();
}

void CMirellAlphanumericEdit::End(EndKey key)
{
    if (!std::exchange(m_endNotified, true))
        Q_EMIT EditEnded(key);
}

bool CMirellAlphanumericEdit::event(QEvent* event)
{
    if (event->type() == QEvent::KeyPress)
        switch (static_cast<QKeyEvent*>(event)->key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
            End(EndKey::Enter);
            break;
        case Qt::Key_Escape:
            End(EndKey::Escape);
            break;
        case Qt::Key_Tab:
            End(EndKey::Tab);
            break;
        default:
            break;
        }
    return CMirellEdit::event(event);
}

void CMirellAlphanumericEdit::focusInEvent(QFocusEvent* event)
{
    m_endNotified = false;
    CMirellEdit::focusInEvent(event);
}

void CMirellAlphanumericEdit::focusOutEvent(QFocusEvent* event)
{
    CMirellEdit::focusOutEvent(event);
    if (event->reason() != Qt::PopupFocusReason) // its own menu or list of completions
        End(EndKey::FocusLost);
}
