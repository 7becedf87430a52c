#include "Common/Platform/CStayAwake.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusPendingCallWatcher>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QDBusPendingCall AskScreenSaver(const QString& method, const QVariantList& arguments)
{
    const QString service = u"org.freedesktop.ScreenSaver"_s;
    QDBusMessage call = QDBusMessage::createMethodCall(service, u"/org/freedesktop/ScreenSaver"_s, service, method);
    call.setArguments(arguments);
    return QDBusConnection::sessionBus().asyncCall(call);
}

} // namespace

CStayAwake::CStayAwake(const QString& reason, QObject* parent)
    : QObject(parent)
    , m_cookie(AskScreenSaver(u"Inhibit"_s, {QCoreApplication::applicationName(), reason}))
{
    QDBusConnection::systemBus().connect(u"org.freedesktop.login1"_s, u"/org/freedesktop/login1"_s,
        u"org.freedesktop.login1.Manager"_s, u"PrepareForSleep"_s, this, SLOT(OnPrepareForSleep(bool)));
}

CStayAwake::~CStayAwake()
{
    // The answer may still be on its way.
    auto* watcher = new QDBusPendingCallWatcher(m_cookie, QCoreApplication::instance());
    connect(watcher, &QDBusPendingCallWatcher::finished, watcher, [watcher] {
        if (const QDBusPendingReply<uint> cookie = *watcher; cookie.isValid())
            AskScreenSaver(u"UnInhibit"_s, {cookie.value()});
        watcher->deleteLater();
    });
}

void CStayAwake::OnPrepareForSleep(bool begins)
{
    if (begins)
        Q_EMIT GoesToSleep();
}

} // namespace orv
