#include "Common/Messaging/CReceiverProcessManager.h"

using namespace Qt::StringLiterals;

namespace orv {

bool CReceiverProcessManager::Start(ProgramId peer, ProgramId self, HandleData handle)
{
    Stop();
    m_channel = std::make_shared<CProcessChannel>();
    if (!m_channel->Open(CProcessChannel::Side::Receiver, BuildChannelKeyPath(peer, self)))
        return false;
    const auto answer = [channel = m_channel, peer, self, handle = std::move(handle)](CThreadStore::CQuitThread& quit) {
        while (!quit.IsQuitRequested()) {
            const QByteArray bytes = channel->Take(std::chrono::hours(1), quit.GetStopToken());
            std::optional<CProcessMessage> message = CProcessMessage::Parse(bytes);
            if (!message || message->sender != peer)
                continue;
            message->status = handle(*message);
            message->sender = self;
            message->payload.clear();
            channel->Write(message->Serialize());
        }
    };
    return m_threads.Start(u"CReceiverProcessManager Handle Data"_s, answer) != 0;
}

void CReceiverProcessManager::Stop()
{
    m_threads.QuitAll(true);
    if (m_channel)
        m_channel->Close();
}

} // namespace orv
