#include "Common/Platform/MountCards.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusObjectPath>
#include <QLoggingCategory>
#include <QMap>
#include <QVariant>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

Q_LOGGING_CATEGORY(logFiles, "orv.files")

using Interfaces = QMap<QString, QVariantMap>;
using Objects = QMap<QDBusObjectPath, Interfaces>;

const QString s_service = u"org.freedesktop.UDisks2"_s;
constexpr int ListMs = 3000, MountMs = 20'000; // a large card may be checked first

QDBusMessage Call(
    const QString& path, const QString& interface, const QString& method, const QVariantList& arguments, int timeoutMs)
{
    QDBusMessage call = QDBusMessage::createMethodCall(s_service, path, interface, method);
    call.setArguments(arguments);
    return QDBusConnection::systemBus().call(call, QDBus::Block, timeoutMs);
}

// The disks of the machine are mounted by its own rules.
bool IsCard(const QVariantMap& block, const QVariantMap& drive)
{
    return !block[u"HintIgnore"_s].toBool() && !block[u"HintSystem"_s].toBool()
        && (drive[u"Removable"_s].toBool() || drive[u"MediaRemovable"_s].toBool());
}

} // namespace

int MountCards()
{
    qDBusRegisterMetaType<Interfaces>();
    qDBusRegisterMetaType<Objects>();
    const QDBusMessage answer = Call(
        u"/org/freedesktop/UDisks2"_s, u"org.freedesktop.DBus.ObjectManager"_s, u"GetManagedObjects"_s, {}, ListMs);
    if (answer.type() != QDBusMessage::ReplyMessage || answer.arguments().isEmpty())
        return 0;
    const auto objects = qdbus_cast<Objects>(answer.arguments().front());
    int mounted = 0;
    for (auto object = objects.begin(); object != objects.end(); ++object) {
        const QString fileSystem = s_service + u".Filesystem"_s;
        if (!object->contains(fileSystem)
            || !qdbus_cast<QByteArrayList>(object->value(fileSystem)[u"MountPoints"_s]).isEmpty())
            continue;
        const QVariantMap block = object->value(s_service + u".Block"_s);
        const QVariantMap drive
            = objects.value(qdbus_cast<QDBusObjectPath>(block[u"Drive"_s])).value(s_service + u".Drive"_s);
        if (!IsCard(block, drive))
            continue;
        const QDBusMessage done = Call(object.key().path(), fileSystem, u"Mount"_s, {QVariantMap()}, MountMs);
        if (done.type() == QDBusMessage::ReplyMessage)
            ++mounted;
        else
            qCWarning(logFiles) << "a card can't be mounted:" << done.errorMessage();
    }
    return mounted;
}

} // namespace orv
