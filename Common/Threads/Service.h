// Service: the base of request servers.
//
// Any thread may ask; the request runs on a thread of the service, and the caller waits for the reply. A handler
// that has work beyond its answer copies what it needs, replies, and goes on while the caller is free again.
//
//     struct OptimizeRequest : Service::Message { ... };
//     int result = service.Request(request);             // blocks until the reply
//
// Start, any number of requests, Stop (new ones are refused), Shutdown; after that it may be started again.
// A derived class calls Shutdown in its destructor: afterwards its handler is gone.
#pragma once

#include "Common/Threads/ThreadLib.h"

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

namespace orv {

class Service {
public:
    enum class Model {
        SingleThreaded,    // one thread, one request after the other
        UnboundedNonpool,  // a new thread for each request that finds none free
        BoundedNonpool,    // the same, up to a bound; threads end when nothing waits
        StaticPool,        // all threads from the start
        BoundedDynamicPool // threads as needed, kept until the service stops
    };

    struct Message {
        int code = 0;
        explicit Message(int messageCode)
            : code(messageCode)
        {
        }
        virtual ~Message() = default;
    };

    // One request in work. The message belongs to the caller and is gone after the reply.
    class Call {
    public:
        explicit Call(Message& request)
            : message(request)
        {
        }
        Message& message;
        void Reply(int result); // the first one counts

    private:
        friend class Service;
        int WaitForReply();

        std::mutex m_lock; // guards the two below
        std::condition_variable m_replied;
        std::optional<int> m_result;
    };

    // `workers` is the bound of the bounded models; 0 means 20.
    Service(QString name, Model model, int workers = 0);
    virtual ~Service();
    Service(const Service&) = delete;
    Service& operator=(const Service&) = delete;

    // False when it runs already or OnStart refuses.
    bool Start();
    [[nodiscard]] bool IsStarted() const;

    // The reply; 0 when the service doesn't run, or stops before the request's turn.
    int Request(Message& message);

    // Refuses what comes from now on; what was accepted is still done. False when it doesn't run.
    bool Stop();
    // Answers 0 to those that still wait for their turn, and returns when the requests in work are done.
    void Shutdown();

protected:
    virtual bool OnStart() { return true; }
    virtual void OnStop() { }
    virtual void OnShutdown() { }
    virtual void OnWorkerBegin() { } // first and last on every thread of the service
    virtual void OnWorkerEnd() { }

    // On a thread of the service. The returned value is the reply when the call has none yet. After a reply the
    // message is no longer there.
    virtual int HandleMessage(const std::shared_ptr<Call>& call) = 0;

private:
    enum class State { Idle, Running, Stopping };

    bool AddWorker(); // under the lock
    void Work();
    int Handle(const std::shared_ptr<Call>& call);

    const QString m_name;
    const Model m_model;
    const size_t m_bound;

    mutable std::mutex m_lock; // guards what follows
    std::condition_variable m_changed;
    std::deque<std::shared_ptr<Call>> m_waiting;
    std::vector<ThreadId> m_threads; // all that may still be running
    size_t m_serving = 0;            // those that will look at the queue again
    size_t m_free = 0;               // those of them that wait for a request
    State m_state = State::Idle;
};

} // namespace orv
