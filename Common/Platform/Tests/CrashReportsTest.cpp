#include "Common/Platform/CrashReports.h"

#include "Common/Platform/Files.h"

#include <QCoreApplication>
#include <QThread>

#include <gmock/gmock.h>
#include <sys/ptrace.h>
#include <sys/wait.h>

#include <csignal>
#include <thread>

using namespace Qt::StringLiterals;
using namespace orv;
using testing::HasSubstr;

namespace {

[[gnu::noinline]] void CrashHere(volatile int* where)
{
    *where = 1;
}

[[gnu::noinline]] int RecurseFar(int depth)
{
    volatile char room[1000] = {};
    return depth == 0 ? 0 : RecurseFar(depth - 1) + room[depth % 1000];
}

TEST(CrashingProgram, DISABLED_Crash)
{
    StartCrashReports(u"Mirell Test"_s, u"25.0.0.7"_s);
    std::thread other([] { QThread::sleep(100); });
    CrashHere(nullptr);
}

TEST(CrashingProgram, DISABLED_Overflow)
{
    StartCrashReports(u"Mirell Test"_s, u"25.0.0.7"_s);
    RecurseFar(1'000'000);
}

// Runs one of the tests above; answers how it ended and what was reported. A program that is watched already can't
// be looked at by the reporter, as on systems that forbid it altogether.
std::pair<int, std::string> ReportOf(const char* test, bool isWatched = false)
{
    const std::string program = QCoreApplication::applicationFilePath().toStdString();
    const std::string filter = std::string("--gtest_filter=CrashingProgram.DISABLED_") + test;
    const pid_t process = fork();
    if (process == 0) {
        if (isWatched)
            ptrace(PTRACE_TRACEME);
        execl(program.c_str(), program.c_str(), "--gtest_also_run_disabled_tests", filter.c_str(), nullptr);
        _exit(127);
    }
    int status = 0;
    while (waitpid(process, &status, 0) == process && WIFSTOPPED(status))
        ptrace(PTRACE_CONT, process, nullptr, WSTOPSIG(status) == SIGTRAP ? 0 : WSTOPSIG(status));

    for (CFolderReader reader(GetCrashReportFolder()); reader.Next();)
        if (const QString name = reader.Name();
            name.startsWith(u"Mirell Test_25.0.0.7_2"_s) && name.contains(u"_%1_"_s.arg(process)))
            return {WTERMSIG(status), ReadWholeFile(GetCrashReportFolder() + u'/' + name)->toStdString()};
    return {WTERMSIG(status), "no report"};
}

class CrashReports : public testing::Test {
#ifdef __SANITIZE_ADDRESS__
    void SetUp() override
    {
        GTEST_SKIP() << "the sanitizers have a handler of their own";
    }
#endif
};

TEST_F(CrashReports, NameTheFunctionsOfAllThreads)
{
    const auto [signal, report] = ReportOf("Crash");
    EXPECT_EQ(signal, SIGSEGV);
    EXPECT_THAT(report, HasSubstr("Mirell Test 25.0.0.7\n"));
    EXPECT_THAT(report, HasSubstr("CrashHere"));
    EXPECT_THAT(report, HasSubstr("CrashReportsTest.cpp:"));
    EXPECT_THAT(report, HasSubstr("QThread::sleep"));
}

TEST_F(CrashReports, NameTheCrashedOneWhereLookingFromOutsideIsForbidden)
{
    const auto [signal, report] = ReportOf("Crash", true);
    EXPECT_EQ(signal, SIGSEGV);
    EXPECT_THAT(report, HasSubstr("as it saw itself"));
    EXPECT_THAT(report, HasSubstr("CrashHere"));
}

TEST_F(CrashReports, ComeWhenTheStackIsUsedUp)
{
    const auto [signal, report] = ReportOf("Overflow");
    EXPECT_EQ(signal, SIGSEGV);
    EXPECT_THAT(report, HasSubstr("RecurseFar"));
}

} // namespace
