#include "Products/Mirell/Online/Model/COnlineAccountInfo.h"

#include "Common/Platform/Usage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/OnlineClient/OnlinePassword.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/Services.h"

#include <QPointer>
#include <QTimer>
#include <QXmlStreamReader>

#include <semaphore>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using orv::COnlineOptions;
using orv::Str;

namespace {

constexpr uint32_t s_isSignedOut = 2; // bit of "OnlineFlags"
constexpr auto s_patienceAtEnd = 2s;  // with a service that doesn't answer when the program ends
constexpr auto s_patienceAtSignIn = 20s;
constexpr auto s_renewalPause = 30s; // a service that forgets everybody at once isn't asked without end

} // namespace

// ---- What the service tells

void COnlineAccountProfile::Read(const QString& document)
{
    QXmlStreamReader reader(document);
    if (!reader.readNextStartElement())
        return;
    const auto readText = [&] { return reader.readElementText(QXmlStreamReader::SkipChildElements); };
    const auto readNumber = [&] { return readText().trimmed().toLongLong(); };
    while (reader.readNextStartElement()) {
        const QString name = reader.name().toString();
        if (name == u"account-id")
            accountId = readText();
        else if (name == u"profile-id")
            profileId = readText();
        else if (name == u"firstname")
            firstName = readText();
        else if (name == u"lastname")
            lastName = readText();
        else if (name == u"screenname")
            screenName = readText();
        else if (name == u"totalspace")
            totalSpace = readNumber();
        else if (name == u"usedspace")
            usedSpace = readNumber();
        else if (name == u"number-of-files")
            fileCount = int(readNumber());
        else if (name == u"number-of-folders")
            folderCount = int(readNumber());
        else if (name == u"max-number-of-folders")
            mostFolders = int(readNumber());
        else if (name == u"max-video-upload-file-size")
            largestVideoMegabytes = int(readNumber());
        else if (name == u"aac-download")
            mayDownload = readNumber() == 1;
        else if (name == u"aac-upload")
            mayUpload = readNumber() == 1;
        else
            reader.skipCurrentElement();
    }
}

bool COnlineAccountProfile::IsStorageNearlyFull() const
{
    return totalSpace >= 0 && usedSpace > 0 && double(usedSpace) >= 0.9 * double(totalSpace);
}

// ---- The service, and the program's way to it

COnlineAccountInfo* COnlineAccountInfo::Open()
{
    return OnlineService::Load() ? Service<COnlineAccountInfo>() : nullptr;
}

COnlineAccountInfo::COnlineAccountInfo(IApplication& application)
    : COnlineAccountInfo(application.GetOptions())
{
}

COnlineAccountInfo::COnlineAccountInfo(std::shared_ptr<orv::COptions> options)
    : m_options(std::move(options))
{
    s_open = this;
    m_renewal.setSingleShot(true);
    connect(&m_renewal, &QTimer::timeout, this, &COnlineAccountInfo::RenewSession);
    TakeSettings();
    s_onOpened();
}

COnlineAccountInfo::~COnlineAccountInfo()
{
    s_open = nullptr;
    m_port.Close();
    if (m_storage)
        m_storage->End(OnlineLeave::Close, [] {});
    if (m_isSignedIn) {
        const auto answered = std::make_shared<std::binary_semaphore>(0);
        if (m_client->GetLogin().SignOut([answered](const COLMResult&) { answered->release(); }, s_patienceAtEnd))
            static_cast<void>(answered->try_acquire_for(s_patienceAtEnd));
    }
    Disconnect();
}

bool COnlineAccountInfo::TakeSettings()
{
    const auto service = OnlineService::Load();
    if (service == (m_client ? std::optional(m_client->GetService()) : std::nullopt)) {
        ApplyOptions();
        return false;
    }
    if (m_storage)
        m_storage->End(OnlineLeave::NewAddress, [] {});
    Disconnect();
    if (std::exchange(m_isSignedIn, false))
        OnSignedOut();
    m_isSigningIn = m_isOffline = false;
    EndRenewal();
    if (service)
        Connect(*service);
    return true;
}

