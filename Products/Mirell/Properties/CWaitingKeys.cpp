#include "Products/Mirell/Properties/CWaitingKeys.h"

#include <QApplication>

CWaitingKeys::CWaitingKeys(QWidget* pane)
    : QObject(pane)
    , m_pane(pane)
{
}

void CWaitingKeys::Hold()
{
    qApp->installEventFilter(this);
}

// The keyboard may be elsewhere by now, and Tab would lead on from there.
void CWaitingKeys::Release()
{
    qApp->removeEventFilter(this);
    QPointer<QWidget> field = m_pane->focusWidget();
    const bool isLeft = !field || field->window()->focusWidget() != field.data();
    const QPointer<QWidget> clickedLast = field;
    QPointer<QWidget> clicked;
    for (const Key& held : std::exchange(m_keys, {})) {
        QEvent* const event = held.event.get();
        const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
        const bool isElsewhere = held.field && held.field.data() != clicked.data();
        if (isElsewhere)
            clicked = held.field;
        if (isElsewhere && !isLeft)
            clicked->setFocus(Qt::MouseFocusReason);
        if (!isLeft)
            field = m_pane->focusWidget();
        else if (isElsewhere)
            field = clicked;
        if (isLeft && field && (key == Qt::Key_Tab || key == Qt::Key_Backtab))
            field = FindNeighbour(field, key == Qt::Key_Tab);
        else if (field)
            QCoreApplication::sendEvent(field, event);
    }
    if (!isLeft && clicked && clickedLast && clicked.data() != clickedLast.data() && !HasKeys())
        clickedLast->setFocus(Qt::MouseFocusReason);
}

QWidget* CWaitingKeys::FindNeighbour(QWidget* field, bool next) const
{
    const auto stopsThere = [this](const QWidget& widget) {
        return m_pane->isAncestorOf(&widget) && widget.isVisibleTo(m_pane) && widget.isEnabled()
            && (widget.focusPolicy() & Qt::TabFocus) && !widget.focusProxy();
    };
    QWidget* neighbour = field;
    do
        neighbour = next ? neighbour->nextInFocusChain() : neighbour->previousInFocusChain();
    while (neighbour != field && !stopsThere(*neighbour));
    return neighbour;
}

void CWaitingKeys::Keep(QObject* field, QEvent* event)
{
    m_keys.push_back({std::unique_ptr<QEvent>(event), static_cast<QWidget*>(field)});
    if (m_keys.size() == 1)
        Q_EMIT FirstKeyHeld();
}

bool CWaitingKeys::eventFilter(QObject* receiver, QEvent* event)
{
    const bool isComposed = event->type() == QEvent::InputMethod; // an accent and its letter, or a whole word
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
    if ((!isKey && !isComposed) || !receiver->isWidgetType() || !m_pane->isAncestorOf(static_cast<QWidget*>(receiver)))
        return false;
    if (isComposed) {
        if (!static_cast<QInputMethodEvent*>(event)->commitString().isEmpty())
            Keep(receiver, event->clone());
        return true;
    }
    auto& key = static_cast<QKeyEvent&>(*event);
    if (key.key() == Qt::Key_Escape) {
        Forget();
        return false;
    }
    if (event->type()
        == QEvent::ShortcutOverride) { // a field that is locked meanwhile would leave letters to the window
        const bool isTyping = !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier)) && key.key() < Qt::Key_F1;
        const bool isPasting = key.matches(QKeySequence::Paste) || key.matches(QKeySequence::SelectAll);
        if (isTyping || isPasting)
            key.accept();
        return isTyping || isPasting;
    }
    Keep(receiver, new QKeyEvent(QEvent::KeyPress, key.key(), key.modifiers(), key.text()));
    return true;
}
