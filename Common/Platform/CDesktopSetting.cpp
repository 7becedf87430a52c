#include "Common/Platform/CDesktopSetting.h"

#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusVariant>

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
    bus.connect(service, path, interface, u"SettingChanged"_s, this, SLOT(OnChanged(QDBusMessage)));

    auto call = QDBusMessage::createMethodCall(service, path, interface, u"Read"_s);
    call.setArguments({group, key});
    auto* const watcher = new QDBusPendingCallWatcher(bus.asyncCall(call), this);
    connect(watcher, &QDBusPendingCallWatcher::finished, this, [this, watcher] {
        if (const QDBusPendingReply<QDBusVariant> reply = *watcher; reply.isValid())
            Tell(QVariant::fromValue(reply.value()));
        watcher->deleteLater();
    });
}

void CDesktopSetting::OnChanged(const QDBusMessage& signal)
{
    const QVariantList arguments = signal.arguments();
    if (arguments.size() == 3 && arguments[0] == m_group && arguments[1] == m_key)
        Tell(arguments[2]);
}

void CDesktopSetting::Tell(QVariant value) const
{
    while (value.canConvert<QDBusVariant>()) // the answer to Read is wrapped twice
        value = value.value<QDBusVariant>().variant();
    m_listener(value);
}

} // namespace orv
