#include "tray/MobileSync/Network/CNetworkDaemonService.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"
#include "tray/MobileSync/Network/Addresses.h"
#include "tray/MobileSync/Network/CDnsSdRegistration.h"
#include "tray/MobileSync/Protocol/ServerInfo.h"
#include "tray/MobileSync/Protocol/Traces.h"

#include <QTcpServer>
#include <QTimer>

#include <sys/socket.h>
#include <unistd.h>

#include <limits>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

QList<QPair<QByteArray, QByteArray>> MakeTxtItems()
{
    return {{"txtvers", "1"}, {"host", GetHostName().toUtf8()}, {"server", GetServerName().toUtf8()},
        {"software", "MirellHemlar"}};
}

std::chrono::seconds ReadTestSetting(const QString& name, std::chrono::seconds usual)
{
    const orv::RegKey testing(
        orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\MobileSyncTesting"_s);
    const uint32_t seconds = testing.GetDWORD(name, 0);
    return seconds ? std::chrono::seconds(seconds) : usual;
}

} // namespace

class CNetworkDaemonService::Listener : public QTcpServer {
public:
    Listener(int port, const std::shared_ptr<CMobileSyncSessionManager>& manager, CPhoneConnections& connections,
        std::function<void(const NDSListenerStatus&)> onStatus)
        : m_port(port)
        , m_manager(manager)
        , m_connections(connections)
        , m_onStatus(std::move(onStatus))
    {
    }

    void Start()
    {
        while (!listen(QHostAddress::Any, static_cast<quint16>(m_port))) {
            if (serverError() == QAbstractSocket::AddressInUseError && m_port < std::numeric_limits<quint16>::max()) {
                ++m_port;
                continue;
            }
            m_status.problem = errorString();
            m_onStatus(m_status);
            return;
        }
        qCDebug(logPhone, "networkDaemon using port %d", m_port);
        m_status.port = m_port;
        LookForAddress();
        m_announcement.emplace(
            DnsSdService{GetServerUniqueName(), GetServiceType(), m_port, MakeTxtItems()}, [this](bool isAnnounced) {
                m_status.isAnnounced = isAnnounced;
                m_onStatus(m_status);
            });

        // The computer may go to another network.
        auto* const look = new QTimer(this);
        look->callOnTimeout(this, [this] { LookForAddress(); });
        look->start(15s);
        auto* const expiry = new QTimer(this);
        expiry->callOnTimeout(this,
            [this] { m_manager->RemoveOldSessions(ReadTestSetting(u"SessionTimeoutValue"_s, std::chrono::days(7))); });
        expiry->start(ReadTestSetting(u"CheckSessionTimeoutRate"_s, 1h));
    }

    void UpdateTxtRecord()
    {
        if (m_announcement)
            m_announcement->UpdateTxtRecord(MakeTxtItems());
    }

protected:
    void incomingConnection(qintptr descriptor) override
    {
        sockaddr_storage address = {};
        socklen_t length = sizeof address;
        getpeername(static_cast<int>(descriptor), reinterpret_cast<sockaddr*>(&address), &length);
        const QHostAddress phone = ToPlainAddress(QHostAddress(reinterpret_cast<const sockaddr*>(&address)));
        if (AcceptConnection(phone))
            m_connections.Serve(static_cast<int>(descriptor), phone);
        else
            ::close(static_cast<int>(descriptor));
    }

private:
    void LookForAddress()
    {
        const QString address = GetOwnAddress().toString();
        if (address == m_status.address)
            return;
        m_status.address = address;
        m_manager->SetAddress(address, m_port);
        m_onStatus(m_status);
    }

    int m_port;
    const std::shared_ptr<CMobileSyncSessionManager> m_manager;
    CPhoneConnections& m_connections;
    const std::function<void(const NDSListenerStatus&)> m_onStatus;
    NDSListenerStatus m_status;
    std::optional<CDnsSdRegistration> m_announcement;
};

CNetworkDaemonService::CNetworkDaemonService(int port, const std::shared_ptr<CMobileSyncSessionManager>& manager,
    std::function<void(const NDSListenerStatus&)> onStatus)
    : m_connections(manager)
    , m_listener(std::make_unique<Listener>(port, manager, m_connections, std::move(onStatus)))
{
    m_listener->moveToThread(&m_thread);
    QObject::connect(&m_thread, &QThread::started, m_listener.get(), [this] { m_listener->Start(); });
    // On its own thread, where its timers and its port are.
    QObject::connect(
        &m_thread, &QThread::finished, m_listener.get(), [this] { m_listener.reset(); }, Qt::DirectConnection);
    m_thread.setObjectName(u"Phones"_s);
    m_thread.start();
}

CNetworkDaemonService::~CNetworkDaemonService()
{
    Stop();
}

void CNetworkDaemonService::Stop()
{
    m_thread.quit();
    m_thread.wait();
    m_connections.Stop();
}

void CNetworkDaemonService::UpdateTxtRecord()
{
    QMetaObject::invokeMethod(m_listener.get(), [this] { m_listener->UpdateTxtRecord(); });
}

bool CNetworkDaemonService::WaitForConnections(std::chrono::milliseconds patience)
{
    return m_connections.WaitForEnd(patience);
}
