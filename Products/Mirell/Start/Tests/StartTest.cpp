#include "Common/Platform/FileName.h"
#include "Common/Platform/Tests/SilentDisk.h"
#include "Common/ThemeLib/Controls/CMirellGenericProgress.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/Start/SingleInstance.h"
#include "Products/Mirell/Start/StartRequest.h"

#include <QDialog>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <semaphore>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using Action = StartRequest::Action;

namespace {

TEST(StartRequest, UnderstandsCommandLines)
{
    const QTemporaryDir folder;
    const QString here = folder.path();
    QFile(here + u"/a (1).jpg"_s).open(QIODevice::WriteOnly);

    const struct {
        QList<QByteArray> line;
        Action action;
        QStringList paths;
        QString catalog = {}, notUnderstood = {};
    } cases[]{
        {{}, Action::OpenManageWindow, {}},
        {{"a (1).jpg"}, Action::ViewFiles, {here + u"/a (1).jpg"_s}},
        {{"--fullscreen", "gone.jpg"}, Action::ViewFiles, {here + u"/gone.jpg"_s}}, // the window says what is wrong
        {{"/tmp"}, Action::BrowseFolder, {u"/tmp"_s}},
        {{"file:///tmp/b%20c.png"}, Action::ViewFiles, {u"/tmp/b c.png"_s}},
        {{"file://localhost/tmp"}, Action::BrowseFolder, {u"/tmp"_s}},
        {{"--select-images", "b.jpg"}, Action::SelectImages, {here + u"/b.jpg"_s}},
        {{"--", "--kill"}, Action::ViewFiles, {here + u"/--kill"_s}},
        {{"/a.dbin", "--database", "/tmp"}, Action::BrowseFolder, {u"/tmp"_s}, u"/a.dbin"_s},
        {{"/a.dbin"}, Action::ViewFiles, {u"/a.dbin"_s}},
        {{"--kill"}, Action::Kill, {}},
        {{"--kill", "/V", "--si", "b.jpg"}, Action::OpenViewWindow, {}}, // the strongest, wherever it stands
        {{"/si", "b.jpg"}, Action::SelectImages, {here + u"/b.jpg"_s}},
        {{"/KILL"}, Action::ViewFiles, {u"/KILL"_s}},
        {{"mirell-brastow-hemlar-2022:browse/x", "b.jpg"}, Action::OpenManageWindow, {}},
        {{"b.jpg", "--print=2", "/tmp"}, Action::OfFeature, {here + u"/b.jpg"_s, u"/tmp"_s}},
        {{"mirell-brastow-hemlar-2022://--flickr/?2"}, Action::OfFeature, {}},
        {{"--what", "b.jpg"}, Action::ViewFiles, {here + u"/b.jpg"_s}, {}, u"--what"_s},
    };
    for (const auto& [line, action, paths, catalog, notUnderstood] : cases) {
        const StartRequest request = ParseCommandLine(
            line, here, [](const QByteArray& name) { return name == "print" || name == "page-returned"; });
        EXPECT_EQ(request.featureValue, action == Action::OfFeature ? u"2"_s : QString());
        EXPECT_EQ(request.action, action) << line.join(' ').constData();
        EXPECT_EQ(request.paths, paths);
        EXPECT_EQ(request.catalog, catalog);
        EXPECT_EQ(request.notUnderstood, notUnderstood);
    }

    const StartRequest develops
        = ParseCommandLine({"-d", "b.jpg"}, here, [](const QByteArray& name) { return name == "develop"; });
    EXPECT_EQ(develops.featureSwitch, "develop");
    EXPECT_EQ(develops.paths, QStringList(here + u"/b.jpg"_s));
}

TEST(StartRequest, DoesntWaitForADriveThatIsSilent)
{
    const SilentDisk drive;
    if (!drive.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    EXPECT_EQ(ParseCommandLine({drive.Bytes() + "/Trip"}, u"/"_s).action, Action::BrowseFolder);
    EXPECT_EQ(ParseCommandLine({drive.Bytes() + "/a.jpg"}, u"/"_s).action, Action::ViewFiles);
}

// A process of its own, since one user runs one copy.
template<typename Body>
pid_t Start(Body body)
{
    const pid_t process = fork();
    if (process == 0)
        _exit(body());
    return process;
}

int ExitCode(pid_t process)
{
    int status = 0;
    waitpid(process, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
}

HandedOver Line(const QByteArray& argument)
{
    return {{argument}, orv::FromFileBytes("/\xE9t\xE9"), {}};
}

enum { TookPlace = 1, HandedIn = 2 };

class Instance : public SingleInstance {
public:
    Instance()
        : SingleInstance(u"Test-Instance"_s, u"Software\\Test\\ADE"_s)
    {
    }
};

int StartCopy(const QByteArray& argument)
{
    return Instance().Begin(Line(argument), [](auto) {}) ? TookPlace : HandedIn;
}

TEST(EndSignals, WorkIsNotedThatBeginsWhenItsDialogIsClosed)
{
    bool hasBegun = false, isNoted = false, hasEnded = false;
    QDialog import;
    QTimer::singleShot(0, [&] { DismissDialogsThen([&] { hasEnded = true; }, [&] { isNoted = hasBegun; }); });
    import.exec();
    hasBegun = true;
    EXPECT_TRUE(QTest::qWaitFor([&] { return hasEnded; }));
    EXPECT_TRUE(isNoted);
}

TEST(EndSignals, WorkIsNotNotedThatTheEndWaitsFor)
{
    bool isSaved = false, isNotedAmidSaving = false, hasEnded = false;
    QTimer::singleShot(0, [&] {
        DismissDialogsThen([&] { hasEnded = true; }, [&] { isNotedAmidSaving = isNotedAmidSaving || !isSaved; });
    });
    QTimer::singleShot(50, [&] { isSaved = true; });
    CMirellGenericProgress(nullptr, u"Saving"_s, 10'000).WaitUntil([&] { return isSaved; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return hasEnded; }));
    EXPECT_FALSE(isNotedAmidSaving);
}

TEST(SingleInstance, LaterStartsHandTheirLineOver)
{
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t running = Start([&] {
        Instance instance;
        if (!instance.Begin(Line("first"), [](auto) {}))
            return 10;
        std::counting_semaphore<> news(0);
        static_cast<void>(write(ready[1], "", 1));
        instance.Listen([&] { news.release(); });
        std::vector<HandedOver> lines;
        while (lines.empty()) {
            news.acquire();
            lines = instance.TakeAll();
        }
        const QByteArray name = lines[0].arguments.value(0);
        instance.Stop();
        return name == "caf\xE9 (2).jpg" && lines[0].currentFolder == Line({}).currentFolder ? 0 : 11;
    });
    char byte = 0;
    ASSERT_EQ(read(ready[0], &byte, 1), 1);
    EXPECT_EQ(ExitCode(Start([] { return StartCopy("caf\xE9 (2).jpg"); })), HandedIn);
    EXPECT_EQ(ExitCode(running), 0);
}

TEST(SingleInstance, LaterStartTakesThePlaceOfACopyThatWasKilled)
{
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t running = Start([&] {
        Instance instance;
        if (!instance.Begin(Line("first"), [](auto) {}))
            return 10;
        static_cast<void>(write(ready[1], "", 1)); // and never listens
        return pause();
    });
    char byte = 0;
    ASSERT_EQ(read(ready[0], &byte, 1), 1);
    const pid_t later = Start([] { return StartCopy("second"); });
    usleep(200'000);
    kill(running, SIGKILL);
    EXPECT_EQ(ExitCode(running), -SIGKILL);
    EXPECT_EQ(ExitCode(later), TookPlace);
}

} // namespace
