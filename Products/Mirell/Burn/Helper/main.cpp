// orv-burn: writes discs and image files. A program of its own, for libisoburn is GPL; it uses nothing else of ours.
//
// It reads one command a line and answers the same way. Words are separated by blanks, and percent-encoded where they
// hold anything else than letters, digits and "-._/:".
//
//     drives                          drive ADDRESS NAME, one for each
//     look ADDRESS                    medium KIND STATE FREE-BYTES WRITTEN-BYTES    STATE: blank appendable closed none
//     target ADDRESS                  a drive, or stdio:FILE
//     list                            entry PATH-ON-DISC MD5, one for each file and folder that the target has; the MD5
//                                     only for files whose checksum is on the disc
//     label TEXT   speed KB/S   leave-open   erase   verify
//     folder PATH-ON-DISC
//     file PATH PATH-ON-DISC
//     write                           step NAME    progress PERCENT    damaged PATH-ON-DISC
//
// Each command ends with "done", or with "failed" and the library's words, and "full" if it was for want of room.
#include <dlfcn.h>
#include <fcntl.h>
#include <libisoburn/xorriso.h>
#include <unistd.h>

#include <algorithm>
#include <clocale>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <iostream>
#include <map>
#include <mutex>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

namespace {

using Words = std::vector<std::string>;

std::string Encode(const std::string& text)
{
    std::string result;
    for (const unsigned char c : text)
        if (std::isalnum(c) || std::strchr("-._/:", c)) {
            result += static_cast<char>(c);
        } else {
            char code[4];
            std::snprintf(code, sizeof code, "%%%02X", c);
            result += code;
        }
    return result;
}

std::string Decode(const std::string& word)
{
    std::string result;
    for (size_t i = 0; i < word.size(); ++i)
        if (word[i] == '%' && i + 2 < word.size()) {
            result += static_cast<char>(std::stoi(word.substr(i + 1, 2), nullptr, 16));
            i += 2;
        } else {
            result += word[i];
        }
    return result;
}

// 'Ann'"'"'s trip', as the library writes it
std::string Unquote(const std::string& text)
{
    std::string result;
    for (size_t from = 0; from < text.size() && (text[from] == '\'' || text[from] == '"');) {
        const size_t end = text.find(text[from], from + 1);
        if (end == text.npos)
            break;
        result += text.substr(from + 1, end - from - 1);
        from = end + 1;
    }
    return result;
}

std::string FromOctal(const std::string& text)
{
    std::string result;
    for (size_t i = 0; i < text.size() && text[i] != '\n'; ++i)
        if (text[i] == '\\' && i + 3 < text.size() && std::isdigit(static_cast<unsigned char>(text[i + 1]))) {
            result += static_cast<char>(std::stoi(text.substr(i + 1, 3), nullptr, 8));
            i += 3;
        } else {
            result += text[i];
        }
    return result;
}

int s_image = -1; // the file that gets a session

std::mutex s_outLock; // of what follows: the library reports on a thread of its own

void Answer(const std::string& line)
{
    const std::lock_guard lock(s_outLock);
    std::cout << line << std::endl; // at once
}

char* Text(const std::string& text) // the library takes char*, and changes nothing
{
    return const_cast<char*>(text.c_str());
}

class CBurner {
public:
    CBurner()
    {
        Xorriso__preset_signal_behavior(1, 0); // a disc that is being written is left in order when we are stopped
        std::string name = "orv-burn";
        if (Xorriso_new(&m_xorriso, Text(name), 0) <= 0 || Xorriso_startup_libraries(m_xorriso, 0) <= 0)
            std::exit(2);
        Xorriso_start_msg_watcher(m_xorriso, &TakeResult, this, &TakeInfo, this, 0);
        Set(Xorriso_option_abort_on, "FATAL");
        Set(Xorriso_option_report_about, "UPDATE");
        Set(Xorriso_option_pacifier, "xorriso");
        Xorriso_option_charset(m_xorriso, Text("UTF-8"), 7);
        Set(Xorriso_option_disk_pattern, "off");
        Set(Xorriso_option_iso_rr_pattern, "off");
        Set(Xorriso_option_compliance, "iso_9660_level=3");
        Set(Xorriso_option_joliet, "on");
        Set(Xorriso_option_rockridge, "on");
        Set(Xorriso_option_md5, "on");
        Set(Xorriso_option_overwrite, "on");
    }
    ~CBurner()
    {
        Xorriso_stop_msg_watcher(m_xorriso, 0);
        Xorriso_destroy(&m_xorriso, 1);
    }

