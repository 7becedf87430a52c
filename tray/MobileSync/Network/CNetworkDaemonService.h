// CNetworkDaemonService: listens for phones and announces itself, on a thread of its own that waits for nobody.
#pragma once

#include "tray/MobileSync/Network/CPhoneConnections.h"

#include <QThread>

struct NDSListenerStatus {
    QString address;
    int port = 0; // 0: it doesn't listen
    bool isAnnounced = false;
    QString problem = {}; // why it doesn't listen, in the system's words
};

class CNetworkDaemonService {
public:
    // When the port is taken, the next one is tried. `onStatus` is called on the thread, whenever something changes.
    CNetworkDaemonService(int port, const std::shared_ptr<CMobileSyncSessionManager>& manager,
        std::function<void(const NDSListenerStatus&)> onStatus);
    ~CNetworkDaemonService(); // the port is free then

    void UpdateTxtRecord(); // the server may have another name
    void Stop();            // takes a moment; phones end by themselves
    bool WaitForConnections(std::chrono::milliseconds patience);

private:
    class Listener;

    CPhoneConnections m_connections;
    QThread m_thread;
    std::unique_ptr<Listener> m_listener; // lives on the thread
};
