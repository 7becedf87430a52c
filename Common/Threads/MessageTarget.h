// MessageTarget: private messages between windows, as typed records.
//
//     struct BrowseCompletedMsg { std::shared_ptr<CBrowseJob> job; };          // beside its sender
//     OnMsg<BrowseCompletedMsg>([this](auto& message) { ... });                // the receiver's constructor
//     target->Send(message);   target->Post(port, BrowseCompletedMsg{job});    // at once; from any thread
//
// What the sender wants back is a field of the record.
#pragma once

#include "Common/Threads/UiPort.h"

#include <typeindex>
#include <unordered_map>

namespace orv {

class MessageTarget {
public:
    template<class Message>
    void OnMsg(std::function<void(Message&)> handler)
    {
        m_handlers[typeid(Message)]
            = [handler = std::move(handler)](void* message) { handler(*static_cast<Message*>(message)); };
    }

    // False when nobody handles it.
    template<class Message>
    bool Send(Message& message)
    {
        const auto found = m_handlers.find(typeid(Message));
        if (found == m_handlers.end())
            return false;
        found->second(&message);
        return true;
    }

    // `port` is this window's own: it drops the message when the window has gone.
    template<class Message>
    bool Post(const UiPort& port, Message message)
    {
        auto kept = std::make_shared<Message>(std::move(message));
        return port.Post([this, kept] { Send(*kept); });
    }

private:
    std::unordered_map<std::type_index, std::function<void(void*)>> m_handlers;
};

} // namespace orv
