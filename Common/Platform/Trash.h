// What MoveToTrash (Files.h) can't say.
#pragma once

#include "Common/Base/Result.h"

#include <QString>

namespace orv {

// For a file that was put aside before: the trash names it as it was called at its old place, and gives it back there.
Result<> MoveToTrashAs(const QString& path, const QString& oldPlace);

// For a file that is about to be replaced: it stays until then, and the trash has it, too. It is copied only where no
// file can have two names.
Result<> AddToTrash(const QString& path, const QString& oldPlace);

} // namespace orv
