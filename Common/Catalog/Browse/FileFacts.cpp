#include "Common/Catalog/Browse/FileFacts.h"

#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Threads/Parallel.h"

bool LoadFileFacts(const CDirRefTable& entries, const std::stop_token& quit, KnownFacts known)
{
    return orv::ParallelRows(
               entries.GetCount(), 128,
               [&](int first, int end) {
                   for (int i = first; i < end && !quit.stop_requested(); ++i)
                       if (const auto& entry = static_cast<const CDirEntry&>(*entries[i]);
                           known == KnownFacts::AreRenewed || !entry.HasFileInfo())
                           entry.RefreshFileInfo();
               },
               [&](int, int) { return !quit.stop_requested(); })
        && !quit.stop_requested();
}

orv::FileTime GetScanStamp(const IDirEntry& entry)
{
    const orv::FileTime modified = entry.GetModifiedTime(LoadMode::Catalog);
    if (!entry.IsImage() && !entry.IsMedia())
        return modified;
    QStringList sidecars{SidecarPathFor(entry.GetPath())};
    if (entry.IsRaw()) // as some other programs name it
        sidecars << entry.GetPath() + QStringLiteral(".xmp");
    orv::FileTime latest = modified;
    for (const QString& path : sidecars)
        if (const auto sidecar = orv::GetFileInfo(path))
            latest = std::max(latest, sidecar->modified);
    return latest;
}
