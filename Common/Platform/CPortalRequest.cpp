#include "Common/Platform/CPortalRequest.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>

#include <atomic>
#include <cerrno>

using namespace Qt::StringLiterals;

namespace orv {

CPortalRequest::CPortalRequest(QObject* owner, Answer answer)
    : QObject(owner)
    , m_answer(std::move(answer))
{
}

// The answer comes to a path that we choose, so that we listen before it can come.
void CPortalRequest::Ask(QObject* owner, const QString& interface, const QString& method, const QVariantList& arguments,
    QVariantMap options, Answer answer)
{
    static std::atomic<int> s_requests = 0;
    const QString token = u"mirell%1"_s.arg(++s_requests), desktop = u"/org/freedesktop/portal/desktop"_s;
    const QString service = u"org.freedesktop.portal.Desktop"_s;
    auto* const request = new CPortalRequest(owner, std::move(answer));
    QDBusConnection bus = QDBusConnection::sessionBus();
    bus.connect(service, u"%1/request/%2/%3"_s.arg(desktop, bus.baseService().mid(1).replace(u'.', u'_'), token),
        u"org.freedesktop.portal.Request"_s, u"Response"_s, request, SLOT(OnResponse(uint, QVariantMap)));

    auto call = QDBusMessage::createMethodCall(service, desktop, u"org.freedesktop.portal."_s + interface, method);
    options.insert(u"handle_token"_s, token);
    call.setArguments(arguments + QVariantList{options});
    auto* const watcher = new QDBusPendingCallWatcher(bus.asyncCall(call), request);
    const auto tellFailure = [request, watcher] {
        if (watcher->isError())
            request->End(Failure(watcher->error().message().toStdString(), ENOTSUP));
    };
    connect(watcher, &QDBusPendingCallWatcher::finished, request, tellFailure);
    if (!bus.isConnected()) // then it never finishes
        QMetaObject::invokeMethod(request, tellFailure, Qt::QueuedConnection);
}

void CPortalRequest::OnResponse(uint response, const QVariantMap& results)
{
    enum : uint { Done, Declined };
    if (response == Done)
        End(results);
    else
        End(Failure("The portal answers " + std::to_string(response), response == Declined ? ECANCELED : EIO));
}

void CPortalRequest::End(const Result<QVariantMap>& answer)
{
    if (const Answer tell = std::exchange(m_answer, {})) {
        deleteLater();
        tell(answer);
    }
}

} // namespace orv
