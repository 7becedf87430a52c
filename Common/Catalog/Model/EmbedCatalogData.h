// What people said about a picture goes from the catalog into its file, or into the sidecar of one that is never
// changed, so that it outlives the catalog. A new catalog takes it from there (CCatalogWriter).
//
// These ask the catalog and write files: call them from a worker.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Metadata/CFieldChanges.h"

// Ratings, labels, texts, keywords, categories and collections. Then they wait no more, unless somebody has changed
// them meanwhile. After a failure the file is as it was, and they still wait.
orv::Result<> EmbedCatalogData(const DirEntryRefCountPtr& entry, IfNoRoom ifNoRoom = IfNoRoom::UseSidecar);

// For a file that was made of another, and may have got all of it with the metadata: then nothing waits. The date
// doesn't count; it may be the one that the camera gave.
void EndWaitingIfWritten(const DirEntryRefCountPtr& entry);

struct PendingEntries {
    CDirRefTable ofCatalog, ofFaces; // a picture may be in both
};
// Nothing when the catalog can't be asked. Of the whole catalog: those whose files are there.
[[nodiscard]] std::optional<PendingEntries> FindPendingEntries(
    CDataManager& dataManager, const std::function<bool()>& isCancelled);
[[nodiscard]] std::optional<PendingEntries> FindPendingEntries(CDataManager& dataManager, const CDirRefTable& among);

// The catalog's data waits to be written, or doesn't any more.
bool SetMetadataPending(const CDirRefTable& entries, bool isPending);
