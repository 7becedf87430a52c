// CDnsSdRegistration: tells the home network of the receiver, through the system's Avahi.
//
// It tells again when Avahi starts or starts anew. Without it phones need the QR code.
#pragma once

#include <QDBusConnection>
#include <QDBusServiceWatcher>

#include <functional>

struct DnsSdService {
    QString name, type;
    int port = 0;
    QList<QPair<QByteArray, QByteArray>> txtItems = {};
};

class CDnsSdRegistration : public QObject {
    Q_OBJECT
public:
    CDnsSdRegistration(DnsSdService service, std::function<void(bool isAnnounced)> onChange);
    ~CDnsSdRegistration() override;

    void UpdateTxtRecord(const QList<QPair<QByteArray, QByteArray>>& items);

private:
    void Register();
    [[nodiscard]] QVariantList Identify() const; // as calls for the service begin
    [[nodiscard]] QList<QByteArray> MakeTxtRecord() const;
    void Call(const QString& method, const QVariantList& arguments, const std::function<void(bool)>& then = {});

    DnsSdService m_service;
    const std::function<void(bool)> m_onChange;
    QDBusConnection m_bus = QDBusConnection::systemBus();
    QDBusServiceWatcher m_watcher;
    QString m_group; // Avahi's object for what we announce; empty without one
};
