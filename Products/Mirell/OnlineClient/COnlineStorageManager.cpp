#include "Products/Mirell/OnlineClient/COnlineStorageManager.h"

#include "Common/RImage/Image.h"
#include "Products/Mirell/OnlineClient/COnlineClientContext.h"
#include "Products/Mirell/OnlineClient/Private/COnlineStorageAccessProtocol.h"
#include "Products/Mirell/OnlineClient/Private/CSocketConnection.h"

#include <QThreadPool>

using namespace Qt::StringLiterals;
using namespace COnlineStorageAccessProtocol;

namespace {

constexpr int s_mostWorkers = 10;
constexpr std::chrono::milliseconds s_patienceOffline{10'000}; // with a service that didn't answer a moment ago

// A folder that was clicked doesn't wait for small pictures.
int GetPriority(COSAItem::Operation operation)
{
    return operation == COSAItem::Operation::GetMultiAssetsMiniOriginals ? 0 : 1;
}

} // namespace

struct COnlineStorageManager::Private {
    explicit Private(COnlineClientContext& client)
        : context(client)
    {
        workers.setMaxThreadCount(s_mostWorkers);
    }

    void Run(uint32_t id, const COSAItem& item, const QString& document, const COLMSession& session,
        const Callback& done, std::chrono::milliseconds timeout, const std::stop_token& stop);
    void Exchange(const COSAItem& item, const QString& document, const COLMSession& session,
        std::chrono::milliseconds timeout, const std::stop_token& stop, COSAccessResults& results);

    COnlineClientContext& context;

    std::mutex lock; // guards what follows
    bool isStopped = false;
    uint32_t lastId = 0;
    struct Request {
        std::stop_source stop;
        bool isLost = false; // it wasn't cancelled: nobody answers
    };
    std::unordered_map<uint32_t, Request> requests;

    CConnectionPool connections;
    QThreadPool workers; // goes first, and waits for them
};

void COnlineStorageManager::Private::Exchange(const COSAItem& item, const QString& document, const COLMSession& session,
    std::chrono::milliseconds timeout, const std::stop_token& stop, COSAccessResults& results)
{
    std::unique_ptr<CSocketConnection> connection = connections.Take();
    connection->SetTimeout(timeout);
    CSocketHttpEndpoint endpoint{.host = context.GetService().api,
        .path = MakeRequestPath(u"/client/osm.php"_s, session.sessionId),
        .key = session.secret,
        .certificateFile = context.GetService().certificateFile};
    endpoint.onSilence = [this, isPing = item.operation == Operation::Ping] {
        isPing ? context.NoteSilentPing() : context.NoteSilence();
    };
    endpoint.isKnown = true;
    const CSocketConnection::TextReply reply = connection->PostText(endpoint, document, stop);
    results.problem = reply.problem;
    if (reply.problem != OnlineProblem::None)
        return;
    connections.Give(std::move(connection));
    if (!ParseStorageResult(item, reply.text, results)) {
        results = {.problem = OnlineProblem::Answer}; // half a listing is none
        return;
    }
    const bool isRefused = std::ranges::count(results.isItemDone, false) > 0;
    results.status = isRefused ? OnlineStatus::Refused : OnlineStatus::Succeeded;
    results.problem = isRefused ? OnlineProblem::Refused : OnlineProblem::None;
}

void COnlineStorageManager::Private::Run(uint32_t id, const COSAItem& item, const QString& document,
    const COLMSession& session, const Callback& done, std::chrono::milliseconds timeout, const std::stop_token& stop)
{
    COSAccessResults results;
    if (!stop.stop_requested())
        Exchange(item, document, session, timeout, stop, results);
    bool isLost = false;
    {
        const std::lock_guard guard(lock);
        isLost = requests.extract(id).mapped().isLost;
    }
    if (stop.stop_requested()) {
        results.status = isLost ? OnlineStatus::Failed : OnlineStatus::Cancelled;
        results.problem = isLost ? context.GetConnectionProblem() : OnlineProblem::Cancelled;
    }
    results.requestId = id;
    if (results.problem == OnlineProblem::SessionExpired)
        context.GetLogin().NoteSessionExpired(session.sessionId);
    const bool isReached = results.problem != OnlineProblem::Unreachable
        && results.problem != OnlineProblem::Certificate && results.problem != OnlineProblem::CertificateFile;
    if (!isReached && !isLost && item.operation != Operation::Ping)
        context.NoteSilence();
    if (done)
        done(results);
}

COnlineStorageManager::COnlineStorageManager(COnlineClientContext& context)
    : m_d(std::make_unique<Private>(context))
{
}

COnlineStorageManager::~COnlineStorageManager()
{
    Stop();
}

void COnlineStorageManager::Stop()
{
    {
        const std::lock_guard guard(m_d->lock);
        m_d->isStopped = true;
        for (auto& [id, request] : m_d->requests)
            request.stop.request_stop();
    }
    m_d->workers.waitForDone();
}

void COnlineStorageManager::LoseConnection()
{
    const std::lock_guard guard(m_d->lock);
    for (auto& [id, request] : m_d->requests) {
        request.isLost = request.isLost || !request.stop.stop_requested();
        request.stop.request_stop();
    }
}

uint32_t COnlineStorageManager::Post(COSAItem item, Callback done, std::chrono::milliseconds timeout)
{
    const COLMSession session = m_d->context.GetLogin().GetSession();
    const std::optional<QString> document = session.IsSignedIn() ? BuildStorageRequest(item, session) : std::nullopt;
    if (!document)
        return 0;
    if (timeout.count() == 0)
        timeout = m_d->context.GetNetworkState().GetState() == COnlineNetworkStateManager::State::Offline
            ? std::min(m_d->context.GetTimeout(), s_patienceOffline)
            : m_d->context.GetTimeout();
    const std::lock_guard guard(m_d->lock);
    if (m_d->isStopped)
        return 0;
    const uint32_t id = ++m_d->lastId ? m_d->lastId : ++m_d->lastId;
    const std::stop_token stop = m_d->requests[id].stop.get_token();
    const int priority = GetPriority(item.operation);
    m_d->workers.start(
        [d = m_d.get(), id, item = std::move(item), document = *document, session, done = std::move(done), timeout,
            stop] { d->Run(id, item, document, session, done, timeout, stop); },
        priority);
    return id;
}

bool COnlineStorageManager::CancelRequest(uint32_t requestId)
{
    const std::lock_guard guard(m_d->lock);
    const auto found = m_d->requests.find(requestId);
    if (found == m_d->requests.end())
        return false;
    found->second.stop.request_stop();
    return true;
}
