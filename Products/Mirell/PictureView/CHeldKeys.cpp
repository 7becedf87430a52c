#include "Products/Mirell/PictureView/CHeldKeys.h"

#include <QCoreApplication>
#include <QKeyEvent>

namespace {

bool IsPartOf(int key, const QKeySequence& keys)
{
    const Qt::KeyboardModifiers modifiers = keys[0].keyboardModifiers();
    return key == keys[0].key() || (key == Qt::Key_Shift && modifiers & Qt::ShiftModifier)
        || (key == Qt::Key_Control && modifiers & Qt::ControlModifier)
        || (key == Qt::Key_Alt && modifiers & Qt::AltModifier);
}

} // namespace

void CHeldKeys::Hold(int command, const QList<QKeySequence>& keys, std::function<void(bool)> set)
{
    const auto [held, isNew] = m_held.try_emplace(command, Held{keys, std::move(set)});
    if (!isNew)
        return;
    QCoreApplication::instance()->installEventFilter(this); // the release goes to whoever has the keyboard by then
    held->second.set(true);
}

bool CHeldKeys::eventFilter(QObject* /*object*/, QEvent* event)
{
    if (event->type() == QEvent::WindowDeactivate)
        ReleaseIf([](const Held&) { return true; });
    else if (event->type() == QEvent::KeyRelease && !static_cast<QKeyEvent*>(event)->isAutoRepeat())
        ReleaseIf([key = static_cast<QKeyEvent*>(event)->key()](const Held& held) {
            return std::ranges::any_of(held.keys, [key](const QKeySequence& keys) { return IsPartOf(key, keys); });
        });
    return false;
}

void CHeldKeys::ReleaseIf(const std::function<bool(const Held&)>& ends)
{
    for (auto held = m_held.begin(); held != m_held.end();) {
        if (ends(held->second))
            m_held.extract(held++).mapped().set(false);
        else
            ++held;
    }
    if (m_held.empty())
        QCoreApplication::instance()->removeEventFilter(this);
}
