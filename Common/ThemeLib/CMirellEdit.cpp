#include "Common/ThemeLib/CMirellEdit.h"

#include <QKeyEvent>

CTextRules::CTextRules(const Rules& rules, QObject* parent)
    : QValidator(parent)
    , m_rules(rules)
{
}

QValidator::State CTextRules::validate(QString& input, int& position) const
{
    QString before = input.left(position);
    fixup(before);
    fixup(input);
    position = static_cast<int>(before.size());
    return Acceptable;
}

void CTextRules::fixup(QString& input) const
{
    input.removeIf([this](QChar c) { return m_rules.refused.contains(c); });
    for (QChar& c : input)
        if (c.category() == QChar::Other_Control) // line breaks and tabs of a pasted text
            c = u' ';
    if (m_rules.maxChars && input.size() > m_rules.maxChars)
        input.truncate(m_rules.maxChars - input[m_rules.maxChars].isLowSurrogate());
}

int RoomForNames(int maxChars, const QStringList& names)
{
    for (const QString& name : names)
        maxChars = std::max(maxChars, static_cast<int>(name.size()));
    return maxChars;
}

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

CMirellAlphanumericEdit::CMirellAlphanumericEdit(const Rules& rules, QWidget* parent)
    : CMirellEdit(parent)
    , m_rules(rules)
{
    SetRefusedCharacters(rules.refused);
    if (rules.maxChars)
        setMaxLength(rules.maxChars);
}

void CMirellAlphanumericEdit::SetRefusedCharacters(const QString& refused)
{
    m_rules.refused = refused;
    delete validator();
    setValidator(new CTextRules(m_rules, this));
    ReapplyRules();
}

void CMirellAlphanumericEdit::keyPressEvent(QKeyEvent* event)
{
    const QString typed = event->text();
    if (!typed.isEmpty() && typed.front().isPrint() && !(event->modifiers() & Qt::ControlModifier) && !isReadOnly()) {
        if (m_rules.refused.contains(typed))
            return QApplication::beep();
        if (m_rules.overwritesWhenFull && text().size() == maxLength() && !hasSelectedText())
            cursorForward(true);
    }
    CMirellEdit::keyPressEvent(event);
}

void CMirellAlphanumericEdit::End(EndKey key)
{
    if (!std::exchange(m_endNotified, true))
        Q_EMIT EditEnded(key);
}

std::optional<CMirellAlphanumericEdit::EndKey> CMirellAlphanumericEdit::EndKeyOf(const QEvent& event)
{
    switch (event.type() == QEvent::KeyPress ? static_cast<const QKeyEvent&>(event).key() : 0) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return EndKey::Enter;
    case Qt::Key_Escape:
        return EndKey::Escape;
    case Qt::Key_Tab:
        return EndKey::Tab;
    default:
        return {};
    }
}

bool CMirellAlphanumericEdit::event(QEvent* event)
{
    if (const auto key = EndKeyOf(*event))
        End(*key);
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
