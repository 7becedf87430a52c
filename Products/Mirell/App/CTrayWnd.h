// CTrayWnd: the program's icon beside the clock, for those who keep the program running without a window.
#pragma once

#include <QMenu>
#include <QSystemTrayIcon>

class CTrayWnd : public QObject {
    Q_OBJECT
public:
    CTrayWnd();

private:
    void OnActivated(QSystemTrayIcon::ActivationReason reason);

    QMenu m_menu;
    QSystemTrayIcon m_icon;
    bool m_clickOpened = false; // the last one, which may be half of a double click
};
