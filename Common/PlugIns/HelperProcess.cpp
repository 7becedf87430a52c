#include "Common/PlugIns/HelperProcess.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstring>
#include <mutex>

namespace orv {

pid_t StartHelper(const char* program, std::initializer_list<std::pair<int, int>> filesAndNumbers, const char* argument,
    HelperErrors errors)
{
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    std::vector<CPassedFile> copies; // out of the way: one may have the number that another one is to get
    int last = STDERR_FILENO;
    for (const auto& [from, to] : filesAndNumbers) {
        copies.emplace_back(fcntl(from, F_DUPFD_CLOEXEC, 10));
        posix_spawn_file_actions_adddup2(&files, copies.back().Get(), to);
        last = std::max(last, to);
    }
    if (errors == HelperErrors::AreDropped)
        posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    posix_spawn_file_actions_addclosefrom_np(&files, last + 1);
    const std::string path = *program == '/' ? program : ToFileBytes(GetProgramFolder()) + '/' + program;
    char* const arguments[] = {const_cast<char*>(program), const_cast<char*>(argument), nullptr};
    pid_t pid = 0;
    const int error = posix_spawn(&pid, path.c_str(), &files, nullptr, arguments, environ);
    posix_spawn_file_actions_destroy(&files);
    if (error == 0)
        return pid;
    qWarning("%s can't be started: %s", path.c_str(), strerror(error));
    return 0;
}

void BuryHelper(pid_t pid)
{
    static std::mutex s_lock; // guards the list
    static auto* const s_dying = new std::vector<pid_t>;
    const std::lock_guard guard(s_lock);
    s_dying->push_back(pid);
    std::erase_if(*s_dying, [](pid_t other) { return waitpid(other, nullptr, WNOHANG) != 0; });
}

void KillHelper(pid_t pid)
{
    kill(pid, SIGKILL);
    BuryHelper(pid);
}

} // namespace orv
