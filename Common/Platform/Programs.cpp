#include "Common/Platform/Programs.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Priority.h"
#include "Common/Platform/Private/DesktopEntry.h"
#include "Common/Platform/Private/StartDetached.h"
#include "Common/Platform/Private/SystemCalls.h"

#include <QCoreApplication>
#include <QSocketNotifier>
#include <QStandardPaths>

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>

#include <csignal>
#include <cstdlib>
#include <thread>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QString MarkOf(const QString& program)
{
    return u"Programs/"_s + program;
}

QString AutostartFile(const QString& program)
{
    return GetKnownFolder(KnownFolder::DesktopSettings) + u"/autostart/"_s + program + u".desktop"_s;
}

} // namespace

// Through a shell in between, which ends at once: so the program is nobody's child and leaves no zombie. QProcess
// can't pass names that are no UTF-8.
Result<> StartDetached(std::vector<std::string> command, int answer)
{
    constexpr int ShellsAnswer = 3;
    const std::string program = command.front();
    command.insert(command.begin(),
        {"/bin/sh", "-c",
            answer < 0 ? R"("$0" "$@" >/dev/null 2>&1 </dev/null &)"
                       : R"({ "$0" "$@" 3>&-; echo $? >&3; } >/dev/null 2>&1 </dev/null &)"});
    std::vector<char*> arguments;
    for (std::string& text : command)
        arguments.push_back(text.data());
    arguments.push_back(nullptr);

    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID); // lives on when the terminal is closed
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    if (answer >= 0)
        posix_spawn_file_actions_adddup2(&files, answer, ShellsAnswer);
    pid_t shell = 0;
    const int error = posix_spawn(&shell, arguments.front(), &files, &attributes, arguments.data(), environ);
    posix_spawn_file_actions_destroy(&files);
    posix_spawnattr_destroy(&attributes);
    if (error != 0)
        return SystemFailure("start", program, error);
    waitpid(shell, nullptr, 0);
    return {};
}

CProgramMark::CProgramMark(const QString& program)
    : m_lock(MarkOf(program))
{
    m_lock.TryLock();
}

std::optional<int> FindProgram(const QString& program)
{
    return FindLockOwner(MarkOf(program));
}

Result<> StartProgram(const QString& program, const QStringList& arguments)
{
    std::vector<std::string> command{ToFileBytes(GetProgramFolder() + u'/' + program)};
    if (access(command.front().c_str(), X_OK) != 0)
        return SystemFailure("start", command.front());
    for (const QString& argument : arguments)
        command.push_back(ToFileBytes(argument));
    return StartDetached(command);
}

bool EndProgram(const QString& program, std::chrono::milliseconds patience)
{
    const auto isGone = [&](int process) { return FindProgram(program) != process; };
    const std::optional<int> process = FindProgram(program);
    if (!process)
        return true;
    const auto end = std::chrono::steady_clock::now() + patience;
    StopYielding(*process);
    kill(*process, SIGTERM);
    while (!isGone(*process) && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    if (isGone(*process))
        return true;
    kill(*process, SIGKILL);
    for (int i = 0; i < 200 && !isGone(*process); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    return isGone(*process);
}

static Result<> StartOpener(const QString& pathOrUrl, int answer)
{
    const std::string bytes = ToFileBytes(pathOrUrl);
    const bool isPath = pathOrUrl.startsWith(u'/');
    const bool isUrl = pathOrUrl.contains(u"://"_s) || pathOrUrl.startsWith(u"mailto:"_s);
    if (isPath ? !FileExists(pathOrUrl) : !isUrl) // an option isn't something to open
        return SystemFailure("open", bytes, ENOENT);
    if (QStandardPaths::findExecutable(u"xdg-open"_s).isEmpty())
        return SystemFailure("start", "xdg-open", ENOENT);
    return StartDetached({"xdg-open", bytes}, answer);
}

Result<> OpenWithUserProgram(const QString& pathOrUrl)
{
    return StartOpener(pathOrUrl, -1);
}

// The opener may end only with the program that it has started. Whatever that answers then is no failure to open.
static bool MeansFailure(int answer, std::chrono::steady_clock::duration sinceStart)
{
    constexpr int NoProgram = 3;
    return answer == NoProgram || (answer != 0 && sinceStart < std::chrono::seconds(10));
}

void OpenWithUserProgram(const QString& pathOrUrl, std::function<void()> onFailure)
{
    QCoreApplication* const program = QCoreApplication::instance();
    int ends[2] = {-1, -1};
    const bool hasPipe = pipe2(ends, O_CLOEXEC) == 0;
    auto pipe = std::make_shared<CDescriptor>(ends[0]);
    const CDescriptor answer(ends[1]);
    const auto start = std::chrono::steady_clock::now();
    if (!hasPipe || !StartOpener(pathOrUrl, answer.Get())) {
        QMetaObject::invokeMethod(program, std::move(onFailure), Qt::QueuedConnection);
        return;
    }
    auto* const ended = new QSocketNotifier(ends[0], QSocketNotifier::Read, program);
    QObject::connect(ended, &QSocketNotifier::activated, ended, [=, pipe = std::move(pipe)] {
        ended->setEnabled(false);
        ended->deleteLater();
        char number[4] = {};
        if (read(pipe->Get(), number, sizeof number - 1) > 0
            && MeansFailure(std::atoi(number), std::chrono::steady_clock::now() - start))
            onFailure();
    });
}

// Desktops may leave the file when people switch it off, and say so in there.
bool StartsAtLogin(const QString& program)
{
    const Result<QByteArray> entry = ReadWholeFile(AutostartFile(program));
    return entry && !entry->contains("\nHidden=true") && !entry->contains("\nX-GNOME-Autostart-enabled=false");
}

Result<> SetStartAtLogin(const QString& program, bool on, const QStringList& arguments)
{
    const QString file = AutostartFile(program);
    if (on)
        return WriteDesktopEntry(file, {program, GetProgramFolder() + u'/' + program, arguments, {}});
    if (Result<> deleted = DeleteFile(file); !deleted && deleted.error().code != ENOENT)
        return deleted;
    return {};
}

} // namespace orv
