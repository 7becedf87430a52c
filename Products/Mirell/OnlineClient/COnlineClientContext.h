// COnlineClientContext: the client of the online storage, with its four managers.
//
//     if (const auto service = OnlineService::Load())
//         m_client = std::make_unique<COnlineClientContext>(*service);
//
// Made when the person first opens something online, never at the start. For another address it is deleted and a new
// one made. It is made and deleted on the window's thread; deleting cancels everything and waits until the callbacks
// have returned, so none of them may wait for that thread.
#pragma once

#include "Products/Mirell/OnlineClient/COnlineLoginManager.h"
#include "Products/Mirell/OnlineClient/COnlineNetworkStateManager.h"
#include "Products/Mirell/OnlineClient/COnlineStorageManager.h"
#include "Products/Mirell/OnlineClient/COnlineTransferManager.h"
#include "Products/Mirell/OnlineClient/OnlineService.h"

class COnlineClientContext {
public:
    explicit COnlineClientContext(OnlineService service);
    ~COnlineClientContext();
    COnlineClientContext(const COnlineClientContext&) = delete;
    COnlineClientContext& operator=(const COnlineClientContext&) = delete;

    [[nodiscard]] const OnlineService& GetService() const { return m_service; }
    [[nodiscard]] QString GetClientVersion() const;

    [[nodiscard]] COnlineLoginManager& GetLogin() { return *m_login; }
    [[nodiscard]] COnlineStorageManager& GetStorage() { return *m_storage; }
    [[nodiscard]] COnlineTransferManager& GetTransfers() { return *m_transfers; }
    [[nodiscard]] COnlineNetworkStateManager& GetNetworkState() { return *m_networkState; }

    // How long the service may be silent, for requests that don't say it; 90 seconds at first.
    void SetTimeout(std::chrono::milliseconds timeout) { m_timeout = timeout; }
    [[nodiscard]] std::chrono::milliseconds GetTimeout() const { return m_timeout; }

    // A request has waited for seconds, or reached nobody. The service is asked whether it is there at all: it may only
    // have much to do. Without an answer to that, too, the listener, which is called on a worker, tells people. Set it
    // before the first request.
    void NoteSilence();
    void NoteSilentPing();
    void SetSilenceListener(std::function<void()> listener) { m_silence = std::move(listener); }
    void NoteAnswer() { m_lastAnswer = Clock::now(); }
    // Why the service isn't reached, while the network's state is Offline.
    [[nodiscard]] OnlineProblem GetConnectionProblem() const { return m_connectionProblem; }

private:
    using Clock = std::chrono::steady_clock;
    class CONSMethods;
    [[nodiscard]] bool IsOffline() const;

    const OnlineService m_service;
    std::atomic<std::chrono::milliseconds> m_timeout{std::chrono::seconds(90)};
    std::function<void()> m_silence;
    std::atomic<Clock::time_point> m_lastAnswer{Clock::time_point()};
    std::atomic<OnlineProblem> m_connectionProblem = OnlineProblem::Unreachable;
    std::shared_ptr<CONSMethods> m_methods;
    std::unique_ptr<COnlineLoginManager> m_login;
    std::unique_ptr<COnlineStorageManager> m_storage;
    std::unique_ptr<COnlineTransferManager> m_transfers;
    std::unique_ptr<COnlineNetworkStateManager> m_networkState;
};

// How the program calls itself to the service: "MirellDesk 25.0 Build:1". For all clients, before the first.
void SetOnlineUserAgent(const QString& text);
