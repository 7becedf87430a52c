// CPhoneConnections: serves each phone on a thread of its own, which reads no faster than the disk takes it. So a slow
// disk slows its phone, and nobody else.
#pragma once

#include "tray/MobileSync/Transfer/CMobileSyncSessionManager.h"

class CPhoneConnections {
public:
    static constexpr int Most = 32;

    explicit CPhoneConnections(std::shared_ptr<CMobileSyncSessionManager> manager);
    ~CPhoneConnections(); // returns at once

    void Serve(int socket, const QHostAddress& phone); // which belongs to this from now on
    void Stop();                                       // phones are told, and the connections end by themselves
    bool WaitForEnd(std::chrono::milliseconds patience);

private:
    struct State; // lives as long as its last connection
    const std::shared_ptr<State> m_state;
};
