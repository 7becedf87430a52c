// CFolderWatch: tells when files in some folders are added, changed, renamed or deleted, by whatever program.
//
// What happens within a moment is reported together, on the watch's own thread. Folders that the system can't watch
// (too many, or on a network) are looked at every few seconds instead.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <functional>

struct FolderChanges {
    DirEntryRefCountPtr folder;
    CDirRefTable added;
    CDirRefTable removed; // also those that were moved to another folder
    CDirRefTable changed;
    CDirRefTable renamed;   // carry their new names already
    CDirRefTable exchanged; // of these: others had the names, so the catalog may still take them for those
    bool isGone = false;    // the folder itself
    bool lookAgain = false; // something happened, but not what: list the folder and compare

    [[nodiscard]] bool IsEmpty() const
    {
        return added.IsEmpty() && removed.IsEmpty() && changed.IsEmpty() && renamed.IsEmpty() && !isGone && !lookAgain;
    }
};

class CFolderWatch {
public:
    // Must not wait for a window.
    using Callback = std::function<void(FolderChanges)>;
    CFolderWatch(CDataManager& dataManager, Callback callback);
    ~CFolderWatch(); // no callback comes after it
    // Ends it, too. True when a silent disk holds it, perhaps in the callback: then all that this uses has to stay.
    [[nodiscard]] bool IsHeldAtEnd();

    void Watch(const CDirRefTable& folders);     // instead of those before
    void WatchSoon(CDirRefTable folders);        // the same for a window: the watch's thread asks the disk
    bool Add(const DirEntryRefCountPtr& folder); // false: it is watched already
    void Remove(const DirEntryRefCountPtr& folder);
    // Something in the watched folder waits for drives that are silent now.
    void LookAgainOnceAnswered(const DirEntryRefCountPtr& folder, const QStringList& places);

private:
    class Private;
    std::unique_ptr<Private> m_pPrivate;
};
