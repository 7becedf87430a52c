#include "Products/Mirell/OnlineClient/COnlineLoginManager.h"

#include "Products/Mirell/OnlineClient/COnlineClientContext.h"
#include "Products/Mirell/OnlineClient/Private/COnlineStorageAccessProtocol.h"
#include "Products/Mirell/OnlineClient/Private/CSocketConnection.h"

#include <QThreadPool>

using namespace Qt::StringLiterals;
using namespace COnlineStorageAccessProtocol;
using std::chrono::milliseconds;
using std::chrono::steady_clock;

namespace {

constexpr int s_mostTries = 10;
constexpr milliseconds s_pause{100};
const COLMResult s_cancelled{.error = COLMResult::Error::Cancelled, .problem = OnlineProblem::Cancelled};

} // namespace

struct COnlineLoginManager::Private {
    explicit Private(COnlineClientContext& client)
        : context(client)
    {
    }

    struct Request {
        OsapOperation operation{};
        QString user, password;
        COLMSession session; // as it was when the request was made
        Callback done;
        milliseconds timeout{};
        std::stop_token stop;
    };

    bool Start(Request request, State from, State meanwhile);
    void Run(const Request& request);
    [[nodiscard]] COLMResult Exchange(const Request& request, COLMSession& session) const;
    void Settle(const Request& request, COLMResult& result, COLMSession session);

    COnlineClientContext& context;

    mutable std::mutex lock; // guards what follows
    State state = State::SignedOut;
    COLMSession session;
    bool isBusy = false, isStopped = false;
    std::stop_source stop; // of the request that runs
    std::function<void()> expired;

    QThreadPool workers; // goes first, and waits for them
};

bool COnlineLoginManager::Private::Start(Request request, State from, State meanwhile)
{
    const std::lock_guard guard(lock);
    if (isBusy || isStopped || state != from)
        return false;
    isBusy = true;
    state = meanwhile;
    stop = std::stop_source();
    request.stop = stop.get_token();
    request.session = session;
    if (request.timeout.count() == 0)
        request.timeout = context.GetTimeout();
    workers.start([this, request = std::move(request)] { Run(request); });
    return true;
}

void COnlineLoginManager::Private::Run(const Request& request)
{
    COLMSession newSession;
    COLMResult result = Exchange(request, newSession);
    if (request.stop.stop_requested())
        result = s_cancelled;
    if (result.problem == OnlineProblem::SessionExpired && request.operation == OsapOperation::GetProfile)
        context.GetLogin().NoteSessionExpired(request.session.sessionId);
    Settle(request, result, std::move(newSession));
    if (request.done)
        request.done(result);
    if (request.operation == OsapOperation::SignIn && result.isDone)
        context.GetTransfers().BeginWaitingJobs();
}

COLMResult COnlineLoginManager::Private::Exchange(const Request& request, COLMSession& newSession) const
{
    const OnlineService& service = context.GetService();
    const bool signsIn = request.operation == OsapOperation::SignIn;
    const CSocketHttpEndpoint endpoint{.host = service.api,
        .path = MakeRequestPath(signsIn ? u"/client/olm_s.php"_s : u"/client/olm.php"_s, request.session.sessionId),
        .key = request.session.secret,
        .certificateFile = service.certificateFile,
        .onSilence = [this] { context.NoteSilence(); },
        .isKnown = !signsIn};
    const QString document = signsIn ? BuildSignIn(context.GetClientVersion(), request.user, request.password)
                                     : BuildLoginRequest(request.operation, request.session.sessionId);

    const auto end = steady_clock::now() + request.timeout;
    CSocketConnection connection;
    COLMResult result;
    for (int tries = 0; tries < s_mostTries && !request.stop.stop_requested(); ++tries) {
        const auto left = std::chrono::duration_cast<milliseconds>(end - steady_clock::now());
        if (left <= milliseconds(0))
            break;
        connection.SetTimeout(left);
        const CSocketConnection::TextReply reply = signsIn ? connection.PostSecurely(endpoint, document, request.stop)
                                                           : connection.PostText(endpoint, document, request.stop);
        result.problem = reply.problem;
        if (reply.problem == OnlineProblem::None) {
            if (std::optional<LoginAnswer> answer = ParseLoginResult(request.operation, reply.text)) {
                result = {.isDone = answer->isDone,
                    .error = answer->error,
                    .problem = answer->isDone ? OnlineProblem::None : OnlineProblem::Refused,
                    .userId = answer->session.userId,
                    .profile = answer->session.profile,
                    .message = answer->description};
                if (signsIn && result.message.isEmpty())
                    result.message = service.web.SecureUrl(u"/"_s);
                newSession = std::move(answer->session);
                return result;
            }
            result.problem = OnlineProblem::Answer;
        }
        if (IsFinal(reply.problem))
            break;
        std::this_thread::sleep_for(s_pause);
    }
    result.error
        = result.problem == OnlineProblem::Answer ? COLMResult::Error::NoAnswer : COLMResult::Error::Unreachable;
    return result;
}

