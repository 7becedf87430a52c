// CDeviceTalk: the helper's side of the conversation while a driver works.
#pragma once

#include "Common/PlugIns/Worker/CChannel.h"
#include "Products/Mirell/Devices/DeviceProtocol.h"

#include <chrono>

class CDeviceTalk {
public:
    explicit CDeviceTalk(orv::CChannel channel)
        : m_channel(std::move(channel))
    {
    }

    bool TakeQuestion(orv::CPacket& question); // waits; false when the program has gone
    void Answer(int error, std::string_view text, orv::CPacket more);

    // From within the drivers, as often as they like. False when the program wants no more of it.
    bool GoOn(uint64_t done = 0, uint64_t total = 0);

private:
    orv::CChannel m_channel;
    std::chrono::steady_clock::time_point m_told;
    bool m_isStopped = false;
};
