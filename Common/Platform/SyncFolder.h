// Waits until the names in a folder are safe on its disk: for those who note elsewhere what they have renamed.
#pragma once

#include "Common/Base/Result.h"

#include <QString>

namespace orv {

Result<> SyncFolder(const QString& path);

// The same for what was written into a file. Only now some drives say that they are full or broken.
Result<> SyncFile(const QString& path);

} // namespace orv
