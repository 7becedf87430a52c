// PackPng: a picture as a PNG file in memory, for programs that wait for it.
#pragma once

#include <QByteArray>

class QImage;

namespace orv {

// On all processors, and so several times as fast as Qt, for a file that is hardly larger. Throws std::bad_alloc.
[[nodiscard]] QByteArray PackPng(const QImage& picture);

} // namespace orv