void COnlineAccountInfo::Connect(const OnlineService& service)
{
    SetOnlineUserAgent(u"MirellDesk "_s + QLatin1StringView(orv::ProgramVersion));
    m_client = std::make_unique<COnlineClientContext>(service);
    ApplyOptions();
    m_client->GetLogin().SetExpiredListener([this, port = m_port] { port.Post([this] { OnSessionExpired(); }); });
    m_client->SetSilenceListener([this, port = m_port] { port.Post([this] { OnSilence(); }); });
    m_client->GetNetworkState().AddListener(
        this, [this, port = m_port](const COnlineNetworkStateManager::Change& change) {
            port.Post([this, isOffline = change.state == COnlineNetworkStateManager::State::Offline] {
                OnNetworkChanged(isOffline);
            });
        });
}

void COnlineAccountInfo::ApplyOptions()
{
    if (!m_client)
        return;
    const auto options = m_options->Get<COnlineOptions>().Lock();
    m_client->SetTimeout(std::chrono::seconds(options->networkTimeoutSeconds));
    m_client->GetTransfers().SetMaxUploads(options->uploadsAtOnce);
    m_client->GetTransfers().SetMaxDownloads(options->downloadsAtOnce);
}

void COnlineAccountInfo::Disconnect()
{
    m_storage.reset();
    m_client.reset();
}

void COnlineAccountInfo::OnSilence()
{
    if (m_client) // the address may have gone meanwhile
        Q_EMIT ServiceSilent();
}

void COnlineAccountInfo::OnNetworkChanged(bool isOffline)
{
    if (m_client && std::exchange(m_isOffline, isOffline) != isOffline)
        isOffline ? Q_EMIT ConnectionLost() : Q_EMIT ConnectionRestored();
}

QString COnlineAccountInfo::DescribeConnectionProblem() const
{
    return DescribeOnlineProblem(m_client->GetConnectionProblem(), m_client->GetService().api.name);
}

// ---- Signing in

bool COnlineAccountInfo::SignIn(const QString& user, const QString& password, bool staysSignedIn)
{
    if (!m_client || m_isSignedIn || m_isSigningIn)
        return false;
    EndRenewal();
    m_isSigningIn = true;
    BeginSignIn(user, password, staysSignedIn);
    return true;
}

void COnlineAccountInfo::BeginSignIn(const QString& user, const QString& password, bool staysSignedIn)
{
    const auto take = [this, port = m_port, user, password, staysSignedIn](const COLMResult& result) {
        port.Post([=, this] { OnSignInDone(user, password, staysSignedIn, result); });
    };
    if (m_client && m_isSigningIn
        && !m_client->GetLogin().SignIn(user, password, take, s_patienceAtSignIn)) // somebody still signs out
        QTimer::singleShot(200ms, this, [=, this] { BeginSignIn(user, password, staysSignedIn); });
}

bool COnlineAccountInfo::SignInAgain()
{
    const auto options = m_options->Get<COnlineOptions>();
    const QString user = options->lastUserName;
    if (!m_client || m_isSignedIn || m_isSigningIn || !options->staysSignedIn || user.isEmpty())
        return false;
    m_isSigningIn = true;
    OnlinePassword::Find(m_client->GetService(), user,
        [self = QPointer(this), user, service = m_client->GetService()](const QString& password) {
            if (!self || !self->m_client || self->m_client->GetService() != service)
                return; // another address has come meanwhile
            if (!password.isEmpty())
                return self->BeginSignIn(user, password, true);
            self->m_isSigningIn = false;
            if (self->m_isRenewing)
                Q_EMIT self->SessionExpired();
            self->EndRenewal();
            Q_EMIT self->SignInFailed({}, {});
        });
    return true;
}

void COnlineAccountInfo::OnSignInDone(
    const QString& user, const QString& password, bool staysSignedIn, const COLMResult& result)
{
    m_isSigningIn = false;
    const OnlineService service = m_client->GetService();
    if (!result.isDone) {
        if (result.error == COLMResult::Error::WrongPassword)
            OnlinePassword::Forget(service, user); // it isn't the one any more
        return FailSignIn(result);
    }
    EndRenewal();
    {
        const auto options = m_options->Get<COnlineOptions>().Lock();
        options->lastUserName = user;
        options->staysSignedIn = staysSignedIn;
        options->flags = options->flags & ~s_isSignedOut;
        options->Save(); // also for a program that is killed
    }
    if (staysSignedIn)
        OnlinePassword::Keep(service, user, password, [self = QPointer(this)](bool isKept) {
            if (self && !isKept)
                Q_EMIT self->PasswordNotKept();
        });
    else
        OnlinePassword::Forget(service, user);
    m_isSignedIn = true;
    m_profile = {};
    m_profile.Read(result.profile);
    if (!m_storage && s_makeOnlineStorage)
        m_storage = s_makeOnlineStorage(*this);
    if (m_storage)
        m_storage->OnSignedIn();
    Q_EMIT SignedIn();
    Q_EMIT ProfileChanged();
}

