#include "Common/Messaging/CReceiverProcessManager.h"

using namespace Qt::StringLiterals;

namespace orv {

bool CReceiverProcessManager::Start(ProgramId peer, ProgramId self, HandleData handle)
{
    if (!m_channel.Open(CProcessChannel::Side::Receiver, BuildChannelKeyPath(peer, self)))
        return false;
    const auto answer = [this, peer, self, handle = std::move(handle)](CThreadStore::CQuitThread& quit) {
        while (!quit.IsQuitRequested()) {
            const QByteArray bytes = m_channel.Take(std::chrono::hours(1), quit.GetStopToken());
            std::optional<CProcessMessage> message = CProcessMessage::Parse(bytes);
            if (!message || message->sender != peer)
                continue;
            message->status = handle(*message);
            message->sender = self;
            message->payload.clear();
            m_channel.Write(message->Serialize());
        }
    };
    return m_threads.Start(u"CReceiverProcessManager Handle Data"_s, answer) != 0;
}

void CReceiverProcessManager::Stop()
{
    m_threads.QuitAll(true);
    m_channel.Close();
}

} // namespace orv
