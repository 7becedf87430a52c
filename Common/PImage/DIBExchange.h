// Pixel buffers as bytes: for other programs, and for files of our own.
#pragma once

#include "Common/PImage/CDIBPtr.h"

#include <QByteArray>

class QIODevice;

namespace orv {

// A device-independent bitmap without a file header, as clipboards and scanners exchange it: 24 bits, or up to 8 with
// their colours; other formats are brought there. Empty without memory, and for bytes that are no such bitmap.
[[nodiscard]] QByteArray PackDIB(const CDIBPtr& dib);
[[nodiscard]] CDIBPtr UnpackDIB(QByteArrayView bytes);

// Pixels of 8 bits (greys) to 64 bits as they are. Layer files hold them one after the other.
bool WriteDIB(const CDIBPtr& dib, QIODevice& to);
[[nodiscard]] CDIBPtr ReadDIB(QIODevice& from);

} // namespace orv
