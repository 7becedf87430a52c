#include "Products/Mirell/PhonePairing/QrCode.h"

#include <qrencode.h>

#include <memory>

QImage MakeQrCode(const QByteArray& text)
{
    const std::unique_ptr<QRcode, decltype(&QRcode_free)> code(
        QRcode_encodeData(
            static_cast<int>(text.size()), reinterpret_cast<const unsigned char*>(text.constData()), 1, QR_ECLEVEL_H),
        QRcode_free);
    if (!code)
        return {};
    QImage picture(code->width, code->width, QImage::Format_Grayscale8);
    for (int y = 0; y < code->width; ++y)
        for (int x = 0; x < code->width; ++x)
            picture.scanLine(y)[x] = (code->data[y * code->width + x] & 1) ? 0 : 255;
    return picture;
}
