// Waits until the names in a folder are safe on its disk: for those who note elsewhere what they have renamed.
#pragma once

#include "Common/Base/Result.h"

#include <QString>

namespace orv {

Result<> SyncFolder(const QString& path);

} // namespace orv
