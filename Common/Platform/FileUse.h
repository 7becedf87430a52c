// Whether somebody on this computer still writes a file.
#pragma once

#include <QString>

#include <optional>

namespace orv {

// Empty where the system can't tell: on most networks, and for a file of another user.
[[nodiscard]] std::optional<bool> IsBeingWritten(const QString& path);

} // namespace orv
