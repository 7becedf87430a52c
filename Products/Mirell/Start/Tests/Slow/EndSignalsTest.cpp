#include "Products/Mirell/Start/EndSignals.h"

#include "Common/Platform/Tests/SilentDisk.h"

#include <QApplication>

#include <gtest/gtest.h>
#include <sys/wait.h>

#include <csignal>
#include <cstdlib>

// The session soon kills what still runs.
TEST(EndSignals, UnsavedWorkIsKeptWhenASilentDiskHoldsTheProgram)
{
    const SilentDisk share;
    if (!share.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    constexpr int IsKept = 7;
    const pid_t program = fork();
    if (program == 0) {
        RescueWithoutDisplay([] { std::_Exit(IsKept); });
        EndInOrderOnSignals([] { /* a save to the share never ends */ });
        alarm(40);
        std::raise(SIGTERM);
        QApplication::exec();
    }
    int status = 0;
    waitpid(program, &status, 0);
    EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == IsKept) << status;
}
