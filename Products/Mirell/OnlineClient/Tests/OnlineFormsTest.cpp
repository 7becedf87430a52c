#include "Products/Mirell/OnlineClient/BlockStateArray.h"
#include "Products/Mirell/OnlineClient/OnlineService.h"
#include "Products/Mirell/OnlineClient/OnlineText.h"
#include "Products/Mirell/OnlineClient/Private/CBlockArrayFile.h"
#include "Products/Mirell/OnlineClient/Private/COnlineNetStateMachine.h"
#include "Products/Mirell/OnlineClient/Private/CSocketConnection.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

TEST(OnlineServiceTest, TakesOnlyAddresses)
{
    const auto secure = [](const char* address) {
        const auto host = ParseOnlineHost(QString::fromUtf8(address));
        return host ? host->RequestUrl(u"/x"_s) + u' ' + host->SecureUrl({}) : QString();
    };
    EXPECT_EQ(secure("photos.example"), u"https://photos.example/x https://photos.example"_s);
    EXPECT_EQ(secure(" https://photos.example:8443/ "), u"https://photos.example:8443/x https://photos.example:8443"_s);
    EXPECT_EQ(secure("http://photos.example:8080"), u"http://photos.example:8080/x https://photos.example"_s);
    EXPECT_EQ(secure("[::1]:99"), u"https://[::1]:99/x https://[::1]:99"_s);
    EXPECT_EQ(secure("bücher.example"), u"https://xn--bcher-kva.example/x https://xn--bcher-kva.example"_s);
    for (const char* bad : {"", "photos example", "ftp://photos.example", "photos.example/path", "ann@photos.example",
             "photos.example:99999"})
        EXPECT_EQ(secure(bad), QString()) << bad;

    EXPECT_FALSE(OnlineService::Load());
    EXPECT_FALSE(SetOnlineAddress(u"no address"_s));
    EXPECT_TRUE(SetOnlineAddress(u"photos.example"_s));
    ASSERT_TRUE(OnlineService::Load());
    EXPECT_EQ(OnlineService::Load()->web.name, u"photos.example"_s);
    EXPECT_TRUE(SetOnlineAddress({}));
    EXPECT_FALSE(OnlineService::Load());
}

TEST(OnlineTextTest, KnowsThePathsOfTheService)
{
    const auto inner = [](const QString& path, bool isFolder) {
        return ToProtocolPath(u"//mirell-online-root/u1"_s + path, u"u1"_s, isFolder).value_or(u"none"_s);
    };
    EXPECT_EQ(inner({}, true), u"/"_s);
    EXPECT_EQ(inner(u"/Trips"_s, true), u"/Trips/"_s);
    EXPECT_EQ(inner(u"/Trips/beach.jpg"_s, false), u"/Trips/beach.jpg"_s);
    EXPECT_EQ(inner(u"/Trips/beach.jpeg"_s, false), u"/Trips/beach.jpeg/"_s);
    for (const QString& bad : {u"2/Trips"_s, u"/a/../b"_s, u"/a//b"_s, u"/a\\b"_s, u"/a\uF75Cb"_s})
        EXPECT_EQ(inner(bad, true), u"none"_s) << qPrintable(bad);
    EXPECT_EQ(EscapeOnlineText(u"a&b<c'"), u"a&#038;b&#060;c&#039;"_s);
    EXPECT_EQ(UnescapeOnlineText(u"a&#38;b&#060;c&#65;d&#38"), u"a&b<c&#65;d&#38"_s);
}

TEST(OnlineTextTest, KeepsTimes)
{
    const auto again = [](const char* text) {
        return FormatFileTimeAsOnlineTime(ParseOnlineTimeToFileTime(QString::fromLatin1(text)));
    };
    EXPECT_EQ(again("20240229235959"), u"20240229235959"_s);
    EXPECT_EQ(again("20240229235960"), u"20240229235900"_s);
    EXPECT_EQ(again("20241300120000"), u"20240101120000"_s);
    EXPECT_EQ(again("20240431120000"), u"20240501120000"_s);
    EXPECT_EQ(again("19690101000000"), u"20000101000000"_s);
    EXPECT_EQ(ParseOnlineTimeToFileTime(u"2024"), orv::FileTime::None);
    EXPECT_EQ(ParseOnlineTimeToTime(FormatTimeAsOnlineTime(1'700'000'000)), 1'700'000'000);
}

TEST(BlockStateArrayTest, IsKeptWithoutWhatWasOnItsWay)
{
    BlockStateArray states(3);
    states.MarkDone(0);
    states.MarkInProgress(1);
    BlockStateArray read;
    ASSERT_TRUE(read.Import(states.Export() + "abc"));
    EXPECT_EQ(read.GetCount(), 3U);
    EXPECT_TRUE(read.IsDone(0) && read.IsPending(1) && read.IsPending(2));
    EXPECT_FALSE(read.Import(QByteArray("abc")));
}

TEST(BlockArrayFileTest, TakesNoMoreThanTheDiskHas)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"package.zip"_s);
    CBlockArrayFile file;
    const orv::Result<> opened = file.OpenForWriting(path, {}, 1ULL << 60);
    ASSERT_FALSE(opened);
    EXPECT_EQ(opened.error().code, ENOSPC);
    EXPECT_FALSE(orv::FileExists(path));
}

