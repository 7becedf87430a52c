#include "Common/PlugIns/CFaultMemory.h"

#include <sys/stat.h>

namespace orv {

CFaultMemory::FileKey::FileKey(int descriptor)
{
    struct stat info { };
    if (descriptor >= 0 && fstat(descriptor, &info) == 0)
        value = {info.st_dev, info.st_ino, info.st_size, info.st_mtim.tv_sec * 1'000'000'000 + info.st_mtim.tv_nsec};
}

bool CFaultMemory::IsKnown(const FileKey& file) const
{
    const std::lock_guard guard(m_lock);
    return m_files.contains(file.value);
}

bool CFaultMemory::Remember(const FileKey& file, const PlugIn* plugIn)
{
    const std::lock_guard guard(m_lock);
    if (file.value == FileKey(-1).value || !m_files.insert(file.value).second || !plugIn)
        return false;
    auto& times = m_times[plugIn];
    const auto now = Clock::now();
    std::erase_if(times, [&](Clock::time_point time) { return now - time > std::chrono::minutes(1); });
    times.push_back(now);
    return times.size() >= 5;
}

} // namespace orv
