// What the catalog remembers of a file's search for faces, and which files are searched at all.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

// Pictures in ordinary folders, as their names tell; no file is opened. A link isn't one: ask its target.
[[nodiscard]] bool CanDetectFaces(const IDirEntry& entry);

// Those that weren't searched yet; on request also those that were written since. Few questions for many files.
[[nodiscard]] CDirRefTable FindUnsearched(CDataManager& dataManager, const CDirRefTable& files, bool changedToo);
[[nodiscard]] bool IsFaceDetectionUpToDate(const DirEntryRefCountPtr& entry, bool changedToo);

// False when the catalog didn't take it.
bool SetSearched(
    const DirEntryRefCountPtr& entry, orv::FileTime stamp);    // of GetScanStamp; None: never. It waits no more
bool SetQueued(const DirEntryRefCountPtr& entry, bool queued); // goes on after a restart
// Likewise for many, of which the catalog has to know already. `again`: also when they were searched before.
bool AskForSearch(CDataManager& dataManager, const CDirRefTable& entries, bool again);
bool SetFacesPending(
    const DirEntryRefCountPtr& entry, bool pending = true); // the file says something else of its faces

// Names stand in these files that people didn't want to have in the catalog.
[[nodiscard]] CDirRefTable FindWithNamesLeft(CDataManager& dataManager, const CDirRefTable& files);
[[nodiscard]] bool AreNamesLeft(const DirEntryRefCountPtr& entry);
bool SetNamesLeft(const DirEntryRefCountPtr& entry, bool left);

[[nodiscard]] DirEntryRefCountPtr FindEntryOfAsset(CDataManager& dataManager, int64_t assetID); // empty: unknown
