// CFolderWatch: tells when other programs add, change, rename or delete files in the folders that are shown.
//
// Changes are gathered for a moment and reported together, on the thread of the listener. Where the system
// can't watch (too many folders, network), the folder is compared now and then instead.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <functional>

struct FolderChanges {
    DirEntryRefCountPtr folder;
    CDirRefTable added;
    CDirRefTable removed;
    CDirRefTable changed;
    struct Rename {
        DirEntryRefCountPtr entry; // carries the new name already
        QString oldName;
    };
    std::vector<Rename> renamed;
    bool folderIsGone = false;
};

class CFolderWatch {
public:
    // The callback comes on a thread of the watch's own; it must not wait.
    using Callback = std::function<void(FolderChanges)>;
    explicit CFolderWatch(Callback callback);
    ~CFolderWatch(); // no callback comes after it

    // Replaces the folders that are watched. The listing is what the caller shows of a folder already.
    void Watch(const CDirRefTable& folders);
    void Suspend(); // nests; what happens meanwhile is reported after Resume
    void Resume();

private:
    class Private;
    std::unique_ptr<Private> m_pPrivate;
};