// printf … | openssl enc -bf-cbc -provider legacy -provider default -nopad -K 30313233343536373839616263646566 -iv
// 3930383137323633
TEST(OnlineCipherTest, IsTheOneThatOthersKnow)
{
    const CSocketHttpEndpoint endpoint{.key = "0123456789abcdefMORE"};
    EXPECT_EQ(endpoint.EncryptBytes("1234567").toHex(), "b4e5b5ca4f45b54c");
    EXPECT_EQ(endpoint.EncryptBytes("12345678").size(), 8);
    EXPECT_EQ(endpoint.DecryptBytes(endpoint.EncryptBytes("123456789")), QByteArray("123456789\0\0\0\0\0\0\0", 16));
    const QString text = u"Ωmega & Co"_s.repeated(1000);
    EXPECT_EQ(endpoint.DecodeText(endpoint.EncodeText(text)), text);
    EXPECT_EQ((CSocketHttpEndpoint{.key = "another key of its"}).DecodeText(endpoint.EncodeText(text)), QString());
    EXPECT_EQ((CSocketHttpEndpoint{.key = "short"}).EncodeText(text), QByteArray());
}

TEST(OnlineNetStateTest, LetsAnAnswerSettle)
{
    struct Owner : COnlineNetStateMachine::IOwner {
        void SetStateAndNotify(COnlineNetStateMachine::State state) override
        {
            states.push_back(static_cast<int>(state));
        }
        void StartPing() override { ++pings; }
        bool IsNetworkGone() override { return isGone; }
        bool HasAnsweredSince(COnlineNetStateMachine::Clock::time_point time) override { return answered > time; }
        COnlineNetStateMachine::Clock::time_point answered;
        std::vector<int> states;
        int pings = 0;
        bool isGone = false;
    } owner;
    COnlineNetStateMachine machine(owner);
    const COnlineNetStateMachine::Clock::time_point begin;

    machine.RequestCheck(begin);
    machine.RequestCheck(begin); // one is enough
    EXPECT_EQ(owner.pings, 1);
    machine.PingResult(false, begin + 1s);
    machine.PingResult(true, begin + 2s); // it flickers
    machine.Tick(begin + 4s);
    EXPECT_TRUE(owner.states.empty());
    machine.Tick(begin + 5s);
    EXPECT_EQ(owner.states, (std::vector{0}));

    owner.isGone = true; // but the service is in the house
    machine.RequestCheck(begin + 10s);
    machine.PingResult(true, begin + 11s);
    machine.Tick(begin + 14s);
    EXPECT_EQ(owner.states, (std::vector{0, 0}));

    machine.GoOffline(begin + 20s);
    machine.Tick(begin + 34s);
    EXPECT_EQ(owner.pings, 2);
    machine.Tick(begin + 35s);
    EXPECT_EQ(owner.pings, 3);
    machine.Tick(begin + 36s); // what the system thinks holds until the service answers
    machine.Tick(begin + 38s);
    EXPECT_EQ(owner.states.back(), 1);

    // While nobody answers, one request after the other waits for it: that puts nothing off.
    owner.isGone = false;
    machine.RequestCheck(begin + 40s);
    machine.PingResult(true, begin + 41s);
    machine.Tick(begin + 44s);
    machine.NoteSilence(begin + 50s);
    machine.PingResult(false, begin + 58s);
    machine.NoteSilence(begin + 60s);
    machine.Tick(begin + 61s);
    EXPECT_EQ(owner.states.back(), 1);

    // Transfers go on again before anybody has heard that it was away.
    machine.RequestCheck(begin + 70s);
    machine.PingResult(false, begin + 78s);
    owner.answered = begin + 79s;
    machine.Tick(begin + 81s);
    EXPECT_EQ(owner.states.back(), 0);
}
