// Looks at many files at once: sizes, times, permissions.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

enum class KnownFacts { AreKept, AreRenewed };
// False when the token asked to stop.
bool LoadFileFacts(const CDirRefTable& entries, const std::stop_token& quit, KnownFacts known = KnownFacts::AreKept);

// What a record keeps to tell whether its file has changed: the file's time, or that of a camera file's sidecar when
// it is later.
[[nodiscard]] orv::FileTime GetScanStamp(const IDirEntry& entry);
