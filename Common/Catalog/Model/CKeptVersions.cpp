#include "Common/Catalog/Model/CKeptVersions.h"

#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Trash.h"
#include "Common/Platform/Volumes.h"

#include <algorithm>

namespace {

uint64_t GetSize(const QString& path)
{
    const auto file = orv::GetFileInfo(path);
    return file ? file->size : 0;
}

} // namespace

orv::Result<> CKeptVersions::KeepOriginal(const QString& path)
{
    const uint64_t size = GetSize(path);
    m_replacedBytes += size;
    const auto hasOriginal = [&] { return KeepsOriginals() && COriginalsController::HasOriginal(path); };
    if (!hasOriginal())
        return m_originals.KeepOriginal(path);
    // That has read the whole folder of originals, which others would do again before they come to the same.
    if (!COriginalsController::IsOriginalCertain(path))
        return hasOriginal() && KeepInTrash(path) ? orv::Result<>() : m_originals.KeepOriginal(path);
    // A run writes several files at a time, and by detours.
    const uint64_t unfinished = m_allBytes > 0 ? 32 * size : size;
    if (const auto disk = orv::GetDiskSpace(path); disk && disk->free >= unfinished + EstimateRest())
        static_cast<void>(orv::AddToTrash(orv::GetRealPath(path).value_or(path), path));
    return {};
}

void CKeptVersions::OnReplaced(const QString& path)
{
    m_writtenBytes += GetSize(path);
    m_originals.OnReplaced(path);
}

// Each may need room for its original, and for a new file that is as much larger as those before.
uint64_t CKeptVersions::EstimateRest() const
{
    const uint64_t replaced = m_replacedBytes, left = m_allBytes > replaced ? m_allBytes - replaced : 0;
    return left + uint64_t(double(left) * std::max(1.0, double(m_writtenBytes) / std::max(1.0, double(replaced))));
}
