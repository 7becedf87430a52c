// The thread that owns all windows.
#pragma once

#include <QCoreApplication>
#include <QThread>

namespace orv {

// Also in programs that have no windows: their application is of another kind, which `qApp` doesn't know.
[[nodiscard]] inline bool IsWindowsThread()
{
    const QCoreApplication* const program = QCoreApplication::instance();
    return program && QThread::currentThread() == program->thread();
}

} // namespace orv
