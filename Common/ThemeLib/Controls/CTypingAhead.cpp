#include "Common/ThemeLib/Controls/CTypingAhead.h"

#include "Common/ThemeLib/Controls/CMirellGenericProgress.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QWindow>

// Qt's tests type with it: as from the window system, so shortcuts work, too.
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow* window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
    const QString& text, bool isRepeated, ushort count);
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow* window, const QPointF& local, const QPointF& global,
    Qt::MouseButtons buttons, Qt::MouseButton button, QEvent::Type type, Qt::KeyboardModifiers modifiers, int time);

QPointer<CTypingAhead> CTypingAhead::s_current;

bool CTypingAhead::IsText(const QWidget* widget)
{
    return widget && widget->testAttribute(Qt::WA_InputMethodEnabled);
}

bool CTypingAhead::Begin(QWidget* owner, QDialog& progress)
{
    if (!s_current)
        s_current = new CTypingAhead;
    CTypingAhead& self = *s_current;
    QWidget* const active = QApplication::activeWindow(); // the pane with the text may float
    self.m_window = active || !owner ? active : owner->window();
    self.m_isTyping = self.m_window && IsText(self.m_window->focusWidget()) && !QApplication::activeModalWidget();
    self.m_progress = &progress;
    self.m_looks = 0;
    const QScopedValueRollback taking(self.m_isTaking, true);
    QCoreApplication::processEvents(); // brings all that has come by now
    return self.m_isTyping;
}

void CTypingAhead::Forget()
{
    if (s_current)
        s_current->m_inputs.clear();
}

bool CTypingAhead::MayHaveClicks()
{
    return (s_current && !s_current->m_inputs.empty())
        || (CMirellGenericProgress::IsAnyWaiting() && !QApplication::activeModalWidget());
}

CTypingAhead::CTypingAhead()
    : QObject(qApp)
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
    const bool isGuarding = !m_isTaking && m_isTyping && CMirellGenericProgress::IsAnyWaiting();
    const bool isBehind = !m_inputs.empty(); // others have to be done first
    if (!isInput || (!m_isTaking && (m_isDoing || QApplication::activeModalWidget() || !(isGuarding || isBehind))))
        return false;

    const bool isKey = isComposed || type == QEvent::KeyPress || type == QEvent::KeyRelease;
    const bool isClick = type == QEvent::MouseButtonPress || type == QEvent::MouseMove
        || type == QEvent::MouseButtonRelease || type == QEvent::Close;
    if (isGuarding && !isKey && type != QEvent::ShortcutOverride && m_progress
        && receiver == m_progress->windowHandle())
        return false;
    if (isGuarding && type == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) {
        m_progress ? m_progress->reject() : void();
    } else if (isKey || (isClick && !isGuarding)) {
        m_isTyping = m_isTyping && type != QEvent::MouseButtonPress; // the next keys are for what is clicked
        m_inputs.push_back(
            {qobject_cast<QWindow*>(receiver), std::unique_ptr<QEvent>(event->clone()), isKey && m_isTyping});
    }
    event->setAccepted(type == QEvent::ShortcutOverride); // else the key would be a command
    return true;
}

void CTypingAhead::timerEvent(QTimerEvent* /*event*/)
{
    const bool isWaiting = m_isTaking || CMirellGenericProgress::IsAnyWaiting();
    const QWidget* const open = QApplication::activeModalWidget();
    // The work failed, or asks, or one of these has led to a question or a menu: nobody has seen that yet.
    if ((open && open != m_progress) || (m_isDoing && !isWaiting))
        m_inputs.clear();
    // Shortcuts need the window's keyboard, which comes back from the progress a moment later. A window that has just
    // been left for another one counts as active until that has it.
    const QWidget* const active = QApplication::activeWindow();
    constexpr int MostLooks = 50;
    if (isWaiting)
        m_looks = 0;
    else if ((active && active->isVisible()) || ++m_looks > MostLooks)
        DoNext();
    if (m_inputs.empty() && !m_isDoing && !isWaiting) {
        s_current = nullptr;
        qApp->removeEventFilter(this);
        deleteLater();
    }
}

void CTypingAhead::DoNext()
{
    if (m_isDoing || m_inputs.empty() || CMirellGenericProgress::IsAnyWaiting())
        return;
    const Input input = std::move(m_inputs.front());
    m_inputs.pop_front();
    // Behind what this one brings about. A key that may be a command waits for the next look: the next picture may only
    // just get the keyboard.
    if (!m_inputs.empty() && (m_inputs.front().isForText || m_inputs.front().event->type() != QEvent::KeyPress))
        QMetaObject::invokeMethod(this, &CTypingAhead::DoNext, Qt::QueuedConnection);
    const QScopedValueRollback doing(m_isDoing, true);
    QWidget* const text = m_window ? m_window->focusWidget() : nullptr;
    const bool hasText = IsText(text);
    if (input.isForText && !hasText) // its letters would be commands
        return;
    if (input.event->type() == QEvent::InputMethod) {
        if (hasText)
            QCoreApplication::sendEvent(text, input.event.get());
        return;
    }
    const auto* const key = dynamic_cast<QKeyEvent*>(input.event.get());
    QWindow* window = input.window;
    if (key && !input.isForText && (!window || !window->isVisible()))
        window = QGuiApplication::focusWindow(); // the double click before it has opened a picture there
    if (!window || !window->isVisible())
        return;
    if (key) {
        qt_handleKeyEvent(window, key->type(), key->key(), key->modifiers(), key->text(), key->isAutoRepeat(),
            static_cast<ushort>(key->count()));
    } else if (const auto* const mouse = dynamic_cast<QMouseEvent*>(input.event.get())) {
        // Qt has counted this click already: so soon behind itself, it would be a double one, and later than it was,
        // the person's next click would be. From before, it is one of its own.
        const int time = static_cast<int>(mouse->timestamp()) - 1;
        qt_handleMouseEvent(window, mouse->position(), mouse->globalPosition(), mouse->buttons(), mouse->button(),
            mouse->type(), mouse->modifiers(), time);
    } else {
        window->close();
    }
}
