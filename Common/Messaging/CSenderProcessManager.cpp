#include "Common/Messaging/CSenderProcessManager.h"

#include "Common/Platform/Programs.h"

#include <thread>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int s_tries = 3;
constexpr std::chrono::seconds s_patience{3}; // for each

} // namespace

void CSenderProcessManager::Init(ProgramId self, ProgramId peer)
{
    m_self = self;
    m_peer = peer;
    m_channel.Open(CProcessChannel::Side::Sender, BuildChannelKeyPath(self, peer));
}

bool CSenderProcessManager::SendCommand(int32_t command, const std::stop_token& stop, const QByteArray& payload)
{
    std::lock_guard lock(m_lock);
    for (int attempt = 0; attempt < s_tries && IsPeerRunning() && !stop.stop_requested(); ++attempt) {
        const CProcessMessage message{m_self, command, MessageStatus::NotHandled, MakeTimeStamp(), payload};
        m_channel.Write(message.Serialize());
        const auto reply = CProcessMessage::Parse(m_channel.Take(s_patience, stop));
        if (reply && reply->sender == m_peer && reply->command == command && reply->stamp == message.stamp)
            return reply->status == MessageStatus::Done;
    }
    return false;
}

bool CSenderProcessManager::IsPeerRunning() const
{
    return FindProgram(GetProgramFile(m_peer)).has_value();
}

bool CSenderProcessManager::StartPeer() const
{
    return IsPeerRunning() || StartProgram(GetProgramFile(m_peer)).has_value();
}

bool CSenderProcessManager::WaitForPeer(std::chrono::milliseconds patience, const std::stop_token& stop) const
{
    const auto end = std::chrono::steady_clock::now() + patience;
    while (!IsPeerRunning() && !stop.stop_requested() && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    return IsPeerRunning();
}

void CSenderProcessManager::StopPeer() const
{
    if (IsPeerRunning() && !StartProgram(GetProgramFile(m_peer), {u"/kill"_s}))
        EndProgram(GetProgramFile(m_peer));
}

} // namespace orv
