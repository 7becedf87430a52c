#include "Common/Metadata/CKnownFile.h"

#include <mutex>
#include <unordered_set>

namespace {

std::mutex s_lock; // guards the set and what its files know
std::unordered_set<CKnownFile*> s_known;

bool IsSameState(const orv::FileInfo& one, const orv::FileInfo& other)
{
    return one.IsSameFile(other) && one.size == other.size && one.modified == other.modified;
}

} // namespace

CKnownFile::CKnownFile(const orv::FileInfo& info)
    : m_info(info)
{
    const std::lock_guard lock(s_lock);
    s_known.insert(this);
}

CKnownFile::~CKnownFile()
{
    const std::lock_guard lock(s_lock);
    s_known.erase(this);
}

bool CKnownFile::IsStill(const orv::FileInfo& now) const
{
    const std::lock_guard lock(s_lock);
    return m_info.size == now.size && m_info.modified == now.modified;
}

void CKnownFile::OnMetadataWritten(const orv::FileInfo& before, const orv::FileInfo& after)
{
    const std::lock_guard lock(s_lock);
    for (CKnownFile* file : s_known)
        if (IsSameState(file->m_info, before))
            file->m_info = after;
}
