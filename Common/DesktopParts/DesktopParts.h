// DesktopParts: parts of the desktop that come and go while programs run: who mixes see-through windows, and the tray.
//
// For programs with windows; on their thread.
#pragma once

#include <QObject>
#include <QtGui/qwindowdefs.h>

#include <functional>

struct xcb_connection_t;

namespace orv {

// On X11, whoever does such a job owns a selection: "_NET_WM_CM" mixes windows, "_NET_SYSTEM_TRAY" has the icons.
class CDesktopJobWatch : public QObject {
    Q_OBJECT
public:
    explicit CDesktopJobWatch(const char* selection);
    ~CDesktopJobWatch() override;

    [[nodiscard]] bool IsDone() const { return m_owner != 0; } // never on other window systems

Q_SIGNALS:
    void Changed();

private:
    void Look();

    xcb_connection_t* m_connection;
    uint32_t m_selection = 0, m_owner = 0;
};

// QSystemTrayIcon keeps its first "there is no tray" for good, and some trays come after us: so leave that class alone
// until this has called, which may be at once, later or never. Nothing is called when the context has gone.
void WhenTrayIsThere(QObject* context, const std::function<void()>& then);

// For a program that ends without taking Qt down. On X11 what was copied goes with it, unless the desktop keeps it.
void HandClipboardOver();

// For a window that is part of the desktop. Before it is shown. Qt::Tool won't do: KDE hides such windows while people
// work with another program.
void KeepOffTaskBar(WId window);

} // namespace orv
