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

void CWaitingKeys::Release()
{
    qApp->removeEventFilter(this);
    for (const std::unique_ptr<QKeyEvent>& key : std::exchange(m_keys, {}))
        if (QWidget* const field = m_pane->focusWidget())
            QCoreApplication::sendEvent(field, key.get());
}

bool CWaitingKeys::eventFilter(QObject* receiver, QEvent* event)
{
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
    if (!isKey || !receiver->isWidgetType() || !m_pane->isAncestorOf(static_cast<QWidget*>(receiver)))
        return false;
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
    m_keys.push_back(std::make_unique<QKeyEvent>(QEvent::KeyPress, key.key(), key.modifiers(), key.text()));
    if (m_keys.size() == 1)
        Q_EMIT FirstKeyHeld();
    return true;
}
