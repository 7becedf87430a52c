#include "Common/Platform/CDesktopSetting.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>

using namespace Qt::StringLiterals;

namespace orv {

CDesktopSetting::CDesktopSetting(QObject* owner, const QString& group, const QString& key, Listener listener)
    : QObject(owner)
    , m_group(group)
    , m_key(key)
    , m_listener(std::move(listener))
{
    const QString service = u"org.freedesktop.portal.Desktop"_s, path = u"/org/freedesktop/portal/desktop"_s,
                  interface = u"org.freedesktop.portal.Settings"_s;
    QDBusConnection bus = QDBusConnection::sessionBus();
    if (!bus.isConnected())
        return;
    bus.connect(service, path, interface, u"SettingChanged"_s, this, SLOT(OnChanged(QString, QString, QDBusVariant)));

    auto call = QDBusMessage::createMethodCall(service, path, interface, u"Read"_s);
    call.setArguments({group, key});
    auto* const watcher = new QDBusPendingCallWatcher(bus.asyncCall(call), this);
    connect(watcher, &QDBusPendingCallWatcher::finished, this, [this, watcher] {
        if (const QDBusPendingReply<QDBusVariant> reply = *watcher; reply.isValid())
            OnChanged(m_group, m_key, reply.value());
        watcher->deleteLater();
    });
}

void CDesktopSetting::OnChanged(const QString& group, const QString& key, const QDBusVariant& value)
{
    if (group != m_group || key != m_key)
        return;
    QVariant plain = value.variant();
    while (plain.canConvert<QDBusVariant>()) // the answer to Read is wrapped twice
        plain = plain.value<QDBusVariant>().variant();
    m_listener(plain);
}

} // namespace orv
