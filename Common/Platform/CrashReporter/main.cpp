// orv-crash-report: writes down where the threads of a crashed program stand. Started by that program's signal
// handler (Common/Platform/CrashReports.cpp), which waits for it.
//
//     orv-crash-report FOLDER PRODUCT VERSION PROCESS THREAD SIGNAL ADDRESS [FRAME...]     numbers in hexadecimal
#include <cxxabi.h>
#include <elfutils/libdwfl.h>
#include <fmt/chrono.h>
#include <fmt/format.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

namespace {

constexpr int s_mostFrames = 200; // of a thread; an endless recursion shows itself sooner

struct Crash {
    std::string folder, product, version;
    pid_t process = 0, thread = 0;
    int signal = 0;
    uint64_t address = 0;
    std::vector<uint64_t> frames; // as the crashed thread saw them itself
};

uint64_t ReadNumber(const char* text)
{
    return std::strtoull(text, nullptr, 16);
}

std::string Demangle(const char* name)
{
    int status = 0;
    const std::unique_ptr<char, decltype(&free)> plain(abi::__cxa_demangle(name, nullptr, nullptr, &status), free);
    return plain ? plain.get() : name;
}

class CReport {
public:
    explicit CReport(const Crash& crash)
        : m_crash(crash)
        , m_modules(dwfl_begin(&s_callbacks))
    {
        dwfl_linux_proc_report(m_modules, crash.process);
        dwfl_report_end(m_modules, nullptr, nullptr);
    }
    ~CReport() { dwfl_end(m_modules); }
    CReport(const CReport&) = delete;
    CReport& operator=(const CReport&) = delete;

    std::string Write()
    {
        WriteHeader();
        if (dwfl_linux_proc_attach(m_modules, m_crash.process, false) == 0)
            dwfl_getthreads(m_modules, OnThread, this);
        if (!m_sawCrashed) { // the system lets nobody look
            m_text += fmt::format("\nThread {:d} (crashed), as it saw itself:\n", m_crash.thread);
            for (const uint64_t frame : m_crash.frames)
                WriteFrame(frame - (frame == m_crash.frames.front() ? 0 : 1)); // the call stands before its return
        }
        m_text += "\nModules:\n";
        dwfl_getmodules(m_modules, OnModule, this, 0);
        return m_text;
    }

private:
    void WriteHeader()
    {
        utsname system = {};
        uname(&system);
        m_text = fmt::format("{} {}\n{:%Y-%m-%d %H:%M:%S}\n{} {} {}\nEnded by signal {:d} ({}), address {:#x}\n",
            m_crash.product, m_crash.version, fmt::localtime(std::time(nullptr)), system.sysname, system.release,
            system.machine, m_crash.signal, strsignal(m_crash.signal), m_crash.address);
    }

    void WriteFrame(uint64_t address)
    {
        m_text += fmt::format("  {:#014x}", address);
        if (Dwfl_Module* module = dwfl_addrmodule(m_modules, address)) {
            const char* file = dwfl_module_info(module, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
            const char* name = dwfl_module_addrname(module, address);
            m_text += "  " + (name ? Demangle(name) : std::string("?"));
            int line = 0;
            Dwfl_Line* source = dwfl_module_getsrc(module, address);
            if (const char* path = source ? dwfl_lineinfo(source, nullptr, &line, nullptr, nullptr, nullptr) : nullptr)
                m_text += fmt::format("  {}:{}", path, line);
            else if (file)
                m_text += fmt::format("  [{}]", std::filesystem::path(file).filename().string());
        }
        m_text += '\n';
    }

    static int OnThread(Dwfl_Thread* thread, void* report)
    {
        auto& self = *static_cast<CReport*>(report);
        const pid_t id = dwfl_thread_tid(thread);
        const bool isCrashed = id == self.m_crash.thread;
        const size_t before = self.m_text.size();
        self.m_text += fmt::format("\nThread {:d}{}:\n", id, isCrashed ? " (crashed)" : "");
        self.m_frames = 0;
        dwfl_thread_getframes(thread, OnFrame, report); // one that can't be followed to its end shows its beginning
        if (self.m_frames == 0)
            self.m_text.resize(before);
        self.m_sawCrashed |= isCrashed && self.m_frames > 0;
        return DWARF_CB_OK;
    }

    static int OnFrame(Dwfl_Frame* frame, void* report)
    {
        auto& self = *static_cast<CReport*>(report);
        Dwarf_Addr address = 0;
        bool isCurrent = false; // else a return address: the call stands before it
        if (!dwfl_frame_pc(frame, &address, &isCurrent))
            return DWARF_CB_ABORT;
        self.WriteFrame(address - (isCurrent ? 0 : 1));
        return ++self.m_frames < s_mostFrames ? DWARF_CB_OK : DWARF_CB_ABORT;
    }

    static int OnModule(Dwfl_Module* module, void**, const char* name, Dwarf_Addr start, void* report)
    {
        Dwarf_Addr end = 0;
        dwfl_module_info(module, nullptr, nullptr, &end, nullptr, nullptr, nullptr, nullptr);
        static_cast<CReport*>(report)->m_text += fmt::format("  {:#014x} {:#014x}  {}\n", start, end, name);
        return DWARF_CB_OK;
    }

    static constexpr Dwfl_Callbacks s_callbacks{
        dwfl_linux_proc_find_elf, dwfl_standard_find_debuginfo, nullptr, nullptr};

    const Crash& m_crash;
    Dwfl* m_modules;
    std::string m_text;
    int m_frames = 0;
    bool m_sawCrashed = false;
};

std::string FileNameOf(const Crash& crash)
{
    return fmt::format("{}/{}_{}_{:%Y-%m-%d_%H-%M-%S}_{}_{}.dmp", crash.folder, crash.product, crash.version,
        fmt::localtime(std::time(nullptr)), crash.process, crash.thread);
}

} // namespace

int main(int argc, char** argv)
{
    if (argc < 8) {
        fmt::print(stderr, "orv-crash-report is started by a program that crashes\n");
        return 2;
    }
    sigset_t none; // the handler's signals are blocked here too
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    alarm(20);                   // the crashed program waits
    unsetenv("DEBUGINFOD_URLS"); // no questions to the network

    Crash crash{argv[1], argv[2], argv[3], static_cast<pid_t>(ReadNumber(argv[4])),
        static_cast<pid_t>(ReadNumber(argv[5])), static_cast<int>(ReadNumber(argv[6])), ReadNumber(argv[7]), {}};
    for (int i = 8; i < argc; ++i)
        crash.frames.push_back(ReadNumber(argv[i]));
    const std::string text = CReport(crash).Write();

    std::error_code error;
    std::filesystem::create_directories(crash.folder, error);
    const std::string name = FileNameOf(crash);
    FILE* file = fopen(name.c_str(), "we");
    const bool written = file && fwrite(text.data(), 1, text.size(), file) == text.size();
    if (!file || fclose(file) != 0 || !written) {
        fmt::print(stderr, "{}: {}\n{}", name, strerror(errno), text);
        return 1;
    }
    return 0;
}