    bool Run(const Words& words);
    std::string GetFailure()
    {
        WaitForMessages();
        const std::lock_guard lock(m_lock);
        return "failed " + Encode(m_lastFault) + (m_isFull ? " full" : "");
    }

private:
    template<class Option>
    bool Set(Option option, const std::string& value)
    {
        return Did(option(m_xorriso, Text(value), 0));
    }

    // Whether the last call did what it should.
    bool Did(int result)
    {
        char severity[80] = "";
        Xorriso_process_msg_queues(m_xorriso, 0);
        Xorriso_get_problem_status(m_xorriso, severity, 0);
        const bool isBad = Xorriso__severity_cmp(severity, Text("SORRY")) >= 0 && *severity;
        Xorriso_set_problem_status(m_xorriso, Text(""), 0);
        return result > 0 && !isBad;
    }

    void WaitForMessages() { Xorriso_peek_outlists(m_xorriso, -1, 5, 4); }
    bool Look(const std::string& address);
    bool List();
    std::vector<std::string> Find(const std::vector<std::string>& how);
    bool Write();
    void MakeFolder(const std::string& path);
    bool Verify();

    static int TakeResult(void* burner, char* text);
    static int TakeInfo(void* burner, char* text);

    XorrisO* m_xorriso = nullptr;
    std::string m_target, m_label, m_speed = "0";
    bool m_leavesOpen = false, m_erases = false, m_verifies = false;
    std::vector<std::pair<std::string, std::string>> m_files; // without a source: a folder

