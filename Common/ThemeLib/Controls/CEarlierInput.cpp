#include "Common/ThemeLib/Controls/CEarlierInput.h"

#include "Common/ThemeLib/Controls/CMirellGenericProgress.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QWindow>

// Qt's tests type with it: as from the window system, so shortcuts work, too.
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow* window, QEvent::Type type, int key, Qt::KeyboardModifiers modifiers,
    const QString& text, bool isRepeated, ushort count);
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow* window, const QPointF& local, const QPointF& global,
    Qt::MouseButtons buttons, Qt::MouseButton button, QEvent::Type type, Qt::KeyboardModifiers modifiers, int time);

QPointer<CEarlierInput> CEarlierInput::s_current;

CEarlierInput::CEarlierInput()
    : QObject(qApp)
{
    qApp->installEventFilter(this);
    startTimer(20);
}

void CEarlierInput::Keep(QDialog& progress)
{
    if (!s_current)
        s_current = new CEarlierInput;
    s_current->m_progress = &progress;
    const QScopedValueRollback keeping(s_current->m_isKeeping, true);
    QCoreApplication::processEvents(); // brings all that has come by now
}

void CEarlierInput::Forget()
{
    if (s_current)
        s_current->m_inputs.clear();
}

bool CEarlierInput::eventFilter(QObject* receiver, QEvent* event)
{
    if ((m_isDoing && !m_isKeeping) || !event->isInputEvent() || !receiver->isWindowType())
        return false;
    const bool isBehind = !m_inputs.empty() && !QApplication::activeModalWidget(); // others have to be done first
    if (!m_isKeeping && !isBehind)
        return false;
    const QEvent::Type type = event->type();
    const bool isKey = type == QEvent::KeyPress || type == QEvent::KeyRelease;
    if (isKey || type == QEvent::MouseButtonPress || type == QEvent::MouseMove || type == QEvent::MouseButtonRelease)
        m_inputs.push_back({static_cast<QWindow*>(receiver), std::unique_ptr<QEvent>(event->clone())});
    event->setAccepted(type == QEvent::ShortcutOverride); // else the key would be a command now
    return true;
}

void CEarlierInput::timerEvent(QTimerEvent* /*event*/)
{
    const QWidget* const open = QApplication::activeModalWidget();
    if (open && open != m_progress) // the work failed, or asks, or one of these has led to a question
        m_inputs.clear();
    // Shortcuts need the window's keyboard, which comes back from the progress a moment later.
    constexpr int MostLooks = 50;
    if (CMirellGenericProgress::IsAnyWaiting())
        m_looks = 0;
    else if (QApplication::activeWindow() || ++m_looks > MostLooks)
        DoNext();
    if (m_inputs.empty() && !m_isDoing)
        deleteLater();
}

void CEarlierInput::DoNext()
{
    if (m_isDoing || m_inputs.empty() || CMirellGenericProgress::IsAnyWaiting())
        return;
    const Input input = std::move(m_inputs.front());
    m_inputs.pop_front();
    // Behind what this one brings about. A key waits for the next look: the next picture may only just get the
    // keyboard.
    if (!m_inputs.empty() && m_inputs.front().event->type() != QEvent::KeyPress)
        QMetaObject::invokeMethod(this, &CEarlierInput::DoNext, Qt::QueuedConnection);
    const QScopedValueRollback doing(m_isDoing, true);
    if (!input.window)
        return;
    if (const auto* const key = dynamic_cast<QKeyEvent*>(input.event.get())) {
        qt_handleKeyEvent(input.window, key->type(), key->key(), key->modifiers(), key->text(), key->isAutoRepeat(),
            static_cast<ushort>(key->count()));
    } else {
        const auto& mouse = static_cast<QMouseEvent&>(*input.event);
        qt_handleMouseEvent(input.window, mouse.position(), mouse.globalPosition(), mouse.buttons(), mouse.button(),
            mouse.type(), mouse.modifiers(), static_cast<int>(mouse.timestamp()));
    }
}
