#include "Common/ThemeLib/Controls/CTypingAhead.h"

#include "Common/ThemeLib/Controls/CMirellGenericProgress.h"

#include <QApplication>
#include <QKeyEvent>
#include <QWindow>

QPointer<CTypingAhead> CTypingAhead::s_current;

bool CTypingAhead::IsText(const QWidget* widget)
{
    return widget && widget->testAttribute(Qt::WA_InputMethodEnabled);
}

bool CTypingAhead::Begin(QWidget* owner, QDialog* progress)
{
    QWidget* const active = QApplication::activeWindow(); // the pane with the text may float
    QWidget* const window = active || !owner ? active : owner->window();
    if (!window || !IsText(window->focusWidget()) || QApplication::activeModalWidget())
        return false;
    if (!s_current)
        s_current = new CTypingAhead(window);
    s_current->m_progress = progress;
    return true;
}

void CTypingAhead::Forget()
{
    if (s_current)
        s_current->m_keys.clear();
}

CTypingAhead::CTypingAhead(QWidget* window)
    : QObject(window)
    , m_window(window)
{
    qApp->installEventFilter(this);
    startTimer(20);
}

bool CTypingAhead::eventFilter(QObject* receiver, QEvent* event)
{
    const QEvent::Type type = event->type();
    const bool isComposed = type == QEvent::InputMethod; // an accent and its letter, or a whole word
    const bool isInput = isComposed
        || (receiver->isWindowType() && (event->isInputEvent() || type == QEvent::Close || type == QEvent::DragEnter));
    if (!isInput || event == m_typed || QApplication::activeModalWidget())
        return false;
    if (!CMirellGenericProgress::IsAnyWaiting()) {
        Release();
        return false;
    }
    const bool isKey = isComposed || type == QEvent::KeyPress || type == QEvent::ShortcutOverride;
    if (!isKey && m_progress && receiver == m_progress->windowHandle())
        return false;
    if (type == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape)
        m_progress ? m_progress->reject() : void();
    else if (isKey && type != QEvent::ShortcutOverride)
        m_keys.emplace_back(event->clone());
    event->setAccepted(type == QEvent::ShortcutOverride); // else the key would be a command
    return true;
}

void CTypingAhead::timerEvent(QTimerEvent* /*event*/)
{
    if (QApplication::activeModalWidget()) // the work failed, or asks, or a key has led to a question
        m_keys.clear();
    if (!CMirellGenericProgress::IsAnyWaiting())
        Release();
}

void CTypingAhead::Release()
{
    if (m_typed)
        return;
    while (!m_keys.empty()) {
        const std::unique_ptr<QEvent> key = std::move(m_keys.front());
        m_keys.pop_front();
        m_typed = key.get();
        if (QWidget* const text = m_window->focusWidget(); IsText(text))
            QCoreApplication::sendEvent(text, key.get());
    }
    s_current = nullptr;
    qApp->removeEventFilter(this);
    deleteLater();
}
