// CMobileSyncSessionManager: what the receiver remembers between requests: the open sessions, and who it is.
//
// Any thread.
#pragma once

#include "tray/MobileSync/Transfer/CMobileSyncFileTransferSession.h"
#include "tray/MobileSync/Transfer/CReceivePermissions.h"

class CMobileSyncSessionManager {
public:
    static constexpr size_t MostSessions = 64; // the one that rested longest makes room

    CMobileSyncSessionManager(ReceiverNews news, std::shared_ptr<CReceivePermissions> permissions);

    [[nodiscard]] CReceivePermissions& GetPermissions() const { return *m_permissions; }
    // Not known to anybody yet; null when there is no such request.
    [[nodiscard]] std::shared_ptr<CMobileSyncFileTransferSession> CreateSession(const QString& request) const;
    void AddSession(const std::shared_ptr<CMobileSyncFileTransferSession>& session);
    // Null for an address from which the person doesn't want to receive.
    [[nodiscard]] std::shared_ptr<CMobileSyncFileTransferSession> FindSession(
        const QString& id, const QHostAddress& address);
    void RemoveSession(const QString& id);
    void RemoveOldSessions(std::chrono::milliseconds limit);

    void SetAddress(const QString& address, int port);
    void FillServerStatus(QJsonObject& json) const;

private:
    using Clock = std::chrono::steady_clock;
    struct Open {
        std::shared_ptr<CMobileSyncFileTransferSession> session;
        Clock::time_point lastUse;
    };

    const ReceiverNews m_news;
    const std::shared_ptr<CReceivePermissions> m_permissions;

    mutable std::mutex m_lock; // guards the rest
    std::map<QString, Open> m_sessions;
    QString m_address;
    int m_port = 0;
};

// The settings by which phones find the receiver.
[[nodiscard]] QString GetServerName();       // for people
[[nodiscard]] QString GetServerUniqueName(); // for DNS-SD; made once
[[nodiscard]] QString GetServiceType();      // "_mirellms._tcp"
