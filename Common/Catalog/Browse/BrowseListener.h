// Who hears of a browse: a frame window, or nobody. Workers post; the frame's thread receives.
#pragma once

#include "Common/Threads/MessageTarget.h"

class BrowseListener {
public:
    BrowseListener() = default;
    BrowseListener(orv::MessageTarget& target, orv::UiPort port)
        : m_pTarget(&target)
        , m_port(std::move(port))
    {
    }

    // False when nobody listens any more.
    template<typename Message>
    bool Post(Message message) const
    {
        return m_pTarget && m_pTarget->Post(m_port, std::move(message));
    }

private:
    orv::MessageTarget* m_pTarget = nullptr; // lives as long as the port is open
    orv::UiPort m_port;
};
