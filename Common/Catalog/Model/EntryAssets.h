// What the helpers of categories, keywords and collections have in common: which catalog records stand behind entries.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Records/CDBSearchCriteria.h"

#include <functional>
#include <stop_token>

struct CatalogedEntries {
    CDirRefTable entries;
    CDBIDVector ids;      // in the same order
    bool areWhole = true; // false: the catalog didn't tell of all
};

// Only those that the catalog has already.
[[nodiscard]] CatalogedEntries FindAssets(const CDirRefTable& entries);

// Before files are copied, moved, deleted or written anew: others may have renamed or exchanged them since the last
// scan, and what was said about them must go along. Afterwards nothing would tell whose it is.
void FollowOthers(const CDirRefTable& files);

// Changes what the assets belong to. When the request answers true, the entries' records follow, windows are told, and
// the new state waits to be written into the files.
using AssignmentRequest = std::function<bool(const CDBIDVector& assetIDs)>;
bool ChangeAssignments(CDataManager& dataManager, const CatalogedEntries& assets, const AssignmentRequest& request);

// The same for entries that the catalog may not have yet: it gets them, but for those that are kept out of it. False
// also when the token asked to stop.
bool AddAssignments(CDataManager& dataManager, const CDirRefTable& entries, const std::stop_token& quit,
    const AssignmentRequest& request);

// Renames, moves, copies, merges or deletes a keyword, category or collection: the same for the pictures that the
// criteria find before the request.
bool ChangeTree(CDataManager& dataManager, CDBSearchCriteria members, const std::function<bool()>& request);
