#include "Products/Mirell/OnlineClient/OnlinePassword.h"

#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

const OnlineService s_service{.api = {.name = u"photos.example"_s}};
const QString s_password = u"correct horse “Ω”"_s;

bool Keep()
{
    std::optional<bool> isKept;
    OnlinePassword::Keep(s_service, u"ann"_s, s_password, [&](bool kept) { isKept = kept; });
    return QTest::qWaitFor([&] { return isKept.has_value(); }, 30'000) && *isKept;
}

QString Find(const OnlineService& service = s_service)
{
    std::optional<QString> found;
    OnlinePassword::Find(service, u"ann"_s, [&](const QString& password) { found = password; });
    return QTest::qWaitFor([&] { return found.has_value(); }, 30'000) ? *found : u"no answer"_s;
}

} // namespace

// At first with nobody who keeps secrets, then with a keyring on a bus of its own. The bus has to outlive this program,
// which the library behind the keyring would end with it.
TEST(OnlinePasswordTest, LiesInTheKeyringOrNowhere)
{
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/no/such/bus");
    EXPECT_FALSE(Keep());

    auto& bus = *new QProcess;
    bus.start(u"timeout"_s, {u"300"_s, u"dbus-daemon"_s, u"--session"_s, u"--nofork"_s, u"--print-address"_s});
    ASSERT_TRUE(bus.waitForReadyRead(30'000));
    const QByteArray address = bus.readLine().trimmed();
    qputenv("DBUS_SESSION_BUS_ADDRESS", address);
    const QTemporaryDir run;
    qputenv("XDG_RUNTIME_DIR", run.path().toUtf8());

    QProcess keyring;
    keyring.start(u"gnome-keyring-daemon"_s, {u"--unlock"_s, u"--components=secrets"_s, u"--foreground"_s});
    keyring.write("keyring");
    keyring.closeWriteChannel();
    const QDBusConnection connection = QDBusConnection::connectToBus(QString::fromLatin1(address), u"keyring test"_s);
    const auto isThere = [&] { return connection.interface()->isServiceRegistered(u"org.freedesktop.secrets"_s); };
    ASSERT_TRUE(QTest::qWaitFor(isThere, 30'000));

    EXPECT_EQ(Find(), QString());
    EXPECT_TRUE(Keep());
    EXPECT_EQ(Find(), s_password);
    EXPECT_EQ(Find({.api = {.name = u"elsewhere.example"_s}}), QString());
    std::optional<bool> isGone;
    OnlinePassword::Forget(s_service, u"ann"_s, [&](bool gone) { isGone = gone; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return isGone.has_value(); }, 30'000) && *isGone);
    EXPECT_EQ(Find(), QString());

    keyring.kill();
    keyring.waitForFinished();
}
