// Looks at many files at once: sizes, times, permissions.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

// Those that are known are left alone. False when the token asked to stop.
bool LoadFileFacts(const CDirRefTable& entries, const std::stop_token& quit);
