// News for every window that browses, of whatever group. User-interface thread only.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Utils/Observable.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <functional>

// What belongs to no window and keeps entries: it hears of them before the windows do.
class CNewsListener : public IBrowserNews {
public:
    CNewsListener(const CNewsListener&) = delete;
    CNewsListener& operator=(const CNewsListener&) = delete;

protected:
    CNewsListener();
    ~CNewsListener();
};
void ForEachNewsListener(const std::function<void(IBrowserNews&)>& call);

// The catalog has changed, by whatever window or program.
struct DatabaseAssetUpdatedUT : orv::UpdateType {
    explicit DatabaseAssetUpdatedUT(uint32_t changes)
        : UpdateType(orv::Notification::DatabaseAssetUpdated)
        , changes(changes)
    {
    }

    uint32_t changes; // bits of CatalogChange
};

// The search pane of the window is to show these words.
struct SimpleSearchUT : orv::UpdateType {
    explicit SimpleSearchUT(QString text)
        : UpdateType(orv::Notification::SimpleSearch)
        , text(std::move(text))
    {
    }

    QString text;
};

// In pictures that were written. Known ones aren't looked for again: the pixels are the same, or they were turned, too.
enum class FacesThere { MayBeElsewhere, AreKnown };

// What a job has done to files.
struct FileChanges {
    CDirRefTable changed = {}, added = {}, deleted = {};
    std::vector<std::pair<DirEntryRefCountPtr, DirEntryRefCountPtr>> swapped = {}; // old, and what takes its place
    bool hasNewCategories = false;
    FacesThere faces = FacesThere::MayBeElsewhere; // in the changed ones
};
// Only tells. In a Manage window, IManageHost's one also looks after selection and catalog.
void BroadcastFileChanges(const FileChanges& changes);

// These files were written. A window that shows what the catalog found watches no folder that would tell it.
void BroadcastDirEntriesReplaced(const CDirRefTable& entries, FacesThere faces = FacesThere::MayBeElsewhere);
