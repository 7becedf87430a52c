#include "Common/Platform/RegistryStore.h"

#include "Common/Platform/Files.h"
#include "Common/Platform/HeldUpSettings.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/OldSettings.h"

#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QThread>

#include <gmock/gmock.h>
#include <signal.h>
#include <sqlite3.h>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using namespace orv;
using testing::ElementsAre;

namespace {

// The other program of these tests is this one, running a disabled test.
class COtherProgram : public QProcess {
public:
    explicit COtherProgram(const QString& test)
    {
        setProcessChannelMode(ForwardedErrorChannel);
        start(QCoreApplication::applicationFilePath(),
            {u"--gtest_also_run_disabled_tests"_s, u"--gtest_filter="_s + test});
        waitForStarted();
    }
    ~COtherProgram() override
    {
        kill();
        waitForFinished();
    }
};

const CRegistryKey s_key(RegRoot::User, u"Software\\Test"_s);

template<typename Condition>
bool WaitFor(Condition condition)
{
    QElapsedTimer timer;
    for (timer.start(); timer.elapsed() < 10'000; QThread::usleep(200))
        if (condition())
            return true;
    return false;
}

TEST(RegistryStore, KeepsValuesUnderKeysWithoutRegardToCase)
{
    const CRegistryKey key = s_key.SubKey(u"\\Some\\Key"_s);
    EXPECT_EQ(key.Value(u"Name"_s), std::nullopt);
    ASSERT_EQ(key.SetValue(u"Name"_s, RegType::Binary, "abc"), RegResult::Done);
    ASSERT_EQ(key.SetValue(u"Empty"_s, RegType::Binary, {}), RegResult::Done);

    const CRegistryKey same(RegRoot::User, u"SOFTWARE\\test\\some\\KEY"_s);
    ASSERT_TRUE(same.Value(u"NAME"_s));
    EXPECT_EQ(same.Value(u"NAME"_s)->data, "abc");
    EXPECT_TRUE(same.Value(u"empty"_s)->data.isEmpty());
    EXPECT_THAT(same.Values(), ElementsAre(u"Empty"_s, u"Name"_s));
    EXPECT_THAT(s_key.SubKeys(), testing::Contains(u"Some"_s));
    EXPECT_FALSE(CRegistryKey(RegRoot::Machine, key.Path()).Exists());

    EXPECT_EQ(same.DeleteValue(u"name"_s), RegResult::Done);
    EXPECT_EQ(same.DeleteValue(u"name"_s), RegResult::NotFound);
}

TEST(RegistryStore, DeletesOnlyWhatLiesBelow)
{
    for (const QString& path : {u"Tree\\a"_s, u"Tree\\a\\b"_s, u"Tree\\ab"_s, u"Tree\\a b"_s})
        ASSERT_EQ(s_key.SubKey(path).SetValue(u"x"_s, RegType::Binary, "1"), RegResult::Done);
    const CRegistryKey a = s_key.SubKey(u"Tree\\a"_s);
    EXPECT_EQ(a.DeleteKey(), RegResult::HasSubKeys);
    EXPECT_EQ(a.DeleteTree(), RegResult::Done);
    EXPECT_FALSE(a.Exists());
    EXPECT_THAT(s_key.SubKey(u"Tree"_s).SubKeys(), ElementsAre(u"a b"_s, u"ab"_s));
    EXPECT_EQ(a.SetValue(u"x"_s, RegType::Binary, "2"), RegResult::Done); // the same handle makes it anew
    EXPECT_EQ(a.Value(u"x"_s)->data, "2");
}

// Answers each number with the next one.
TEST(RegistryStore, DISABLED_Answer)
{
    const CRegistryKey key = s_key.SubKey(u"Talk"_s);
    CRegistryWatch watch;
    for (QByteArray last;;) {
        const auto value = key.Value(u"Question"_s);
        if (value && value->data != last) {
            last = value->data;
            key.SetValue(u"Answer"_s, RegType::Binary, QByteArray::number(last.toInt() + 1));
        }
        watch.Wait();
    }
}

TEST(RegistryStore, AnotherProgramIsToldOfEachChange)
{
    COtherProgram other(u"RegistryStore.DISABLED_Answer"_s);
    const CRegistryKey key = s_key.SubKey(u"Talk"_s);
    const auto ask = [&key](int number) {
        key.SetValue(u"Question"_s, RegType::Binary, QByteArray::number(number));
        return WaitFor([&] { return key.Value(u"Answer"_s).value_or(RegValue()).data.toInt() == number + 1; });
    };
    for (int number = 1; number <= 20; ++number)
        ASSERT_TRUE(ask(number));
}

// Writes pairs of equal values until it is killed.
TEST(RegistryStore, DISABLED_WritePairs)
{
    const CRegistryKey key = s_key.SubKey(u"Pairs\\"_s + QString::number(getpid()));
    for (int number = 1;; ++number) {
        const CRegistryTransaction transaction;
        for (const QString& name : {u"A"_s, u"B"_s})
            key.SetValue(name, RegType::Binary, QByteArray::number(number));
        key.SubKey(QString::number(number % 5)).Create();
        key.SubKey(QString::number((number + 2) % 5)).DeleteTree();
    }
}

TEST(RegistryStore, KilledWritersLeaveWholeChanges)
{
    const CRegistryKey own = s_key.SubKey(u"Own"_s);
    for (int round = 0; round < 15; ++round) {
        COtherProgram first(u"RegistryStore.DISABLED_WritePairs"_s), second(u"RegistryStore.DISABLED_WritePairs"_s);
        const CRegistryKey key = s_key.SubKey(u"Pairs\\"_s + QString::number(first.processId()));
        ASSERT_TRUE(WaitFor([&] { return key.Value(u"A"_s).has_value(); }));
        ASSERT_EQ(own.SetValue(u"N"_s, RegType::Binary, QByteArray::number(round)), RegResult::Done)
            << "two busy programs keep a third out";
        QThread::msleep(static_cast<unsigned long>(round));
        ::kill(static_cast<pid_t>(first.processId()), SIGKILL);
        first.waitForFinished();

        const CRegistryTransaction transaction; // the other one goes on writing meanwhile
        for (const QString& name : s_key.SubKey(u"Pairs"_s).SubKeys()) {
            const CRegistryKey pair = s_key.SubKey(u"Pairs\\"_s + name);
            EXPECT_EQ(pair.Value(u"A"_s)->data, pair.Value(u"B"_s)->data);
        }
    }
    EXPECT_EQ(own.Value(u"N"_s)->data, "14");
}

TEST(RegistryStore, DISABLED_StopAmidAChange)
{
    const CRegistryTransaction transaction;
    s_key.SetValue(u"Half"_s, RegType::Binary, "1");
    QThread::sleep(100);
}

TEST(RegistryStore, WaitsOnceForWhoKeepsItLockedAndWritesLater)
{
    ASSERT_EQ(s_key.SetValue(u"Old"_s, RegType::Binary, "1"), RegResult::Done);
    ASSERT_EQ(s_key.SetValue(u"Changed"_s, RegType::Binary, "1"), RegResult::Done);
    COtherProgram other(u"RegistryStore.DISABLED_StopAmidAChange"_s);
    int number = 0, stored = 0;
    const auto write = [&] {
        CRegistryTransaction told;
        s_key.SetValue(u"N"_s, RegType::Binary, QByteArray::number(++number));
        return told.Commit();
    };
    QElapsedTimer timer;
    for (timer.start(); write() == RegResult::Done; timer.start())
        stored = number;
    for (int i = 0; i < 20; ++i)
        EXPECT_EQ(write(), RegResult::CantWrite);
    EXPECT_LT(timer.elapsed(), 5000);
    EXPECT_EQ(s_key.Value(u"N"_s)->data.toInt(), stored);
    for (const char* value : {"2", "1"}) { // the last one counts, though it is what the file says
        s_key.SetValue(u"Changed"_s, RegType::Binary, value);
        s_key.SetValue(u"New"_s, RegType::Binary, value);
        s_key.DeleteValue(u"Old"_s);
        EXPECT_EQ(s_key.Value(u"New"_s).value_or(RegValue()).data, value) << "a second change begins with the first";
        EXPECT_FALSE(s_key.Value(u"Old"_s));
    }
    EXPECT_FALSE(WriteHeldUpSettings(0ms));

    other.kill();
    other.waitForFinished();
    EXPECT_TRUE(WriteHeldUpSettings(1s));
    EXPECT_EQ(s_key.Value(u"N"_s)->data.toInt(), stored) << "that was told";
    EXPECT_EQ(s_key.Value(u"Changed"_s)->data, "1");
    EXPECT_EQ(s_key.Value(u"New"_s)->data, "1");
    EXPECT_FALSE(s_key.Value(u"Old"_s));
    EXPECT_EQ(write(), RegResult::Done);
    EXPECT_FALSE(s_key.Value(u"Half"_s));
}

// What a database tool does.
TEST(RegistryStore, DISABLED_LookIntoTheFile)
{
    const QByteArray path = (GetKnownFolder(KnownFolder::Settings) + u"/Settings.db"_s).toUtf8();
    sqlite3* database = nullptr;
    ASSERT_EQ(sqlite3_open(path.constData(), &database), SQLITE_OK);
    EXPECT_EQ(sqlite3_exec(database, "SELECT * FROM key", nullptr, nullptr, nullptr), SQLITE_OK);
    sqlite3_close(database);
}

TEST(RegistryStore, KeepsItsLogWhenAToolLooksIntoAFileThatWasReadHere)
{
    ASSERT_EQ(s_key.SetValue(u"Before"_s, RegType::Binary, "1"), RegResult::Done);
    const QString folder = GetKnownFolder(KnownFolder::Settings);
    for (const QString& name : {u"/Settings.db"_s, u"/Settings.db-shm"_s})
        ASSERT_TRUE(ReadWholeFile(folder + name));
    COtherProgram(u"RegistryStore.DISABLED_LookIntoTheFile"_s).waitForFinished();
    EXPECT_TRUE(FileExists(folder + u"/Settings.db-wal"_s));
    EXPECT_EQ(s_key.SetValue(u"After"_s, RegType::Binary, "1"), RegResult::Done);
}

TEST(RegistryStore, DISABLED_StartWithDamagedStore)
{
    EXPECT_FALSE(s_key.Exists());
    EXPECT_EQ(s_key.SetValue(u"New"_s, RegType::Binary, "1"), RegResult::Done);
}

// It is a later program that tells the person.
TEST(RegistryStore, DISABLED_TellOfDamagedStore)
{
    EXPECT_TRUE(s_key.Exists());
    const QString name = TakeDamagedStoreNotice();
    EXPECT_TRUE(FileExists(name)) << name.toStdString();
    EXPECT_TRUE(TakeDamagedStoreNotice().isEmpty());
}

TEST(RegistryStore, DISABLED_WriteIntoDamagedStore)
{
    for (const QString& name : {u"Kept"_s, u"Changed"_s, u"Old"_s})
        ASSERT_EQ(s_key.SetValue(name, RegType::Binary, "1"), RegResult::Done);
    WipeOldSettings(); // all is in the file itself now
    QFile file(GetKnownFolder(KnownFolder::Settings) + u"/Settings.db"_s);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.seek(4096));
    file.write(QByteArray(static_cast<int>(file.size()) - 4096, 'x'));
    file.close();

    CRegistryTransaction told;
    s_key.SetValue(u"Changed"_s, RegType::Binary, "2");
    s_key.SetValue(u"New"_s, RegType::Binary, "2");
    s_key.DeleteValue(u"Old"_s);
    EXPECT_EQ(told.Commit(), RegResult::Done);
    EXPECT_TRUE(TakeDamagedStoreNotice().isEmpty()) << "nothing is lost";
    EXPECT_EQ(s_key.Value(u"Kept"_s).value_or(RegValue()).data, "1");
    EXPECT_EQ(s_key.Value(u"Changed"_s).value_or(RegValue()).data, "2");
    EXPECT_EQ(s_key.Value(u"New"_s).value_or(RegValue()).data, "2");
    EXPECT_FALSE(s_key.Value(u"Old"_s));
}

TEST(RegistryStore, DISABLED_WriteWhereAMappedFileKills)
{
    const auto write = [](const char* value) { return s_key.SetValue(u"Full"_s, RegType::Binary, value); };
    ASSERT_EQ(write("1"), RegResult::Done);
    QFile index(GetKnownFolder(KnownFolder::Settings) + u"/Settings.db-shm"_s);
    const qint64 size = index.size();
    ASSERT_TRUE(index.resize(0)); // kills as one does for which a full disk has no room
    EXPECT_EQ(write("2"), RegResult::CantWrite);
    EXPECT_FALSE(WriteHeldUpSettings(0ms));
    WipeOldSettings(); // the program goes on after it
    ASSERT_TRUE(index.resize(size));
    QThread::msleep(1100); // it looks for room once a second
    EXPECT_TRUE(WriteHeldUpSettings(0ms));
    EXPECT_EQ(s_key.Value(u"Full"_s)->data, "2");
}

// Runs another test in a program with settings of its own.
void RunApart(const QString& home, const QString& test)
{
    QProcess other;
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert(u"XDG_CONFIG_HOME"_s, home);
    other.setProcessEnvironment(environment);
    other.start(QCoreApplication::applicationFilePath(),
        {u"--gtest_also_run_disabled_tests"_s, u"--gtest_filter=RegistryStore.DISABLED_"_s + test});
    other.waitForFinished();
    EXPECT_EQ(other.exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(other.exitCode(), 0) << other.readAll().toStdString();
}

TEST(RegistryStore, IsNotKilledByAFullDisk)
{
    RunApart(GetKnownFolder(KnownFolder::Temporary) + u"/full"_s, u"WriteWhereAMappedFileKills"_s);
}

TEST(RegistryStore, KeepsWhatChangesAsDamageIsFound)
{
    RunApart(GetKnownFolder(KnownFolder::Temporary) + u"/damagedLater"_s, u"WriteIntoDamagedStore"_s);
}

TEST(RegistryStore, SetsADamagedStoreAsideAndStarts)
{
    const QString home = GetKnownFolder(KnownFolder::Temporary) + u"/damaged"_s;
    ASSERT_TRUE(CreateFolders(home + u"/Orv Systems"_s));
    const auto file = OpenFile(home + u"/Orv Systems/Settings.db"_s, QIODevice::WriteOnly);
    (*file)->write(QByteArray(9000, 'x'));
    (*file)->close();

    RunApart(home, u"StartWithDamagedStore"_s);
    RunApart(home, u"TellOfDamagedStore"_s);
}

} // namespace
