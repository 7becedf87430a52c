#include "Products/Mirell/OnlineClient/COnlineClientContext.h"

using namespace Qt::StringLiterals;

// What the network's state is found out with. It outlives the client for as long as somebody asks.
class COnlineClientContext::CONSMethods final : public COnlineNetworkStateManager::IOnlineMethods {
public:
    explicit CONSMethods(COnlineClientContext& context)
        : m_context(&context)
    {
    }
    void Detach()
    {
        const std::lock_guard guard(m_lock);
        m_context = nullptr;
    }

    void Ping(std::function<void(bool isReachable)> done, std::chrono::milliseconds timeout) override
    {
        const std::lock_guard guard(m_lock);
        const auto tell = [done, context = m_context, begin = Clock::now()](const COSAccessResults& results) {
            // "I don't know you" is an answer, too, and so is one to a transfer: they may fill a slow line.
            const bool isReachable = results.status == OnlineStatus::Succeeded
                || results.problem == OnlineProblem::SessionExpired || context->m_lastAnswer.load() > begin;
            context->m_connectionProblem = isReachable ? OnlineProblem::Unreachable : results.problem;
            done(isReachable);
        };
        if (!m_context || m_context->GetStorage().Ping(tell, timeout) == 0)
            done(true);
    }
    bool IsSignedIn() override
    {
        const std::lock_guard guard(m_lock);
        return m_context && m_context->GetLogin().GetSession().IsSignedIn();
    }
    Clock::time_point GetLastAnswer() override
    {
        const std::lock_guard guard(m_lock);
        return m_context ? m_context->m_lastAnswer.load() : Clock::time_point();
    }

private:
    std::mutex m_lock; // guards the pointer
    COnlineClientContext* m_context;
};

COnlineClientContext::COnlineClientContext(OnlineService service)
    : m_service(std::move(service))
    , m_methods(std::make_shared<CONSMethods>(*this))
    , m_login(std::make_unique<COnlineLoginManager>(*this))
    , m_storage(std::make_unique<COnlineStorageManager>(*this))
    , m_transfers(std::make_unique<COnlineTransferManager>(*this))
    , m_networkState(std::make_unique<COnlineNetworkStateManager>(m_methods))
{
    m_transfers->SetJobDoneCallback([this](TransferError error, OnlineProblem problem) {
        if (error == TransferError::NoConnection) {
            if (!IsOffline()) // else it is one of those that were given up for the first one's reason
                m_connectionProblem = problem;
            m_networkState->SetState(COnlineNetworkStateManager::State::Offline, true);
        } else if (error == TransferError::BlockFailed)
            m_networkState->RequestCheck();
    });
    // What waits for an answer then would wait for minutes.
    m_networkState->AddListener(this, [this](const COnlineNetworkStateManager::Change& change) {
        if (change.state != COnlineNetworkStateManager::State::Offline)
            return;
        m_storage->LoseConnection();
        m_transfers->LoseConnection();
    });
    m_networkState->Start();
}

bool COnlineClientContext::IsOffline() const
{
    return m_networkState->GetState() == COnlineNetworkStateManager::State::Offline;
}

void COnlineClientContext::NoteSilence()
{
    const bool canAsk = m_login->GetSession().IsSignedIn();
    if (m_silence && (!canAsk || IsOffline()))
        m_silence();
    if (canAsk)
        m_networkState->NoteSilence();
}

void COnlineClientContext::NoteSilentPing()
{
    constexpr auto recently = std::chrono::seconds(3);
    if (m_silence && !IsOffline() && Clock::now() - m_lastAnswer.load() > recently)
        m_silence();
}

COnlineClientContext::~COnlineClientContext()
{
    m_methods->Detach();
    m_transfers->SetJobDoneCallback({});
    // Their workers may still ask the others, so all are there until the last one has ended.
    m_networkState->Stop();
    m_transfers->Stop();
    m_storage->Stop();
    m_login->Stop();
}

QString COnlineClientContext::GetClientVersion() const
{
    return u"1.0.0"_s;
}
