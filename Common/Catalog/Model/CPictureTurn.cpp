#include "Common/Catalog/Model/CPictureTurn.h"

#include <condition_variable>
#include <mutex>
#include <thread>
#include <unordered_map>

namespace {

std::mutex s_lock; // guards the two below
std::condition_variable s_ended;
std::unordered_map<const IDirEntry*, std::thread::id> s_inWork; // null: all
int s_wantAll = 0;                                              // who wants or has them: no other begins

DirEntryRefCountPtr FindPicture(const DirEntryRefCountPtr& entry)
{
    if (!entry || (entry->IsFolder() && !entry->IsLink()))
        return {};
    const DirEntryRefCountPtr target = entry->GetLinkTarget();
    return target ? target : entry;
}

bool MayBegin(const DirEntryRefCountPtr& picture) // under the lock
{
    return picture ? s_wantAll == 0 && !s_inWork.contains(picture.Get()) : s_inWork.empty();
}

} // namespace

CPictureTurn::CPictureTurn(const DirEntryRefCountPtr& entry)
    : m_picture(FindPicture(entry))
{
    std::unique_lock lock(s_lock);
    s_wantAll += !m_picture;
    s_ended.wait(lock, [this] { return MayBegin(m_picture); });
    s_inWork.emplace(m_picture.Get(), std::this_thread::get_id());
}

CPictureTurn::CPictureTurn()
    : CPictureTurn(nullptr)
{
}

CPictureTurn::~CPictureTurn()
{
    const std::lock_guard lock(s_lock);
    s_wantAll -= !m_picture;
    s_inWork.erase(m_picture.Get());
    s_ended.notify_all();
}

bool CPictureTurn::IsFree(const DirEntryRefCountPtr& entry)
{
    const DirEntryRefCountPtr picture = FindPicture(entry);
    const std::lock_guard lock(s_lock);
    return MayBegin(picture);
}

CPictureTurn::CMoment::CMoment(const DirEntryRefCountPtr& entry)
    : m_picture(FindPicture(entry))
{
    if (!m_picture)
        return;
    const std::lock_guard lock(s_lock); // who has all only brings them elsewhere, for which there is CScanPause
    const auto [turn, isNew] = s_inWork.try_emplace(m_picture.Get(), std::this_thread::get_id());
    m_isOwn = isNew;
    m_isFree = turn->second == std::this_thread::get_id();
}

CPictureTurn::CMoment::~CMoment()
{
    if (!m_isOwn)
        return;
    const std::lock_guard lock(s_lock);
    s_inWork.erase(m_picture.Get());
    s_ended.notify_all();
}
