// CChannel: one end of the socket pair between a program and its helper.
#pragma once

#include "Common/PlugIns/Worker/CPacket.h"

#include <span>

namespace orv {

class CChannel {
public:
    explicit CChannel(CPassedFile socket)
        : m_socket(std::move(socket))
    {
    }

    // Sends the packet together with these open files, which stay the caller's. False when the other end is gone.
    bool Send(const CPacket& packet, std::span<const int> files = {}) const;

    enum class Outcome { Received, Nothing, Gone };
    // Waits up to so many milliseconds; -1 for ever.
    Outcome Receive(CPacket& packet, int timeoutMs) const;

    [[nodiscard]] int Descriptor() const { return m_socket.Get(); }

private:
    CPassedFile m_socket;
};

// Memory that can be sent as an open file; filled with these bytes and sealed against changes.
[[nodiscard]] CPassedFile MakeMemoryFile(std::span<const uint8_t> bytes);

} // namespace orv
