#include "Common/Catalog/Browse/CScanPause.h"

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Utils/PathUtils.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>

namespace {

std::mutex s_lock; // guards what follows
std::condition_variable_any s_ended;
std::vector<const CScanPause::Paths*> s_pauses; // what each changes
std::vector<const CScanPause::Paths*> s_begun;  // those that no longer wait for steps to end
int s_steps = 0;
std::chrono::steady_clock::time_point s_lastEnd;

bool Changes(const CScanPause::Paths& changed, QString path)
{
    if (changed.isEmpty() || changed.contains(orv::SetTrailingSlash(orv::GetParentPath(path), orv::Slash::Add)))
        return true;
    while (!path.isEmpty() && !changed.contains(path))
        path = orv::GetParentPath(path);
    return !path.isEmpty();
}

} // namespace

CScanPause::CScanPause(Paths changed)
    : m_changed(std::move(changed))
{
    std::unique_lock lock(s_lock);
    s_pauses.push_back(&m_changed);
    s_ended.wait(lock, [] { return s_steps == 0; });
    s_begun.push_back(&m_changed);
}

CScanPause::~CScanPause()
{
    const std::lock_guard lock(s_lock);
    std::erase(s_pauses, &m_changed);
    std::erase(s_begun, &m_changed);
    s_lastEnd = std::chrono::steady_clock::now();
    s_ended.notify_all();
}

bool CScanPause::IsAnySince(std::chrono::steady_clock::time_point time)
{
    const std::lock_guard lock(s_lock);
    return !s_pauses.empty() || s_lastEnd >= time;
}

bool CScanPause::WaitUntilOver(const std::stop_token& quit)
{
    std::unique_lock lock(s_lock);
    return s_ended.wait(lock, quit, [] { return s_pauses.empty(); }) && !quit.stop_requested();
}

CScanPause::CStep::CStep(const std::stop_token& quit, const IDirEntry* file)
    : m_isTaken([&] {
        const auto holds = [path = file ? file->GetPath() : QString()](
                               const Paths* changed) { return path.isEmpty() || Changes(*changed, path); };
        std::unique_lock lock(s_lock);
        const bool goesOn
            = s_ended.wait(lock, quit, [&] { return std::ranges::none_of(s_pauses, holds); }) && !quit.stop_requested();
        s_steps += goesOn;
        return goesOn;
    }())
{
}

CScanPause::CStep::CStep()
    : m_isTaken([] {
        const std::lock_guard lock(s_lock);
        const bool goesOn = s_pauses.empty();
        s_steps += goesOn;
        return goesOn;
    }())
{
}

CScanPause::CStep::CStep(CDirRefTable& files)
    : m_isTaken([&] {
        const std::lock_guard lock(s_lock);
        for (const Paths* const changed : s_begun) // others may be waiting for a longer step of this very thread
            files.RemoveIf([&](const DirEntryRefCountPtr& file) { return Changes(*changed, file->GetPath()); });
        s_steps += !files.IsEmpty();
        return !files.IsEmpty();
    }())
{
}

CScanPause::CStep::~CStep()
{
    const std::lock_guard lock(s_lock);
    s_steps -= m_isTaken;
    s_ended.notify_all();
}
