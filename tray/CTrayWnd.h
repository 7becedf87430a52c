// CTrayWnd: the companion's icon beside the clock, with all that a person can tell it.
#pragma once

#include <QElapsedTimer>
#include <QMenu>
#include <QSystemTrayIcon>

class MobileSyncReceiver;

namespace companion { // the main program has an icon of its own

class CTrayWnd : public QObject {
    Q_OBJECT

public:
    explicit CTrayWnd(MobileSyncReceiver& receiver);

    void OnOptionsChanged(); // the icon may be hidden now, or wanted again

private:
    void AddTrayIcon();
    void AddReceiverItems();
    void AddPage(const QString& text, const QString& address);
    void OnActivated(QSystemTrayIcon::ActivationReason reason);
    void ShowMenu();
    void LaunchMainProgram();
    void SetStartAtLogin(bool on);
    bool eventFilter(QObject* object, QEvent* event) override;

    MobileSyncReceiver& m_receiver;
    QMenu m_menu;
    std::optional<QSystemTrayIcon> m_icon; // from the moment on in which the desktop has a place for it
    QElapsedTimer m_sinceClick;            // that opened the menu
};

} // namespace companion
