#include "Common/Messaging/CReceiverProcessManager.h"
#include "Common/Messaging/CSenderProcessManager.h"
#include "Common/Messaging/IndexerMessages.h"
#include "Common/Platform/Programs.h"

#include <QCoreApplication>
#include <QProcess>
#include <QThread>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

const QString s_settings = u"Software\\MessagingTest"_s;

TEST(ProcessMessage, HasItsLayoutAndRefusesCutOnes)
{
    const CProcessMessage message{ProgramId::Tray, 8, MessageStatus::Refused, 345U << 16 | 12, "pay"};
    const QByteArray bytes = message.Serialize();
    EXPECT_EQ(bytes, QByteArray("\3\0\0\0\x08\0\0\0\2\0\0\0\x0C\0\x59\1\3\0\0\0pay", 23));
    const auto parsed = CProcessMessage::Parse(bytes);
    ASSERT_TRUE(parsed);
    EXPECT_EQ(parsed->Serialize(), bytes);
    EXPECT_FALSE(CProcessMessage::Parse(bytes.chopped(1)));
    EXPECT_FALSE(CProcessMessage::Parse(bytes.first(19)));
}

TEST(IndexerMessages, KeepNamesAndTimesAndRefuseCutOnes)
{
    const FileTime time = FromTimeFields(ToTimeFields(GetTimeNow()));
    EXPECT_EQ(ToTimeFields(FileTime::None), QByteArray(16, '\0'));
    const FolderScanRecord record{u"/home/ann/Bilder \uF7FF|%"_s, 12, 1, time, FileTime::None};
    const QByteArray bytes = record.Serialize();
    const auto parsed = FolderScanRecord::Parse(bytes);
    ASSERT_TRUE(parsed);
    EXPECT_EQ(parsed->folder, record.folder);
    EXPECT_EQ(parsed->changed, time);
    EXPECT_EQ(parsed->Serialize(), bytes);
    EXPECT_FALSE(FolderScanRecord::Parse(bytes.last(56)));
    EXPECT_FALSE(FolderScanRecord::Parse(bytes.chopped(2)));

    const QByteArray state = CatalogCheckState{time, time, 3, 4}.Serialize();
    EXPECT_EQ(state.size(), 40);
    EXPECT_EQ(CatalogCheckState::Parse(state)->orphans, 3);
    EXPECT_FALSE(CatalogCheckState::Parse(state.chopped(1)));
}

// The other program: adds what it is sent to a number in the settings, as a program does that may be killed.
TEST(Messaging, DISABLED_Tray)
{
    CReceiverProcessManager receiver;
    receiver.Start(ProgramId::Main, ProgramId::Tray, [](const CProcessMessage& message) {
        if (message.command != 1)
            return message.command == 2 ? MessageStatus::Refused : MessageStatus::NotHandled;
        const RegKey key(RegRoot::User, s_settings);
        key.SetDWORD(u"Sum"_s, key.GetDWORD(u"Sum"_s, 0) + static_cast<uint32_t>(message.payload.toInt()));
        return MessageStatus::Done;
    });
    const CProgramMark mark(GetProgramFile(ProgramId::Tray)); // now it can be found
    QThread::sleep(100);
}

class Tray {
public:
    Tray()
    {
        m_process.start(QCoreApplication::applicationFilePath(),
            {u"--gtest_also_run_disabled_tests"_s, u"--gtest_filter=Messaging.DISABLED_Tray"_s});
        for (int i = 0; i < 2000 && FindProgram(u"MirellTray"_s) != m_process.processId(); ++i)
            QThread::msleep(5);
    }
    ~Tray()
    {
        m_process.kill();
        m_process.waitForFinished();
    }

private:
    QProcess m_process;
};

TEST(Messaging, GoesOnWhenTheOtherProgramIsKilledAndStartedAgain)
{
    const RegKey key(RegRoot::User, s_settings);
    CSenderProcessManager sender;
    sender.Init(ProgramId::Main, ProgramId::Tray);
    EXPECT_FALSE(sender.SendCommand(1));
    uint32_t sum = 0;
    for (int round = 1; round <= 3; ++round) {
        const Tray tray;
        for (int i = 1; i <= 20; ++i) {
            ASSERT_TRUE(sender.SendCommand(1, {}, QByteArray::number(i)));
            EXPECT_EQ(key.GetDWORD(u"Sum"_s, 0), sum += static_cast<uint32_t>(i)); // its settings came with it
        }
        EXPECT_FALSE(sender.SendCommand(2));
        EXPECT_FALSE(sender.SendCommand(3));
    }
    EXPECT_FALSE(sender.SendCommand(1));
}

TEST(Messaging, AStopEndsTheWaitForAnAnswer)
{
    const CProgramMark mark(GetProgramFile(ProgramId::Tray)); // runs and never answers
    CSenderProcessManager sender;
    sender.Init(ProgramId::Main, ProgramId::Tray);
    std::stop_source stop;
    const auto begin = std::chrono::steady_clock::now();
    std::jthread stopper([&] {
        QThread::msleep(20);
        stop.request_stop();
    });
    EXPECT_FALSE(sender.SendCommand(1, stop.get_token()));
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(2));
}

} // namespace
