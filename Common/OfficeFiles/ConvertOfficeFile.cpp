#include "Common/OfficeFiles/ConvertOfficeFile.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cctype>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>
#include <vector>

namespace fs = std::filesystem;

namespace orv {

namespace {

// A stranger's document runs no programs, and asks nobody for pictures or tables outside of itself.
constexpr const char* s_settings = R"(<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry" xmlns:xs="http://www.w3.org/2001/XMLSchema" xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">
<item oor:path="/org.openoffice.Office.Common/Security/Scripting"><prop oor:name="MacroSecurityLevel" oor:op="fuse"><value>3</value></prop></item>
<item oor:path="/org.openoffice.Office.Common/Security/Scripting"><prop oor:name="DisableMacrosExecution" oor:op="fuse"><value>true</value></prop></item>
<item oor:path="/org.openoffice.Office.Common/Security/Scripting"><prop oor:name="BlockUntrustedRefererLinks" oor:op="fuse"><value>true</value></prop></item>
<item oor:path="/org.openoffice.Office.Writer/Content/Update"><prop oor:name="Link" oor:op="fuse"><value>0</value></prop></item>
<item oor:path="/org.openoffice.Office.Calc/Content/Update"><prop oor:name="Link" oor:op="fuse"><value>2</value></prop></item>
</oor:items>
)";

std::string ToUrl(const std::string& path)
{
    constexpr const char* s_digits = "0123456789ABCDEF";
    std::string url = "file://";
    for (const char c : path)
        if (std::isalnum(static_cast<unsigned char>(c)) || std::string_view("/-_.~").find(c) != std::string_view::npos)
            url += c;
        else
            url = url + '%' + s_digits[static_cast<unsigned char>(c) >> 4] + s_digits[c & 15];
    return url;
}

void WriteSettings(const std::string& profile)
{
    const fs::path file = fs::path(profile) / "user/registrymodifications.xcu";
    std::error_code ignored; // LibreOffice then makes its own
    if (fs::exists(file, ignored))
        return;
    fs::create_directories(file.parent_path(), ignored);
    std::ofstream(file) << s_settings;
}

pid_t Start(const std::string& program, std::vector<std::string> arguments)
{
    std::vector<char*> pointers;
    for (std::string& argument : arguments)
        pointers.push_back(argument.data());
    pointers.push_back(nullptr);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    for (const int descriptor : {STDOUT_FILENO, STDERR_FILENO})
        posix_spawn_file_actions_addopen(&files, descriptor, "/dev/null", O_WRONLY, 0);
    posix_spawnattr_t how;
    posix_spawnattr_init(&how);
    posix_spawnattr_setflags(&how, POSIX_SPAWN_SETPGROUP); // so that its own children end with it
    pid_t process = -1;
    if (posix_spawn(&process, program.c_str(), &files, &how, pointers.data(), environ) != 0)
        process = -1;
    posix_spawnattr_destroy(&how);
    posix_spawn_file_actions_destroy(&files);
    return process;
}

} // namespace

std::string FindOffice()
{
    const char* const path = std::getenv("PATH");
    std::istringstream folders(path ? path : "/usr/bin");
    for (std::string folder; std::getline(folders, folder, ':');)
        if (const std::string program = folder + "/soffice"; access(program.c_str(), X_OK) == 0)
            return program;
    return {};
}

std::string ConvertOfficeFile(const std::string& document, const std::string& extension, const std::string& folder,
    const std::string& profile, const std::function<bool()>& goesOn)
{
    const std::string program = FindOffice();
    if (program.empty())
        return {};
    WriteSettings(profile);
    const pid_t process = Start(program,
        {program, "-env:UserInstallation=" + ToUrl(profile), "--headless", "--norestore", "--convert-to", extension,
            "--outdir", folder, document});
    if (process < 0)
        return {};
    int status = 0;
    while (waitpid(process, &status, WNOHANG) == 0) {
        if (!goesOn()) {
            kill(-process, SIGKILL);
            waitpid(process, &status, 0);
            return {};
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    const fs::path result = fs::path(folder) / fs::path(document).stem().concat('.' + extension);
    std::error_code ignored;
    return fs::exists(result, ignored) ? result.string() : std::string(); // it answers 0 for a failure, too
}

} // namespace orv
