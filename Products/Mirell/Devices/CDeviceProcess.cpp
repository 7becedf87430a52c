#include "Products/Mirell/Devices/CDeviceProcess.h"

#include "Common/PlugIns/HelperProcess.h"
#include "Common/Utils/ResourceLibrary.h"

#include <sys/socket.h>

#include <cerrno>
#include <cstring>

using namespace orv;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

Result<> CDeviceProcess::Start()
{
    int sockets[2];
    if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, sockets) != 0)
        return Failure("no socket for a helper", errno);
    CPassedFile ours(sockets[0]), theirs(sockets[1]);
    m_pid = StartHelper("orv-device", {{theirs.Get(), DeviceSocket}}, nullptr, HelperErrors::AreDropped);
    if (m_pid == 0)
        return Failure("the helper for devices is missing", DeviceDriverFailed);
    m_channel = CChannel(std::move(ours));
    if (m_greeting.IsEmpty())
        return {};
    m_channel.Send(m_greeting);
    if (const auto opened = Wait({}); !opened) {
        if (m_pid != 0)
            BuryHelper(std::exchange(m_pid, 0)); // the next attempt begins anew
        m_channel = CChannel(CPassedFile());
        return tl::unexpected(opened.error());
    }
    return {};
}

void CDeviceProcess::End()
{
    const std::lock_guard guard(m_lock);
    if (m_pid == 0)
        return;
    m_channel = CChannel(CPassedFile()); // it hears that, closes its device and ends
    BuryHelper(std::exchange(m_pid, 0));
}

Error CDeviceProcess::Lose(const char* why)
{
    qWarning("a device's driver %s", why);
    KillHelper(std::exchange(m_pid, 0));
    m_channel = CChannel(CPassedFile());
    return {why, DeviceDriverFailed};
}

Result<CPacket> CDeviceProcess::Wait(const Progress& progress)
{
    constexpr auto PatienceWhenStopped = 10s; // it has to leave its device in order
    auto lastWord = Clock::now();
    bool isStopped = false;
    for (uint64_t done = 0, total = 0;;) {
        CPacket answer;
        const auto outcome = m_channel.Receive(answer, 100);
        if (outcome == CChannel::Outcome::Gone)
            return tl::unexpected(Lose("crashed"));
        if (outcome == CChannel::Outcome::Received) {
            lastWord = Clock::now();
            if (answer.Get<DeviceAnswer>() == DeviceAnswer::Result) {
                const auto error = answer.Get<int32_t>();
                const std::string said = answer.GetText();
                if (error != 0)
                    return Failure(said.empty() ? "a device's driver refused" : said, error);
                return answer;
            }
            done = answer.Get<uint64_t>();
            total = answer.Get<uint64_t>();
        }
        if (!isStopped && progress && !progress(done, total)) {
            isStopped = true;
            lastWord = Clock::now();
            m_channel.Send(CPacket().Put(DeviceCall::Stop));
        }
        if (Clock::now() - lastWord > (isStopped ? PatienceWhenStopped : m_patience))
            return tl::unexpected(isStopped ? Error{"stopped", (Lose("doesn't stop"), ECANCELED)} : Lose("hangs"));
    }
}

Result<CPacket> CDeviceProcess::Ask(const CPacket& question, std::span<const int> files, const Progress& progress)
{
    const std::lock_guard guard(m_lock);
    if (m_pid == 0)
        if (auto started = Start(); !started)
            return tl::unexpected(started.error());
    if (!m_channel.Send(question, files))
        return tl::unexpected(Lose("went away"));
    return Wait(progress);
}

QString ExplainDeviceError(const Error& error, const QString& device)
{
    switch (error.code) {
    case DeviceIsTaken:
        return Str(265001,
            "“%1” is used by another program. Close that one, or eject the device in your file manager, then try "
            "again.")
            .arg(device);
    case DeviceIsLocked:
        return Str(265002, "“%1” shows no pictures. Unlock it, and when it asks, allow this computer to see them.")
            .arg(device);
    case DeviceDriverFailed:
        return Str(265003, "“%1” doesn't answer. Unplug it, switch it off and on, then try again.").arg(device);
    case ENODEV:
        return Str(265004, "“%1” isn't connected any more.").arg(device);
    case ETIMEDOUT:
    case EIO:
        return Str(265005, "“%1” can't be read. Check its cable and its battery, then try again.").arg(device);
    case DeviceFileIsLarge:
        return Str(265016, "The video is too large to be looked at");
    case ScannerIsJammed:
        return Str(265006, "Paper is stuck in the feeder. Take it out, then scan the rest.");
    case ScannerIsEmpty:
        return Str(265007, "There is no paper in the feeder.");
    case ScannerIsOpen:
        return Str(265008, "The scanner's cover is open. Close it, then scan again.");
    case EACCES:
        return Str(265009, "You may not use “%1”. The person who looks after this computer can allow it.").arg(device);
    case ENOSPC:
        return Str(59102, "The disk is full.");
    default:
        return error.code > 0 ? QString::fromLocal8Bit(std::strerror(error.code))
                              : QString::fromStdString(error.message);
    }
}
