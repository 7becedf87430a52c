// What the browser and scanner threads post to a frame window. It takes them with
//
//     OnMsg<BrowseCompletedMsg>([this](BrowseCompletedMsg& msg) { ... });
//
// Messages of a cancelled job may still be on their way: compare msg.job with the job that you wait for.
#pragma once

#include "Common/Catalog/Browse/CFolderEnumJob.h"
#include "Common/Catalog/Folders/CFolderWatch.h"

// The first entries of a long listing, in its order, to be shown until the whole arrives.
struct EntriesListedMsg {
    std::shared_ptr<CFolderEnumJob> job;
    CDirRefTable entries;
};

// The listing is complete: job->GetEntries() and job->GetGroups().
struct BrowseCompletedMsg {
    std::shared_ptr<CFolderEnumJob> job;
};

struct ScanProgressMsg {
    std::shared_ptr<CFolderEnumJob> job;
    int done = 0, total = 0;
};

// New facts or a new thumbnail: paint these again.
struct EntriesScannedMsg {
    std::shared_ptr<CFolderEnumJob> job;
    CDirRefTable entries;
    bool haveBetterThumbnails = false; // the values are the same
};

struct ScanCompletedMsg {
    std::shared_ptr<CFolderEnumJob> job;
};

// Files that came or were written after the listing are read now, too.
struct NewFilesScannedMsg {
    CDirRefTable entries;
    QString fault; // a sentence, when not all could be done
};

// Others added, changed, renamed or deleted files in a folder that is shown.
struct FolderChangedMsg {
    FolderChanges changes;
};
