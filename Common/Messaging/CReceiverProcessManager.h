// CReceiverProcessManager: takes the commands of one other program of the suite and answers them.
#pragma once

#include "Common/Messaging/CProcessChannel.h"
#include "Common/Messaging/ProcessMessage.h"
#include "Common/Threads/CThreadStore.h"

#include <functional>

namespace orv {

class CReceiverProcessManager {
public:
    // On a thread of its own, one message after the other. What takes longer than a moment is handed on: the
    // sender waits for the answer.
    using HandleData = std::function<MessageStatus(const CProcessMessage& message)>;

    ~CReceiverProcessManager() { Stop(); }

    bool Start(ProgramId peer, ProgramId self, HandleData handle);
    void Stop();

private:
    std::shared_ptr<CProcessChannel> m_channel; // a handler that doesn't end in time keeps it
    CThreadStore m_threads;
};

} // namespace orv
