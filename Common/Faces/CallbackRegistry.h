// CallbackRegistry: who wants to hear of changes, for the managers of this folder.
//
//     const ObserverHandle handle = people.AddListener({.personRenamed = [port](PersonID id, ...) { port.Post(...);
//     }});
//
// Callbacks come on the thread that made the change. They must not add or remove listeners, nor make further changes:
// a window posts itself a message. After Remove has returned, nothing more comes.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <mutex>
#include <vector>

// Who hands its own handle to a change isn't told of it. Empty: everybody is.
struct ObserverHandle {
    int32_t serial = 0;
    explicit operator bool() const { return serial != 0; }
};

template<class Callbacks>
class CallbackRegistry {
public:
    ObserverHandle Add(Callbacks callbacks)
    {
        const std::lock_guard lock(m_lock);
        m_listeners.push_back({++m_lastSerial, std::move(callbacks)});
        return {m_lastSerial};
    }
    bool Remove(ObserverHandle handle)
    {
        const std::lock_guard lock(m_lock);
        return std::erase_if(m_listeners, [&](const Listener& one) { return one.serial == handle.serial; }) != 0;
    }

    template<class Callback, class... Arguments>
    void Tell(ObserverHandle source, Callback Callbacks::*callback, const Arguments&... arguments) const
    {
        const std::lock_guard lock(m_lock);
        for (const Listener& listener : m_listeners)
            if (listener.serial != source.serial && listener.callbacks.*callback)
                (listener.callbacks.*callback)(arguments...);
    }

private:
    struct Listener {
        int32_t serial;
        Callbacks callbacks;
    };
    mutable std::mutex m_lock; // guards what follows, and is held while they are told
    int32_t m_lastSerial = 0;
    std::vector<Listener> m_listeners;
};