void COnlineAccountInfo::FailSignIn(const COLMResult& result)
{
    using enum COLMResult::Error;
    // Who stays signed in has found this address before: then the network is gone.
    const bool isLost = result.problem == OnlineProblem::Address && m_options->Get<COnlineOptions>()->staysSignedIn;
    const OnlineProblem problem = isLost ? OnlineProblem::Unreachable : result.problem;
    if (m_isRenewing && problem == OnlineProblem::Unreachable) {
        m_renewal.start(s_renewalPause);
        if (std::exchange(m_hasToldRenewal, true))
            return;
    } else {
        EndRenewal();
    }
    const QUrl page(result.error == RefusedWithReason ? result.message : QString(), QUrl::StrictMode);
    const bool isPage = page.scheme() == u"https" || page.scheme() == u"http";
    const QString why = result.error == WrongPassword ? Str(295301, "The name or the password is wrong. Try again.")
        : result.error == RefusedWithReason && !isPage && !result.message.isEmpty()
        ? Str(295302, "The online storage refused the sign-in: %1").arg(result.message)
        : DescribeOnlineProblem(problem, m_client->GetService().api.name);
    Q_EMIT SignInFailed(why, isPage ? page : QUrl());
}

void COnlineAccountInfo::ReadProfileAgain()
{
    if (m_isSignedIn)
        m_client->GetLogin().GetProfile([this, port = m_port](const COLMResult& result) {
            if (result.isDone)
                port.Post([this, profile = result.profile] { TakeProfile(profile); });
        });
}

void COnlineAccountInfo::TakeProfile(const QString& document)
{
    if (!m_isSignedIn || document.isEmpty())
        return;
    m_profile.Read(document);
    Q_EMIT ProfileChanged();
}

// ---- Signing out

bool COnlineAccountInfo::MayEnd(OnlineLeave why, QWidget* owner)
{
    return !m_isSignedIn || !m_storage || m_storage->MayEnd(why, owner);
}

void COnlineAccountInfo::SignOut()
{
    if (!std::exchange(m_isSignedIn, false))
        return;
    const auto options = m_options->Get<COnlineOptions>();
    options->staysSignedIn = false;
    options->Save();
    OnlinePassword::Forget(m_client->GetService(), options->lastUserName);
    const auto end = [self = QPointer(this), client = m_client.get()] {
        if (!self || self->m_client.get() != client)
            return;
        const auto done = [login = &client->GetLogin()](const COLMResult& result) {
            if (!result.isDone)
                login->Forget(); // on this side it is over all the same
        };
        if (!client->GetLogin().SignOut(done))
            client->GetLogin().Forget();
        self->OnSignedOut();
    };
    m_storage ? m_storage->End(OnlineLeave::SignOut, end) : end();
}

void COnlineAccountInfo::OnSignedOut()
{
    m_profile = {};
    Q_EMIT SignedOut();
    Q_EMIT ProfileChanged();
}

void COnlineAccountInfo::OnSessionExpired()
{
    if (!std::exchange(m_isSignedIn, false))
        return;
    if (m_storage)
        m_storage->End(OnlineLeave::Expired, [] {});
    OnSignedOut();
    m_renewal.start(std::chrono::milliseconds(m_nextRenewal.remainingTime()));
}

void COnlineAccountInfo::RenewSession()
{
    if (m_isSignedIn || m_isSigningIn)
        return;
    m_nextRenewal.setRemainingTime(s_renewalPause);
    m_isRenewing = true;
    if (!SignInAgain()) {
        EndRenewal();
        Q_EMIT SessionExpired();
    }
}

void COnlineAccountInfo::EndRenewal()
{
    m_renewal.stop();
    m_isRenewing = m_hasToldRenewal = false;
}
