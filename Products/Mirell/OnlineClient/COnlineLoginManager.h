// COnlineLoginManager: signs in to the online storage, keeps the session, signs out.
//
// Any thread may call it. One request at a time: a call answers false, and nothing happens, while another runs or when
// the state doesn't fit. Otherwise the callback comes exactly once, on a worker, and may begin the next request.
#pragma once

#include "Products/Mirell/OnlineClient/OnlineProblem.h"

#include <QByteArray>

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>

class COnlineClientContext;

struct COLMSession {
    QString userId;
    uint32_t sessionId = 0; // 0 = none
    QByteArray secret;      // enciphers the requests. Never logged, never stored
    QString profile;        // XML, see the account's profile

    [[nodiscard]] bool IsSignedIn() const { return sessionId != 0 && !userId.isEmpty(); }
};

struct COLMResult {
    enum class Error : int {
        None = 0,
        Unreachable = 2,
        NoAnswer = 3,
        Cancelled = 4,
        WrongPassword = 5, // or no such user
        Refused = 6,
        RefusedWithReason = 7, // `message` has it, or the address of a page that does
    };
    bool isDone = false; // the service said yes
    Error error = Error::NoAnswer;
    OnlineProblem problem = OnlineProblem::None; // more exactly, and for DescribeOnlineProblem
    QString userId, profile;
    QString message; // plain text of the service, or the address of its pages
};

class COnlineLoginManager {
public:
    using Callback = std::function<void(const COLMResult&)>;
    enum class State : int { SignedOut = 0, SignedIn = 1, SigningIn = 2, SigningOut = 3 };

    explicit COnlineLoginManager(COnlineClientContext& context);
    ~COnlineLoginManager();
    COnlineLoginManager(const COnlineLoginManager&) = delete;
    COnlineLoginManager& operator=(const COnlineLoginManager&) = delete;

    // The time-out of each is for all its attempts together; 0: that of the client.
    bool SignIn(const QString& user, const QString& password, Callback done, std::chrono::milliseconds timeout = {});
    bool GetProfile(Callback done, std::chrono::milliseconds timeout = {});
    // One that fails leaves the session as it is: Forget ends it on this side all the same.
    bool SignOut(Callback done, std::chrono::milliseconds timeout = {});

    [[nodiscard]] State GetState() const;
    [[nodiscard]] COLMSession GetSession() const;
    [[nodiscard]] uint32_t GetSessionId() const { return GetSession().sessionId; }
    [[nodiscard]] QString GetUserId() const { return GetSession().userId; }

    void CancelRequest(); // its callback comes soon
    // Signed out without asking the service, as when its address changes or nobody answers there.
    void Forget();
    void Stop(); // forgets, waits for the callback of what runs, and takes nothing any more

    // A request or a transfer learnt that the service doesn't know this session any more: the state is SignedOut then,
    // and the listener hears of it once, on a worker. It may sign in again. Set it before signing in.
    void NoteSessionExpired(uint32_t sessionId);
    void SetExpiredListener(std::function<void()> listener);

private:
    struct Private;
    const std::unique_ptr<Private> m_d;
};
