// The two queues of work on faces: searching pictures, and making the thumbnails of faces that have none.
//
// What waits for a search is marked in the catalog, so it goes on after a restart.
#pragma once

#include "Common/Faces/CFaceDataManager.h"
#include "Common/Threads/CJobBackgroundEngine.h"

struct DirEntryJob {
    DirEntryRefCountPtr entry;
    CFaceDataManager::DetectionJob how{};
    bool readRegions = false; // first takes over the faces that the file names
};
struct CDirEntryJobInfo {
    using Job = DirEntryJob;
    static uint32_t GetKey(const Job& job) { return job.entry->GetUniqueID(); }
};
using CFaceDetectionBackgroundEngine = ORVThread::CJobBackgroundEngine<CDirEntryJobInfo>;

struct CBasicDirEntryJobInfo {
    using Job = DirEntryRefCountPtr;
    static uint32_t GetKey(const Job& job) { return job->GetUniqueID(); }
};
using CFaceThumbGenBackgroundEngine = ORVThread::CJobBackgroundEngine<CBasicDirEntryJobInfo>;
