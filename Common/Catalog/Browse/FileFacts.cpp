#include "Common/Catalog/Browse/FileFacts.h"

#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Threads/Parallel.h"

bool LoadFileFacts(const CDirRefTable& entries, const std::stop_token& quit)
{
    return orv::ParallelRows(
               entries.GetCount(), 128,
               [&](int first, int end) {
                   for (int i = first; i < end && !quit.stop_requested(); ++i)
                       if (const auto& entry = static_cast<const CDirEntry&>(*entries[i]); !entry.HasFileInfo())
                           entry.RefreshFileInfo();
               },
               [&](int, int) { return !quit.stop_requested(); })
        && !quit.stop_requested();
}