void COnlineLoginManager::Private::Settle(const Request& request, COLMResult& result, COLMSession newSession)
{
    const bool signsOut = request.operation == OsapOperation::SignOut;
    if (signsOut && result.problem == OnlineProblem::SessionExpired)
        result = {.isDone = true, .error = COLMResult::Error::None}; // the service knows it no more
    const std::lock_guard guard(lock);
    isBusy = false;
    if (session.sessionId != request.session.sessionId || state == State::SignedOut) { // it was forgotten meanwhile
        if (!signsOut && result.isDone)
            result = s_cancelled;
        return;
    }
    switch (request.operation) {
    case OsapOperation::SignIn:
        state = result.isDone ? State::SignedIn : State::SignedOut;
        if (result.isDone)
            session = std::move(newSession);
        break;
    case OsapOperation::SignOut:
        state = result.isDone ? State::SignedOut : State::SignedIn;
        if (result.isDone)
            session = {};
        break;
    default:
        if (result.isDone)
            session.profile = newSession.profile;
    }
}

COnlineLoginManager::COnlineLoginManager(COnlineClientContext& context)
    : m_d(std::make_unique<Private>(context))
{
}

COnlineLoginManager::~COnlineLoginManager()
{
    Stop();
}

void COnlineLoginManager::Stop()
{
    {
        const std::lock_guard guard(m_d->lock);
        m_d->isStopped = true;
        m_d->expired = {};
    }
    Forget();
    m_d->workers.waitForDone();
}

bool COnlineLoginManager::SignIn(const QString& user, const QString& password, Callback done, milliseconds timeout)
{
    return m_d->Start({.operation = OsapOperation::SignIn,
                          .user = user,
                          .password = password,
                          .done = std::move(done),
                          .timeout = timeout},
        State::SignedOut, State::SigningIn);
}

bool COnlineLoginManager::GetProfile(Callback done, milliseconds timeout)
{
    return m_d->Start({.operation = OsapOperation::GetProfile, .done = std::move(done), .timeout = timeout},
        State::SignedIn, State::SignedIn);
}

bool COnlineLoginManager::SignOut(Callback done, milliseconds timeout)
{
    return m_d->Start({.operation = OsapOperation::SignOut, .done = std::move(done), .timeout = timeout},
        State::SignedIn, State::SigningOut);
}

COnlineLoginManager::State COnlineLoginManager::GetState() const
{
    const std::lock_guard guard(m_d->lock);
    return m_d->state;
}

COLMSession COnlineLoginManager::GetSession() const
{
    const std::lock_guard guard(m_d->lock);
    return m_d->session;
}

void COnlineLoginManager::CancelRequest()
{
    const std::lock_guard guard(m_d->lock);
    m_d->stop.request_stop();
}

void COnlineLoginManager::Forget()
{
    const std::lock_guard guard(m_d->lock);
    m_d->stop.request_stop();
    m_d->session = {};
    m_d->state = State::SignedOut;
}

void COnlineLoginManager::NoteSessionExpired(uint32_t sessionId)
{
    std::function<void()> listener;
    {
        const std::lock_guard guard(m_d->lock);
        if (sessionId == 0 || m_d->session.sessionId != sessionId)
            return; // an older one
        m_d->session = {};
        m_d->state = State::SignedOut;
        listener = m_d->expired;
    }
    if (listener)
        listener();
}

void COnlineLoginManager::SetExpiredListener(std::function<void()> listener)
{
    const std::lock_guard guard(m_d->lock);
    m_d->expired = std::move(listener);
}
