#include "Common/PImage/ToQImage.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Pixels/RowFormats.h"

#include <cstring>

namespace orv {

namespace {

QImage::Format QImageFormat(const CDIB& dib)
{
    switch (dib.GetPixelFormat()) {
    case FormatBGR24:
        return QImage::Format_BGR888;
    case FormatBGRA32:
        return QImage::Format_ARGB32;
    case FormatRGBA64:
        return QImage::Format_RGBA64;
    case FormatGray16:
        return QImage::Format_Grayscale16;
    case FormatRGB555:
        return QImage::Format_RGB555;
    case FormatGray1:
    case FormatPalette1:
        return QImage::Format_Mono;
    case FormatGray8:
    case FormatPalette8:
        return QImage::Format_Indexed8;
    default:
        return QImage::Format_Invalid; // 4 bits
    }
}

QList<QRgb> ColorTable(const CDIB& dib)
{
    QList<QRgb> colors;
    for (int i = 0; i < dib.GetColorCount(); ++i) {
        const ColorQuad color = dib.GetColorTable()[i];
        colors.append(qRgb(color.red, color.green, color.blue));
    }
    return colors;
}

// QImage has no format with 4 bits a pixel.
QImage Expand4BitRows(const CDIB& dib)
{
    QImage image(dib.GetSize(), QImage::Format_Indexed8);
    for (int y = 0; y < image.height(); ++y) {
        const uint8_t* from = dib.GetScanLine(image.height() - 1 - y);
        uchar* to = image.scanLine(y);
        for (int x = 0; x < image.width(); ++x)
            to[x] = x % 2 ? from[x / 2] & 15 : from[x / 2] >> 4;
    }
    image.setColorTable(ColorTable(dib));
    return image;
}

} // namespace

QImage WrapAsQImage(const CDIBPtr& dib)
{
    const auto format = dib.IsEmpty() ? QImage::Format_Invalid : QImageFormat(*dib);
    if (format == QImage::Format_Invalid)
        return {};

    auto* const handle = new CDIBPtr(dib);
    QImage image(
        dib->GetBits(), dib->GetWidth(), dib->GetHeight(), qsizetype(dib->GetStride()), format,
        [](void* kept) { delete static_cast<CDIBPtr*>(kept); }, handle);
    image.setColorTable(ColorTable(*dib));
    return image;
}

QImage ToQImage(const CDIBPtr& dib)
{
    if (!dib.IsEmpty() && dib->GetBitCount() == 4)
        return Expand4BitRows(*dib);
    const QImage onItsHead = WrapAsQImage(dib); // has a name: Qt crashes when it turns a temporary one without memory
    return onItsHead.mirrored(false, true);     // a copy, row by row
}

CDIBPtr FromQImage(const QImage& image)
{
    if (image.isNull())
        return {};

    QImage::Format format = QImage::Format_BGR888;
    int bits = 24;
    const bool deep
        = image.depth() == 64 || image.format() == QImage::Format_RGB30 || image.format() == QImage::Format_BGR30;
    if (image.format() == QImage::Format_Grayscale16)
        format = image.format(), bits = 16;
    else if (deep)
        format = QImage::Format_RGBA64, bits = 64;
    else if (image.hasAlphaChannel())
        format = QImage::Format_ARGB32, bits = 32;
    else if (image.format() == QImage::Format_Grayscale8 || image.format() == QImage::Format_Indexed8)
        format = image.format(), bits = 8;

    std::vector<ColorQuad> colors;
    for (const QRgb color : image.colorTable())
        colors.push_back({uint8_t(qBlue(color)), uint8_t(qGreen(color)), uint8_t(qRed(color)), 0});
    const bool palette = bits == 8 && !colors.empty();
    CDIBPtr dib = CDIBFactory::GetInstance()->GetDIB(image.width(), image.height(), bits,
        palette ? int(colors.size()) : 0, palette ? colors.data() : nullptr, nullptr, bits == 16);
    if (dib.IsEmpty())
        return {};

    const bool isPadded = image.format() == QImage::Format_RGB32; // the usual case, and slow in Qt
    const QImage source = isPadded ? image : image.convertToFormat(format);
    const size_t bytes = std::min(dib->GetStride(), size_t(source.bytesPerLine()));
    for (int y = 0; y < source.height(); ++y) {
        uint8_t* to = dib->GetScanLine(source.height() - 1 - y);
        if (isPadded)
            BgraToBgr(source.constScanLine(y), to, source.width());
        else
            std::memcpy(to, source.constScanLine(y), bytes);
    }
    dib->SetResolution(image.dotsPerMeterX(), image.dotsPerMeterY());
    return dib;
}

QImage DitherFor(const QScreen& screen, const QImage& image)
{
    return screen.depth() != 16 || image.hasAlphaChannel()
        ? image
        : image.convertToFormat(QImage::Format_RGB16, Qt::PreferDither);
}

} // namespace orv
