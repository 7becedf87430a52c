// CProcessChannel: one end of the way from one program to another and back.
//
// The sender writes its message into the channel's key "SUBSEND", the receiver its reply into "SUBREPLY"; each
// watches what the other writes. Messages stay there until the next one; only new ones are read.
#pragma once

#include "Common/Utils/RegKey.h"
#include "Common/Utils/RegKeyMonitor.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stop_token>

namespace orv {

class CProcessChannel {
public:
    enum class Side { Sender, Receiver };

    CProcessChannel() = default;
    ~CProcessChannel() { Close(); }

    bool Open(Side side, const QString& keyPath);
    void Close();

    void Write(const QByteArray& message);

    // The newest message from the other side that nobody has taken yet; empty when the time is up or a stop is
    // requested.
    [[nodiscard]] QByteArray Take(std::chrono::milliseconds timeout, const std::stop_token& stop);

private:
    void OnKeyChanged();

    RegKey m_read, m_write;
    RegKeyMonitor m_monitor;
    std::mutex m_lock; // guards what has arrived
    std::condition_variable_any m_arrival;
    QByteArray m_held;
};

} // namespace orv
