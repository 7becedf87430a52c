#include "Products/Mirell/CreationWizards/SlideShow/SlideSounds.h"

#include "Common/Platform/CFileToTempFileManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

using namespace orv;

namespace {

// The running helper and what it says, line by line. Names reach it as the bytes that they are.
class CMixer {
public:
    explicit CMixer(std::vector<std::string> arguments)
    {
        int ends[2];
        if (pipe2(ends, O_CLOEXEC) != 0)
            return;
        posix_spawn_file_actions_t files;
        posix_spawn_file_actions_init(&files);
        posix_spawn_file_actions_adddup2(&files, ends[1], STDOUT_FILENO);
        posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
        const std::string program = ToFileBytes(GetProgramFolder()) + "/orv-mixer";
        arguments.insert(arguments.begin(), program);
        std::vector<char*> pointers;
        for (std::string& argument : arguments)
            pointers.push_back(argument.data());
        pointers.push_back(nullptr);
        if (posix_spawn(&m_process, program.c_str(), &files, nullptr, pointers.data(), environ) != 0)
            m_process = 0;
        posix_spawn_file_actions_destroy(&files);
        close(ends[1]);
        m_output = fdopen(ends[0], "r");
    }
    ~CMixer()
    {
        if (m_output)
            fclose(m_output);
        if (m_process > 0) {
            kill(m_process, SIGKILL);
            waitpid(m_process, nullptr, 0);
        }
    }
    CMixer(const CMixer&) = delete;
    CMixer& operator=(const CMixer&) = delete;

    bool ReadNumber(int& number) const { return m_output && fscanf(m_output, "%d", &number) == 1; }
    bool EndsWell()
    {
        int status = -1;
        const pid_t process = std::exchange(m_process, 0);
        return process > 0 && waitpid(process, &status, 0) == process && status == 0;
    }

private:
    pid_t m_process = 0;
    FILE* m_output = nullptr;
};

void AddFiles(const QStringList& files, std::vector<std::string>& arguments)
{
    for (const QString& file : files)
        arguments.push_back(ToFileBytes(CFileToTempFileManager::Get().GetFile(file).value_or(file)));
}

} // namespace

std::vector<int> GetSoundDurations(const QStringList& files)
{
    std::vector<int> lengths(size_t(files.size()), -1);
    std::vector<std::string> arguments{"length"};
    AddFiles(files, arguments);
    const CMixer mixer(std::move(arguments));
    for (int& length : lengths)
        if (!mixer.ReadNumber(length))
            break;
    return lengths;
}

bool MixSounds(const SoundMix& mix, const QString& target, const std::function<bool(double)>& progress)
{
    std::vector<std::string> arguments{
        "mix", ToFileBytes(target), std::to_string(mix.endMs), std::to_string(int(mix.fades))};
    AddFiles(mix.files, arguments);
    {
        CMixer mixer(std::move(arguments));
        bool goesOn = true;
        for (int done = 0; goesOn && mixer.ReadNumber(done);)
            goesOn = progress(done / 1000.0);
        if (goesOn && mixer.EndsWell())
            return true;
    }
    (void)DeleteFile(target);
    return false;
}
