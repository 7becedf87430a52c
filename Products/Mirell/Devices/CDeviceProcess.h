// CDeviceProcess: an orv-device, in which the drivers of one camera or scanner run.
//
// It is started by the first question, and anew after a crash. Any thread may ask; one question is answered after the
// other.
#pragma once

#include "Common/Base/Result.h"
#include "Common/PlugIns/Worker/CChannel.h"
#include "Products/Mirell/Devices/DeviceProtocol.h"

#include <QString>

#include <chrono>
#include <functional>
#include <mutex>
#include <span>

class CDeviceProcess {
public:
    // `greeting` opens the device; it is said to each new helper, and its answer kept.
    explicit CDeviceProcess(orv::CPacket greeting = {})
        : m_greeting(std::move(greeting))
    {
    }
    ~CDeviceProcess() { End(); }
    CDeviceProcess(const CDeviceProcess&) = delete;
    CDeviceProcess& operator=(const CDeviceProcess&) = delete;

    // Asked several times a second; false stops it.
    using Progress = std::function<bool(uint64_t done, uint64_t total)>;
    // Errors are errno or those of DeviceProtocol.h.
    orv::Result<orv::CPacket> Ask(
        const orv::CPacket& question, std::span<const int> files = {}, const Progress& progress = {});
    // The device is closed in order, for a moment; the next question opens it again.
    void End();

    void SetPatience(std::chrono::seconds patience) { m_patience = patience; } // with a silent driver

private:
    orv::Result<> Start();
    orv::Result<orv::CPacket> Wait(const Progress& progress);
    orv::Error Lose(const char* why);

    const orv::CPacket m_greeting;
    std::chrono::seconds m_patience{30};

    std::mutex m_lock; // guards what follows, and is held while the device works
    orv::CChannel m_channel{orv::CPassedFile()};
    pid_t m_pid = 0;
};

// For people: what happened, and what they can do. `device` is its name.
[[nodiscard]] QString ExplainDeviceError(const orv::Error& error, const QString& device);
