#include "Common/Platform/DesktopNotice.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QVariantMap>

using namespace Qt::StringLiterals;

namespace orv {

void ShowDesktopNotice(const QString& program, const QString& title, const QString& text)
{
    constexpr int patienceMs = 3000, usualTime = -1;
    QDBusMessage notice = QDBusMessage::createMethodCall(u"org.freedesktop.Notifications"_s,
        u"/org/freedesktop/Notifications"_s, u"org.freedesktop.Notifications"_s, u"Notify"_s);
    notice << program << uint(0) << u"mirelldesk"_s << title << text.toHtmlEscaped() << QStringList() << QVariantMap()
           << usualTime;
    if (const QDBusMessage answer = QDBusConnection::sessionBus().call(notice, QDBus::Block, patienceMs);
        answer.type() == QDBusMessage::ErrorMessage)
        qWarning("no notice on the desktop: %s", qUtf8Printable(answer.errorMessage()));
}

} // namespace orv
