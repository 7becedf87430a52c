// Tells which curve makes one picture of another, for people who want to copy a look.
#pragma once

#include "Common/Base/Result.h"
#include "Common/PImage/CDIB.h"
#include "Common/Threads/Parallel.h"

#include <QString>

namespace orv {

// One line for each brightness of `from`, 0 to 254: the mean brightness of those pixels in `to`. Both have 24 bits and
// one size, else it fails with EINVAL; with ECANCELED when stopped. The file is replaced whole.
[[nodiscard]] Result<> WriteToneCurveFile(
    const CDIB& from, const CDIB& to, const QString& path, const Progress& progress = {});

} // namespace orv
