// The colour profile of a screen, as the desktop has set it.
#pragma once

#include <QByteArray>
#include <QString>

namespace orv {

// `screenName`: QScreen::name(). Empty when there is none: the screen then counts as sRGB. Asks other programs, which
// may take a moment: call it on a worker thread.
[[nodiscard]] QByteArray GetDeviceColorProfile(const QString& screenName);

} // namespace orv
