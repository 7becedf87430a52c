// CSenderProcessManager: sends commands to another program of the suite, and starts or stops it.
//
//     CSenderProcessManager tray;
//     tray.Init(ProgramId::Main, ProgramId::Tray);
//     bool done = tray.SendCommand(4, stop);       // waits for the answer: never on the user-interface thread
//
// Any thread may send; one message at a time is on its way.
#pragma once

#include "Common/Messaging/CProcessChannel.h"
#include "Common/Messaging/ProcessMessage.h"

namespace orv {

class CSenderProcessManager {
public:
    void Init(ProgramId self, ProgramId peer);
    void Close() { m_channel.Close(); }

    // True when the peer answered that it is done. False at once when it doesn't run; a running one that doesn't
    // answer is asked three times, for 3 seconds each.
    bool SendCommand(int32_t command, const std::stop_token& stop = {}, const QByteArray& payload = {});

    [[nodiscard]] bool IsPeerRunning() const;
    bool StartPeer() const; // doesn't wait until it is ready
    // For one that was only just started. False when it doesn't come.
    bool WaitForPeer(std::chrono::milliseconds patience, const std::stop_token& stop = {}) const;
    void StopPeer() const; // asks it to end; one that can't be asked is killed

private:
    ProgramId m_self = ProgramId::Main, m_peer = ProgramId::Tray;
    CProcessChannel m_channel;
    std::mutex m_lock; // held for a whole exchange
};

} // namespace orv
