#include "Products/Mirell/App/CSplashFactory.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"

#include <QFile>

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <ctime>

using namespace std::chrono_literals;

namespace {

constexpr std::chrono::milliseconds s_patience = 500ms, s_longest = 5s;

// Since the person started it: reading the libraries from a cold disk is what takes longest.
std::chrono::milliseconds GetProgramAge()
{
    QFile file(QStringLiteral("/proc/self/stat"));
    timespec now{};
    if (!file.open(QIODevice::ReadOnly) || clock_gettime(CLOCK_BOOTTIME, &now) != 0)
        return 0ms;
    const QByteArray stat = file.readAll();
    const QByteArrayList fields = stat.mid(stat.lastIndexOf(')') + 2).split(' '); // from the third on
    if (fields.size() < 20)
        return 0ms;
    const double started = fields[19].toDouble() / double(sysconf(_SC_CLK_TCK));
    return std::chrono::milliseconds(qRound64((double(now.tv_sec) + double(now.tv_nsec) / 1e9 - started) * 1000));
}

} // namespace

void CSplashFactory::Show(const QStringList& arguments)
{
    std::vector<std::string> command{orv::ToFileBytes(orv::GetProgramFolder() + QStringLiteral("/orv-splash"))};
    for (const QString& argument : arguments)
        command.push_back(argument.toStdString());
    m_thread = std::jthread([this, command = std::move(command)] { Run(command); });
}

void CSplashFactory::Close()
{
    const std::lock_guard lock(m_lock);
    m_isClosed = true;
    m_change.notify_all();
}

void CSplashFactory::Run(const std::vector<std::string>& command)
{
    std::unique_lock lock(m_lock);
    if (m_change.wait_for(lock, s_patience - GetProgramAge(), [this] { return m_isClosed; }))
        return;

    lock.unlock();
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0)
        return;
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, ends[0], STDIN_FILENO);
    std::vector<char*> arguments;
    for (const std::string& argument : command)
        arguments.push_back(const_cast<char*>(argument.c_str()));
    arguments.push_back(nullptr);
    pid_t process = 0;
    const bool started = posix_spawn(&process, arguments[0], &actions, nullptr, arguments.data(), environ) == 0;
    posix_spawn_file_actions_destroy(&actions);
    close(ends[0]);
    lock.lock();
    if (started)
        m_change.wait_for(lock, s_longest, [this] { return m_isClosed; });
    lock.unlock();
    close(ends[1]); // the window goes
    if (started)
        waitpid(process, nullptr, 0);
}
