// QR codes, which phones read from the screen.
#pragma once

#include <QImage>

// One pixel for each module, without a margin; null when the text is too long for one.
[[nodiscard]] QImage MakeQrCode(const QByteArray& text);
