#include "Common/Codecs/Documents/ConvertedDocuments.h"

#include "Common/OfficeFiles/ConvertOfficeFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace orv {

namespace {

constexpr uint64_t s_largestDocument = 256 << 20;
constexpr size_t s_keptDocuments = 20;
constexpr uint64_t s_roomForWork = 64 << 20;
constexpr auto s_patience = 110s; // the program gives a helper two minutes for a document

// Nobody else's: in the folder that the system makes for the person and empties at logout.
fs::path PrivateFolder()
{
    const char* const runtime = std::getenv("XDG_RUNTIME_DIR");
    const fs::path folder = runtime && *runtime
        ? fs::path(runtime) / "orv-documents"
        : fs::temp_directory_path() / ("orv-documents-" + std::to_string(getuid()));
    fs::create_directory(folder);
    fs::permissions(folder, fs::perms::owner_all);
    return folder; // both throw where it is somebody else's
}

std::vector<uint8_t> ReadFile(const fs::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Waits for the first of these files that nobody else holds, until `goesOn` answers false.
class CFirstFree {
public:
    CFirstFree(const std::vector<fs::path>& files, const std::function<bool()>& goesOn)
    {
        for (; goesOn(); std::this_thread::sleep_for(50ms))
            for (const fs::path& file : files) {
                m_lock = open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
                if (m_lock >= 0 && flock(m_lock, LOCK_EX | LOCK_NB) == 0) {
                    m_path = file;
                    return;
                }
                Release();
            }
    }
    ~CFirstFree() { Release(); }
    CFirstFree(const CFirstFree&) = delete;
    CFirstFree& operator=(const CFirstFree&) = delete;

    [[nodiscard]] const fs::path& Path() const { return m_path; } // empty: none became free in time

private:
    void Release()
    {
        if (m_lock >= 0)
            close(m_lock);
        m_lock = -1;
    }

    int m_lock = -1;
    fs::path m_path;
};

void DropOldest(const fs::path& folder)
{
    std::vector<std::pair<fs::file_time_type, fs::path>> kept;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder))
        if (entry.path().extension() == ".pdf")
            kept.emplace_back(entry.last_write_time(), entry.path());
    std::ranges::sort(kept, std::greater());
    std::error_code ignored; // another helper was quicker
    for (size_t i = s_keptDocuments; i < kept.size(); ++i) {
        fs::remove(kept[i].second, ignored);
        for (const char* const lock : {".lock", ".scan"})
            fs::remove(kept[i].second.replace_extension(lock), ignored);
    }
}

// LibreOffice's settings, of which each conversion needs its own: as many as there are processors.
std::vector<fs::path> ListProfiles(const fs::path& folder)
{
    std::vector<fs::path> locks;
    for (unsigned i = 0; i < std::max(1U, std::thread::hardware_concurrency()); ++i)
        locks.push_back(folder / ("profile" + std::to_string(i) + ".lock"));
    return locks;
}

} // namespace

std::vector<uint8_t> ReadAsPdf(const CInput& document)
{
    const std::vector<uint8_t> bytes = document.Read(0, document.Size(), s_largestDocument);
    if (bytes.empty() || FindOffice().empty())
        return {};
    const auto end = std::chrono::steady_clock::now() + s_patience;
    const auto goesOn = [end] { return std::chrono::steady_clock::now() < end; };
    const fs::path folder = PrivateFolder();
    const XXH128_hash_t hash = XXH3_128bits(bytes.data(), bytes.size());
    const fs::path kept = folder / (std::to_string(hash.high64) + '-' + std::to_string(hash.low64) + ".pdf");
    // Thumbnail and view often ask at the same time. Nobody waits for a scan in the background, which takes its time.
    const bool isInBackground = getpriority(PRIO_PROCESS, 0) > 0;
    const CFirstFree alone({fs::path(kept).replace_extension(isInBackground ? ".scan" : ".lock")}, goesOn);
    if (fs::exists(kept)) {
        fs::last_write_time(kept, fs::file_time_type::clock::now());
        return ReadFile(kept);
    }

    const CFirstFree lock(ListProfiles(folder), goesOn);
    if (alone.Path().empty() || lock.Path().empty())
        return {};
    const fs::path profile = fs::path(lock.Path()).replace_extension(), work = profile.string() + ".work";
    fs::remove_all(work); // what a killed helper left there
    fs::create_directory(work);
    const fs::path copy = work / ("document" + fs::path(document.Name()).extension().string());
    std::ofstream file(copy, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    file.close();
    if (!file) { // no room: half of it would become a document of its own
        fs::remove_all(work);
        return {};
    }
    const std::string pdf = ConvertOfficeFile(copy.string(), "pdf", work.string(), profile.string(),
        [&] { return goesOn() && !fs::exists(kept); }); // a helper in the foreground may have been quicker
    if (!pdf.empty())
        fs::rename(pdf, kept);
    else if (goesOn() && !fs::exists(kept) && fs::space(folder).available > s_roomForWork) // else that may be why
        std::ofstream{kept}; // empty: it can't be read, and needn't be tried again
    fs::remove_all(work);
    DropOldest(folder);
    return fs::exists(kept) ? ReadFile(kept) : std::vector<uint8_t>();
}

} // namespace orv
