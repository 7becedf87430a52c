#include "Products/Mirell/Properties/PictureDensity.h"

#include "Common/Platform/Files.h"

#include <QFile>
#include <QtEndian>

namespace {

constexpr double MetresPerInch = 0.0254;

// In a chunk before the pixels; a colour profile may stand before it.
PictureDensity ReadPng(QFile& file)
{
    constexpr qint64 AroundData = 12; // length, name and check sum
    for (qint64 at = 8; file.seek(at);) {
        const QByteArray chunk = file.read(17);
        if (chunk.size() < 17 || chunk.sliced(4, 4) == "IDAT")
            break;
        if (chunk.sliced(4, 4) == "pHYs" && chunk[16] == 1)
            return {qFromBigEndian<quint32>(chunk.data() + 8) * MetresPerInch,
                qFromBigEndian<quint32>(chunk.data() + 12) * MetresPerInch};
        at += AroundData + qFromBigEndian<quint32>(chunk.data());
    }
    return {};
}

} // namespace

PictureDensity ReadPictureDensity(const QString& path)
{
    const auto file = orv::OpenFile(path);
    const QByteArray head = file ? (*file)->read(46) : QByteArray();
    if (head.size() < 46)
        return {};
    if (head.startsWith("\x89PNG"))
        return ReadPng(**file);
    if (head.startsWith("BM") && qFromLittleEndian<quint32>(head.data() + 14) >= 40)
        return {qFromLittleEndian<quint32>(head.data() + 38) * MetresPerInch,
            qFromLittleEndian<quint32>(head.data() + 42) * MetresPerInch};
    if (head.startsWith("\xFF\xD8\xFF\xE0") && head.sliced(6, 4) == "JFIF") {
        const double scale = head[13] == 1 ? 1 : head[13] == 2 ? 2.54 : 0; // else only the shape of a pixel
        return {qFromBigEndian<quint16>(head.data() + 14) * scale, qFromBigEndian<quint16>(head.data() + 16) * scale};
    }
    return {};
}
