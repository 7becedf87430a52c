// What a colour profile says about itself, for people.
#pragma once

#include <QString>

namespace orv {

// A line each for file, device, description, rendering intent, kind and colour space. Empty for what is no profile.
[[nodiscard]] QString FormatProfileInfo(const QString& path);

} // namespace orv
