// Wallpaper: the picture that the desktop shows behind all windows, set through its portal, else in its own settings.
//
// For workers: the desktop may ask the person, and its settings have programs of their own.
#pragma once

#include "Common/Base/Result.h"

#include <QString>

#include <functional>

namespace orv {

// What is set now, as a text that RestoreWallpaper understands. Empty: this desktop doesn't tell.
[[nodiscard]] QString ReadWallpaper();

// The file must stay where it is, and a desktop may take one of the same name for the same picture. ECANCELED: the
// person declined, or `goesOn` answered false. ENOTSUP: this desktop lets no program do it.
Result<> SetWallpaper(const QString& path, const std::function<bool()>& goesOn);

Result<> RestoreWallpaper(const QString& saved);

} // namespace orv
