#pragma once

#include <QString>

namespace orv {

// The mount point that the path's own name leads to. No disk is asked, so links to other ones aren't seen.
[[nodiscard]] QString FindMountPointByName(const QString& path);

} // namespace orv
