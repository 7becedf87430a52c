#include "Common/Platform/MountCards.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusVirtualObject>
#include <QProcess>
#include <QThread>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

using Interfaces = QMap<QString, QVariantMap>;
using Objects = QMap<QDBusObjectPath, Interfaces>;

// The disk service of a machine with its own disk, a card, a card that is mounted and a stick that can't be.
class Disks final : public QDBusVirtualObject {
public:
    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override
    {
        const QString service = u"org.freedesktop.UDisks2"_s;
        if (message.member() == u"Mount") {
            mounted << message.path();
            return bus.send(message.path() == u"/stick"
                    ? message.createErrorReply(u"org.freedesktop.UDisks2.Error.Failed"_s, u"damaged"_s)
                    : message.createReply(u"/media/card"_s));
        }
        Objects objects;
        for (const bool isFixed : {false, true})
            objects[QDBusObjectPath(isFixed ? u"/fixed"_s : u"/reader"_s)][service + u".Drive"_s]
                = {{u"Removable"_s, !isFixed}, {u"MediaRemovable"_s, !isFixed}};
        for (const char* name : {"/disk", "/card", "/seen", "/stick"}) {
            const bool isDisk = name == "/disk"_L1, isSeen = name == "/seen"_L1;
            Interfaces& one = objects[QDBusObjectPath(QString::fromLatin1(name))];
            one[service + u".Block"_s] = {{u"HintSystem"_s, isDisk},
                {u"Drive"_s, QVariant::fromValue(QDBusObjectPath(isDisk ? u"/fixed"_s : u"/reader"_s))}};
            one[service + u".Filesystem"_s]
                = {{u"MountPoints"_s, QVariant::fromValue(isSeen ? QByteArrayList{"/media/seen"} : QByteArrayList())}};
        }
        return bus.send(message.createReply(QVariant::fromValue(objects)));
    }

    QStringList mounted;
};

TEST(MountCards, LeavesTheMachinesOwnDisksAlone)
{
    QProcess daemon;
    daemon.start(u"dbus-daemon"_s, {u"--session"_s, u"--nofork"_s, u"--print-address=1"_s});
    ASSERT_TRUE(daemon.waitForReadyRead(10'000));
    const QByteArray address = daemon.readLine().trimmed();
    qputenv("DBUS_SYSTEM_BUS_ADDRESS", address);

    qDBusRegisterMetaType<QByteArrayList>();
    qDBusRegisterMetaType<Interfaces>();
    qDBusRegisterMetaType<Objects>();
    Disks disks;
    QDBusConnection bus = QDBusConnection::connectToBus(QString::fromLatin1(address), u"disks"_s);
    ASSERT_TRUE(bus.registerVirtualObject(u"/"_s, &disks, QDBusConnection::SubPath));
    ASSERT_TRUE(bus.registerService(u"org.freedesktop.UDisks2"_s));
    QThread thread; // the call waits for its answer
    disks.moveToThread(&thread);
    thread.start();

    EXPECT_EQ(orv::MountCards(), 1);
    EXPECT_EQ(disks.mounted, QStringList({u"/card"_s, u"/stick"_s}));

    thread.quit();
    thread.wait();
    QDBusConnection::disconnectFromBus(u"disks"_s);
    daemon.kill();
    daemon.waitForFinished();
}

} // namespace
