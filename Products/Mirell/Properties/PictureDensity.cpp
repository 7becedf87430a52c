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

// In a list of settings behind the colour table, in 65536ths.
PictureDensity ReadPsd(QFile& file)
{
    const auto number = [&file](qint64 at) {
        const QByteArray bytes = file.seek(at) ? file.read(4) : QByteArray();
        return bytes.size() == 4 ? qFromBigEndian<quint32>(bytes.data()) : 0;
    };
    constexpr quint32 Mark = 0x3842494D; // "8BIM"
    for (qint64 at = 34 + qint64(number(26)); number(at) == Mark;) {
        const qint64 name = ((number(at + 6) >> 24) + 2) / 2 * 2, body = at + 10 + name;
        if (number(at + 4) >> 16 == 1005)
            return {number(body) / 65536.0, number(body + 8) / 65536.0};
        at = body + (qint64(number(at + 6 + name)) + 1) / 2 * 2;
    }
    return {};
}

PictureDensity ReadAsStored(const QString& path)
{
    const auto file = orv::OpenFile(path);
    const QByteArray head = file ? (*file)->read(46) : QByteArray();
    if (head.size() < 46)
        return {};
    if (head.startsWith("\x89PNG"))
        return ReadPng(**file);
    if (head.startsWith("8BPS"))
        return ReadPsd(**file);
    if (head.startsWith("BM") && qFromLittleEndian<quint32>(head.data() + 14) >= 40)
        return {qFromLittleEndian<quint32>(head.data() + 38) * MetresPerInch,
            qFromLittleEndian<quint32>(head.data() + 42) * MetresPerInch};
    if (head.startsWith("\xFF\xD8\xFF\xE0") && head.sliced(6, 4) == "JFIF") {
        const double scale = head[13] == 1 ? 1 : head[13] == 2 ? 2.54 : 0; // else only the shape of a pixel
        return {qFromBigEndian<quint16>(head.data() + 14) * scale, qFromBigEndian<quint16>(head.data() + 16) * scale};
    }
    return {};
}

} // namespace

PictureDensity ReadPictureDensity(const QString& path)
{
    const PictureDensity density = ReadAsStored(path);
    const auto isSensible = [](double dots) { return dots >= 1 && dots < 65535; }; // numbers below 0 look huge
    return isSensible(density.x) && isSensible(density.y) ? density : PictureDensity();
}
