#include "Products/Mirell/Devices/Helper/CDeviceTalk.h"

#include <unistd.h>

using namespace orv;
using namespace std::chrono_literals;

bool CDeviceTalk::TakeQuestion(CPacket& question)
{
    m_isStopped = false;
    return m_channel.Receive(question, -1) == CChannel::Outcome::Received;
}

void CDeviceTalk::Answer(int error, std::string_view text, CPacket more)
{
    CPacket answer;
    answer.Put(DeviceAnswer::Result).Put(int32_t(error)).PutText(text).PutRest(more.GetRest());
    m_channel.Send(answer);
}

bool CDeviceTalk::GoOn(uint64_t done, uint64_t total)
{
    const auto now = std::chrono::steady_clock::now();
    if (m_isStopped || now - m_told < 100ms)
        return !m_isStopped;
    m_told = now;
    if (!m_channel.Send(CPacket().Put(DeviceAnswer::Working).Put(done).Put(total)))
        _exit(1); // nobody is left who wants to know
    CPacket packet;
    m_isStopped = m_channel.Receive(packet, 0) == CChannel::Outcome::Received;
    return !m_isStopped;
}
