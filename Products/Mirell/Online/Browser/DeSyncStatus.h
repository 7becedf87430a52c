// Whether a folder is kept the same here and online, and what else there is to say about an item of the online storage.
//
// User-interface thread only; nothing waits.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

#include <QString>

enum class DeSyncStatus {
    Unknown,  // nobody is signed in
    No,       // neither it nor a folder above it
    Itself,   // it is one of a pair
    Inside,   // a folder above it is
    NotPlain, // a folder that can't take part: in an archive, on a camera
};

[[nodiscard]] DeSyncStatus GetDeSyncStatus(const DirEntryRefCountPtr& entry); // here or online

// "Public", "Uploading"; empty when there is nothing special.
[[nodiscard]] QString DescribeOnlineItem(const DirEntryRefCountPtr& entry);
[[nodiscard]] const char* GetOnlineFolderIcon(const DirEntryRefCountPtr& folder); // null: that of any folder
