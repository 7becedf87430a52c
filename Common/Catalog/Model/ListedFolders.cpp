#include "Common/Catalog/Model/ListedFolders.h"

CDirRefTable FindFolders(const CGroupTable& listing)
{
    const CDirRefTable viewable = listing.GetViewableEntries(); // in the same order
    CDirRefTable folders;
    auto next = viewable.begin();
    for (const DirEntryRefCountPtr& entry : listing.GetUniqueEntries())
        if (next != viewable.end() && entry == *next)
            ++next;
        else if (entry->IsFolder())
            folders.Add(entry);
    return folders;
}