    std::mutex m_lock; // guards what follows
    std::vector<std::string> m_results;
    std::string m_lastFault;
    bool m_isFull = false; // what is said last is only that it was cancelled
    int m_lastPercent = -1;
};

int CBurner::TakeResult(void* burner, char* text)
{
    auto& self = *static_cast<CBurner*>(burner);
    const std::lock_guard lock(self.m_lock);
    self.m_results.emplace_back(text);
    return 1;
}

// "xorriso : UPDATE : Writing:  8192s  25.0%  …", "… : 64 of 500 MB written …", "libburn : FATAL : …"
int CBurner::TakeInfo(void* burner, char* text)
{
    auto& self = *static_cast<CBurner*>(burner);
    std::string line(text);
    while (!line.empty() && std::isspace(static_cast<unsigned char>(line.back())))
        line.pop_back();
    const std::lock_guard lock(self.m_lock);
    if (const size_t update = line.find(": UPDATE :"); update != std::string::npos) {
        double percent = -1;
        if (const size_t sign = line.find('%'); sign != std::string::npos) {
            const size_t begin = line.find_last_not_of("0123456789.", sign - 1) + 1;
            percent = std::atof(line.substr(begin, sign - begin).c_str());
        }
        double done = 0, total = 0;
        if (std::sscanf(line.c_str() + update + 10, " %lf of %lf", &done, &total) == 2 && total > 0)
            percent = done * 100 / total;
        if (const int whole = static_cast<int>(percent); percent >= 0 && whole != self.m_lastPercent) {
            self.m_lastPercent = whole;
            Answer("progress " + std::to_string(std::clamp(whole, 0, 100)));
        }
        return 1;
    }
    for (const char* const severity : {": SORRY :", ": MISHAP :", ": FAILURE :", ": FATAL :", ": ABORT :"})
        if (const size_t at = line.find(severity); at != std::string::npos)
            self.m_lastFault = line.substr(at + std::strlen(severity) + 1);
    for (const char* const reason : {"exceeds free space on media", "No space left on device"})
        self.m_isFull |= line.find(reason) != std::string::npos;
    return 1;
}

bool CBurner::Look(const std::string& address)
{
    if (!Did(Xorriso_option_dev(m_xorriso, Text(address), 2)))
        return false;
    Xorriso_option_tell_media_space(m_xorriso, 0);
    WaitForMessages();
    std::string kind = "none", state = "none";
    double free = 0, written = 0;
    const std::lock_guard lock(m_lock);
    for (const std::string& line : m_results) {
        const auto after = [&](const char* prefix) -> std::string {
            if (line.compare(0, std::strlen(prefix), prefix) != 0)
                return {};
            std::string rest = line.substr(std::strlen(prefix));
            rest.erase(rest.find_last_not_of(" \n\r") + 1);
            return rest;
        };
        if (const std::string text = after("Media current: "); !text.empty())
            kind = text;
        if (const std::string text = after("Media status : "); !text.empty())
            state = text.find("blank") != text.npos    ? "blank"
                : text.find("appendable") != text.npos ? "appendable"
                : text.find("closed") != text.npos     ? "closed"
                                                       : "none";
        if (const std::string text = after("Media space  : "); !text.empty())
            free = std::atof(text.c_str()) * 2048;
        int sessions = 0;
        double blocks = 0;
        if (std::sscanf(line.c_str(), "Media summary: %d session%*[s,] %lf data blocks", &sessions, &blocks) == 2)
            written = blocks * 2048;
    }
    std::ostringstream answer;
    answer << "medium " << Encode(kind) << ' ' << state << ' ' << static_cast<long long>(free) << ' '
           << static_cast<long long>(written);
    Answer(answer.str());
    return true;
}

// A line for each thing on the disc, or what is done with each.
std::vector<std::string> CBurner::Find(const std::vector<std::string>& how)
{
    WaitForMessages();
    {
        const std::lock_guard lock(m_lock);
        m_results.clear();
    }
    std::vector<std::string> words{"orv-burn", "/"};
    words.insert(words.end(), how.begin(), how.end());
    words.emplace_back("--");
    std::vector<char*> arguments;
    for (std::string& word : words)
        arguments.push_back(word.data());
    int index = 1;
    Did(Xorriso_option_find(m_xorriso, static_cast<int>(words.size()), arguments.data(), &index, 0));
    WaitForMessages();
    const std::lock_guard lock(m_lock);
    return std::exchange(m_results, {});
}

bool CBurner::List()
{
    if (!Did(Xorriso_option_dev(m_xorriso, Text(m_target), 3)))
        return false;
    std::map<std::string, std::string> sums;
    for (const std::string& line : Find({"-exec", "get_md5"})) // 0cc175b9…  /Ann\047s\040trip/a.jpg
        if (const size_t path = line.find("  /"); path != line.npos)
            sums[FromOctal(line.substr(path + 2))] = line.substr(0, path);
    for (const std::string& line : Find({"-exec", "echo"}))
        if (const std::string path = Unquote(line); path.size() > 1)
            Answer("entry " + Encode(path) + ' ' + sums[path]);
    return true;
}

void CBurner::MakeFolder(const std::string& path)
{
    std::vector<std::string> words{"orv-burn", path};
    char* arguments[] = {words[0].data(), words[1].data()};
    int index = 1;
    Did(Xorriso_option_mkdiri(m_xorriso, 2, arguments, &index, 0)); // one of an earlier session may have the name
}

bool CBurner::Write()
{
    Answer("step prepare");
    if (!Did(Xorriso_option_dev(m_xorriso, Text(m_target), 3)))
        return false;
    if (m_erases && !Set(Xorriso_option_blank, "as_needed"))
        return false;
    for (const auto& [source, target] : m_files) {
        if (source.empty())
            MakeFolder(target);
        else if (!Did(Xorriso_option_map(m_xorriso, Text(source), Text(target), 1 | 2 | 32)))
            return false;
    }
    if (std::any_of(m_files.begin(), m_files.end(), [](const auto& file) { return !file.first.empty(); })) {
        Find({"-exec", "chmod", "a+r"}); // a private picture on a disc that was given away is meant to be seen
        Find({"-type", "d", "-exec", "chmod", "a+rx"});
    } // else it would be a session with nothing new
    if (!m_label.empty())
        Set(Xorriso_option_volid, m_label);
    Set(Xorriso_option_speed, m_speed);
    Set(Xorriso_option_close, m_leavesOpen ? "off" : "on");
    if (const std::string file = "stdio:"; m_target.compare(0, file.size(), file) == 0)
        s_image = open(m_target.c_str() + file.size(), O_RDWR | O_CLOEXEC); // before: else it may hear of no fault
    Answer("step write");
    if (!Did(Xorriso_option_commit(m_xorriso, 0)))
        return false;
    return !m_verifies || Verify();
}

// Against the checksums that were made while writing.
bool CBurner::Verify()
{
    Answer("step verify");
    {
        const std::lock_guard lock(m_lock);
        m_results.clear();
        m_lastPercent = -1;
    }
    std::vector<std::string> words{"orv-burn", "FAILURE", "/", "--"};
    char* arguments[] = {words[0].data(), words[1].data(), words[2].data(), words[3].data()};
    int index = 1;
    const bool checked = Did(Xorriso_option_check_md5(m_xorriso, 4, arguments, &index, 8));
    WaitForMessages();
    bool isWhole = checked;
    const std::lock_guard lock(m_lock);
    const std::string mark = "MD5 MISMATCH: ";
    for (std::string line : m_results)
        if (line.compare(0, mark.size(), mark) == 0) {
            line.erase(line.find_last_not_of("\n\r") + 1);
            std::string path = line.substr(mark.size());
            if (path.size() > 2 && path.front() == '\'')
                path = path.substr(1, path.size() - 2);
            Answer("damaged " + Encode(path));
            isWhole = false;
        }
    return isWhole;
}

bool CBurner::Run(const Words& words)
{
    {
        const std::lock_guard lock(m_lock);
        m_results.clear();
        m_lastFault.clear();
        m_isFull = false;
    }
    const std::string& command = words[0];
    const auto word = [&](size_t i) { return i < words.size() ? words[i] : std::string(); };
    if (command == "drives") {
        Xorriso_option_devices(m_xorriso, 0);
        Did(1); // none is no failure
        WaitForMessages();
        const std::lock_guard lock(m_lock);
        for (const std::string& line : m_results) { // 0  -dev '/dev/sr0' rwrw-- :  'TSSTcorp' 'CDDVDW SH-S223B'
            std::vector<std::string> quoted;
            for (size_t from = line.find('\''); from != line.npos; from = line.find('\'', from + 1)) {
                const size_t end = line.find('\'', from + 1);
                if (end == line.npos)
                    break;
                quoted.push_back(line.substr(from + 1, end - from - 1));
                from = end;
            }
            if (line.find("-dev") != line.npos && quoted.size() >= 3)
                Answer("drive " + Encode(quoted[0]) + ' ' + Encode(quoted[1] + ' ' + quoted[2]));
        }
        return true;
    }
    if (command == "look")
        return Look(word(1));
    if (command == "list")
        return List();
    if (command == "write")
        return Write();
    if (command == "target")
        m_target = word(1);
    else if (command == "label")
        m_label = word(1);
    else if (command == "speed")
        m_speed = word(1) + "k";
    else if (command == "leave-open")
        m_leavesOpen = true;
    else if (command == "erase")
        m_erases = true;
    else if (command == "verify")
        m_verifies = true;
    else if (command == "folder")
        m_files.emplace_back(std::string(), word(1));
    else if (command == "file")
        m_files.emplace_back(word(1), word(2));
    else
        return false;
    return true;
}

} // namespace

// A session is added behind the others, and last of all the beginning of the image gets the new list of files, by this
// function of libburn. Nothing checks before whether the disk has taken the files, and one that is full may say so
// late: whoever were killed then would leave a list of missing files. So this one stands in for it.
extern "C" int burn_random_access_write(struct burn_drive* drive, off_t start, char* data, off_t size, int flags)
{
    static const auto write
        = reinterpret_cast<decltype(&burn_random_access_write)>(dlsym(RTLD_NEXT, "burn_random_access_write"));
    return write && (s_image < 0 || fsync(s_image) == 0) ? write(drive, start, data, size, flags) : 0;
}

int main()
{
    std::setlocale(LC_CTYPE, "C.UTF-8");
    CBurner burner;
    for (std::string line; std::getline(std::cin, line);) {
        std::istringstream text(line);
        Words words;
        for (std::string word; text >> word;)
            words.push_back(Decode(word));
        if (words.empty())
            continue;
        const bool done = burner.Run(words);
        Answer(done ? "done" : burner.GetFailure());
    }
    return 0;
}
