#include "tray/MobileSync/Transfer/CMobileSyncSessionManager.h"

#include "Common/Messaging/ReceivedFiles.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/MobileSyncFolder.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/Threads/ReleaseLater.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "tray/MobileSync/Protocol/ServerInfo.h"

#include <QUuid>

using namespace Qt::StringLiterals;

namespace {

QString NewGuidString()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces);
}

} // namespace

CMobileSyncSessionManager::CMobileSyncSessionManager(
    ReceiverNews news, std::shared_ptr<CReceivePermissions> permissions)
    : m_news(std::move(news))
    , m_permissions(std::move(permissions))
{
}

std::shared_ptr<CMobileSyncFileTransferSession> CMobileSyncSessionManager::CreateSession(const QString& request) const
{
    if (request != u"FILE_TRANSFER")
        return {};
    return std::make_shared<CMobileSyncFileTransferSession>(NewGuidString(), orv::GetMobileSyncFolder(), m_news);
}

void CMobileSyncSessionManager::AddSession(const std::shared_ptr<CMobileSyncFileTransferSession>& session)
{
    Open oldest; // goes after the lock: it deletes files
    const std::lock_guard guard(m_lock);
    if (m_sessions.size() >= MostSessions) {
        const auto found
            = std::ranges::min_element(m_sessions, {}, [](const auto& open) { return open.second.lastUse; });
        oldest = std::move(found->second);
        m_sessions.erase(found);
    }
    m_sessions[session->GetId()] = {session, Clock::now()};
}

std::shared_ptr<CMobileSyncFileTransferSession> CMobileSyncSessionManager::FindSession(
    const QString& id, const QHostAddress& address)
{
    if (!m_permissions->IsAllowed(address))
        return {};
    const std::lock_guard guard(m_lock);
    const auto found = m_sessions.find(id);
    if (found == m_sessions.end())
        return {};
    found->second.lastUse = Clock::now();
    return found->second.session;
}

void CMobileSyncSessionManager::RemoveSession(const QString& id)
{
    Open removed; // goes after the lock
    const std::lock_guard guard(m_lock);
    if (const auto found = m_sessions.find(id); found != m_sessions.end()) {
        removed = std::move(found->second);
        m_sessions.erase(found);
    }
}

void CMobileSyncSessionManager::RemoveOldSessions(std::chrono::milliseconds limit)
{
    const std::lock_guard guard(m_lock);
    std::erase_if(m_sessions, [&](auto& open) {
        const bool isOld = Clock::now() - open.second.lastUse > limit;
        if (isOld)
            orv::ReleaseLater(std::move(open.second.session)); // it deletes files
        return isOld;
    });
}

void CMobileSyncSessionManager::SetAddress(const QString& address, int port)
{
    const std::lock_guard guard(m_lock);
    m_address = address;
    m_port = port;
}

void CMobileSyncSessionManager::FillServerStatus(QJsonObject& json) const
{
    json[u"status_ver"_s] = u"1.0"_s;
    json[u"server"_s] = GetServerName();
    json[u"software"_s] = u"MirellHemlar"_s;
    json[u"service_name"_s] = GetServerUniqueName();
    {
        const std::lock_guard guard(m_lock);
        json[u"ip_address"_s] = m_address;
        json[u"port"_s] = QString::number(m_port);
    }
    AddServerInfo(json);
}

QString GetServerName()
{
    const QString name = orv::COptions().Get<orv::CMirellSyncOptions>()->serverName;
    return name.isEmpty() ? orv::Str(228, "MirellDesk") : name;
}

QString GetServerUniqueName()
{
    const orv::CRegistryTransaction transaction;
    const orv::RegKey key(orv::RegRoot::User, orv::TrayKey().Path());
    QString name = key.GetString(u"MirellSyncServerUniqueName"_s, {});
    if (name.isEmpty() || name.size() > 62) {
        name = NewGuidString();
        key.SetString(u"MirellSyncServerUniqueName"_s, name);
    }
    return name;
}

QString GetServiceType()
{
    const orv::RegKey testing(
        orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\MobileSyncTesting"_s);
    const QString type = testing.GetString(u"ServiceType"_s, {});
    return type.isEmpty() || type.size() > 30 ? u"_mirellms._tcp"_s : u'_' + type + u"._tcp"_s;
}
