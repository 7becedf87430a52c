// Whether another program still writes a file.
#pragma once

#include <QString>

namespace orv {

// False also where the system can't tell: on a network, or for a file of another user.
[[nodiscard]] bool IsBeingWritten(const QString& path);

} // namespace orv
