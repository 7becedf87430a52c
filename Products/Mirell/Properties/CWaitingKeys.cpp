#include "Products/Mirell/Properties/CWaitingKeys.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPlainTextEdit>
#include <QScopedValueRollback>

#include <algorithm>

namespace {

int GetKey(const QEvent& event)
{
    return event.type() == QEvent::InputMethod ? 0 : static_cast<const QKeyEvent&>(event).key();
}

// They do the same whatever the fields show.
bool GoesToOtherPicture(const QEvent& event)
{
    return GetKey(event) == Qt::Key_PageUp || GetKey(event) == Qt::Key_PageDown;
}

bool IsEnter(const QEvent& event)
{
    return GetKey(event) == Qt::Key_Return || GetKey(event) == Qt::Key_Enter;
}

bool IsModifier(const QKeyEvent& key)
{
    return (key.key() >= Qt::Key_Shift && key.key() <= Qt::Key_ScrollLock) || key.key() == Qt::Key_AltGr;
}

// Else it is a command of the window.
bool IsForText(const QKeyEvent& key)
{
    if (!(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier)))
        return key.key() < Qt::Key_F1 || key.key() > Qt::Key_F35;
    constexpr QKeySequence::StandardKey edits[]
        = {QKeySequence::SelectAll, QKeySequence::Paste, QKeySequence::Cut, QKeySequence::Copy, QKeySequence::Undo,
            QKeySequence::Redo, QKeySequence::MoveToNextWord, QKeySequence::MoveToPreviousWord,
            QKeySequence::SelectNextWord, QKeySequence::SelectPreviousWord, QKeySequence::DeleteStartOfWord,
            QKeySequence::DeleteEndOfWord, QKeySequence::MoveToStartOfDocument, QKeySequence::MoveToEndOfDocument};
    return std::ranges::any_of(edits, [&key](auto edit) { return key.matches(edit); });
}

} // namespace

CWaitingKeys::CWaitingKeys(QWidget* pane, CanType canType)
    : QObject(pane)
    , m_pane(pane)
    , m_canType(std::move(canType))
{
    qApp->installEventFilter(this);
}

bool CWaitingKeys::MustWait(const QWidget& field, const QEvent& event) const
{
    return !GoesToOtherPicture(event) && !m_canType(field, event);
}

void CWaitingKeys::Release()
{
    const bool hasKeyboard = m_pane->isAncestorOf(m_pane->window()->focusWidget()); // Tab may lead it out of the pane
    while (!m_keys.empty()) {
        QWidget* const receiver = (hasKeyboard ? m_pane->window() : m_pane)->focusWidget();
        if (m_pane->isAncestorOf(receiver) && MustWait(*receiver, *m_keys.front()))
            return;
        Send(receiver);
    }
}

void CWaitingKeys::SkipOne()
{
    const int key = GetKey(*m_keys.front());
    const bool isTab = key == Qt::Key_Tab || key == Qt::Key_Backtab;
    Send(IsEnter(*m_keys.front()) ? m_pane : isTab ? m_pane->focusWidget() : nullptr);
}

void CWaitingKeys::Send(QWidget* receiver)
{
    const QScopedValueRollback releasing(m_isReleasing, true);
    const std::shared_ptr<QEvent> key = m_keys.front();
    m_keys.pop_front(); // before it is typed: that may forget the others
    if (receiver)
        QCoreApplication::sendEvent(receiver, key.get());
}

bool CWaitingKeys::eventFilter(QObject* receiver, QEvent* event)
{
    if (m_isReleasing)
        return false;
    if (event->type() == QEvent::MouseButtonPress && receiver->isWindowType()) { // the keyboard hasn't followed it yet
        const auto& mouse = static_cast<QMouseEvent&>(*event);
        if (HasKeys())
            Q_EMIT Leaving();
        if (QWidget* const place = QApplication::widgetAt(mouse.globalPosition().toPoint());
            m_pane->isAncestorOf(place))
            Q_EMIT Clicking(place, mouse.button());
        return false;
    }
    const bool isTyped = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride
        || event->type() == QEvent::InputMethod;
    if (!isTyped || !receiver->isWidgetType() || !m_pane->isAncestorOf(static_cast<QWidget*>(receiver)))
        return false;
    if (receiver != m_pane->window()->focusWidget()) // the field has had it, and passes it on, such as Enter
        return false;
    return OnKey(static_cast<QWidget&>(*receiver), *event);
}

bool CWaitingKeys::OnKey(const QWidget& field, QEvent& event)
{
    const bool isComposed = event.type() == QEvent::InputMethod; // an accent and its letter, or a whole word
    if (!isComposed) {
        const auto& key = static_cast<QKeyEvent&>(event);
        if (key.key() == Qt::Key_Escape && HasKeys()) { // drops what isn't finished
            while (HasKeys() && !IsEnter(*m_keys.back()) && !GoesToOtherPicture(*m_keys.back()))
                m_keys.pop_back();
            Q_EMIT Leaving();
        }
        if (key.key() == Qt::Key_Escape || IsModifier(key))
            return false;
        if (event.type() == QEvent::ShortcutOverride && !IsForText(key)) {
            if (HasKeys())
                Q_EMIT Leaving();
            return false;
        }
    }
    Q_EMIT Typing();
    const auto* const text = qobject_cast<const QPlainTextEdit*>(&field);
    const bool isLocked = event.type() == QEvent::ShortcutOverride && text && text->isReadOnly();
    if (!HasKeys() && !MustWait(field, event) && !isLocked)
        return false;
    if (event.type() == QEvent::ShortcutOverride) // a locked field would leave letters to the window
        event.accept();
    else if (!isComposed || !static_cast<QInputMethodEvent&>(event).commitString().isEmpty())
        m_keys.emplace_back(event.clone());
    return true;
}
