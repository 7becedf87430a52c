#include "Common/PImage/PackPng.h"

#include "Common/Threads/Parallel.h"

#include <QDataStream>
#include <QImage>
#include <QIODevice>
#include <QtEndian>

#include <zlib.h>

#include <memory>
#include <new>

namespace orv {

namespace {

constexpr int RowsOfPart = 32;

struct Kind {
    QImage::Format format;
    quint8 bits, colours; // as the file has them
};

Kind KindFor(const QImage& picture)
{
    if (picture.depth() == 64 || picture.format() == QImage::Format_Grayscale16)
        return {QImage::Format_RGBA64, 16, 6};
    if (picture.hasAlphaChannel())
        return {QImage::Format_RGBA8888, 8, 6};
    return picture.isGrayscale() ? Kind{QImage::Format_Grayscale8, 8, 0} : Kind{QImage::Format_RGB888, 8, 2};
}

// Each row as the difference from the one above: in photos that packs best, and hardly anything repeats itself.
QByteArray TakeDifferences(const QImage& picture, QImage::Format format, int first, int end)
{
    const int top = std::max(first - 1, 0);
    const QImage rows = picture.copy(0, top, picture.width(), end - top).convertToFormat(format);
    if (rows.isNull())
        throw std::bad_alloc();
    constexpr char FromAbove = 2;
    const qsizetype length = qsizetype(rows.width()) * rows.depth() / 8;
    const QByteArray nothing(length, 0);
    QByteArray all((end - first) * (length + 1), Qt::Uninitialized);
    char* to = all.data();
    for (int y = first; y < end; ++y, to += length) {
        const uchar* const row = rows.constScanLine(y - top);
        const auto* const above
            = y > 0 ? rows.constScanLine(y - 1 - top) : reinterpret_cast<const uchar*>(nothing.constData());
        *to++ = FromAbove;
        for (qsizetype i = 0; i < length; ++i)
            to[i] = static_cast<char>(row[i] - above[i]);
        if (rows.depth() == 64)
            qToBigEndian<quint16>(to, length / 2, to);
    }
    return all;
}

QByteArray Deflate(const QByteArray& bytes, bool isLast)
{
    z_stream packer{};
    constexpr int WithoutHead = -15, MostMemory = 9;
    if (deflateInit2(&packer, 1, Z_DEFLATED, WithoutHead, MostMemory, Z_RLE) != Z_OK)
        throw std::bad_alloc();
    const std::unique_ptr<z_stream, decltype(&deflateEnd)> end(&packer, &deflateEnd);
    constexpr uLong MarkOfEnd = 16;
    QByteArray packed(
        static_cast<qsizetype>(deflateBound(&packer, static_cast<uLong>(bytes.size())) + MarkOfEnd), Qt::Uninitialized);
    packer.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.constData()));
    packer.avail_in = static_cast<uInt>(bytes.size());
    packer.next_out = reinterpret_cast<Bytef*>(packed.data());
    packer.avail_out = static_cast<uInt>(packed.size());
    deflate(&packer, isLast ? Z_FINISH : Z_SYNC_FLUSH);
    packed.truncate(static_cast<qsizetype>(packer.total_out));
    return packed;
}

template<typename... Values>
QByteArray BigEndian(Values... values)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    (stream << ... << values);
    return bytes;
}

QByteArray MakeChunk(const char* name, const QByteArray& data)
{
    const QByteArray named = name + data;
    const auto sum = crc32(0, reinterpret_cast<const Bytef*>(named.constData()), static_cast<uInt>(named.size()));
    return BigEndian(static_cast<quint32>(data.size())) + named + BigEndian(static_cast<quint32>(sum));
}

struct Part {
    QByteArray chunk;
    uLong sum = 0; // of what is packed in it
    qsizetype size = 0;
};

} // namespace

QByteArray PackPng(const QImage& picture)
{
    if (picture.isNull())
        throw std::bad_alloc();
    const Kind kind = KindFor(picture);
    const int height = picture.height();
    std::vector<Part> parts(static_cast<size_t>((height + RowsOfPart - 1) / RowsOfPart));
    static_cast<void>(ParallelRows(static_cast<int>(parts.size()), 1, [&](int first, int end) {
        for (int i = first; i < end; ++i) {
            const int top = i * RowsOfPart, bottom = std::min(top + RowsOfPart, height);
            const QByteArray bytes = TakeDifferences(picture, kind.format, top, bottom);
            const auto* const summed = reinterpret_cast<const Bytef*>(bytes.constData());
            parts[static_cast<size_t>(i)] = {MakeChunk("IDAT", Deflate(bytes, bottom == height)),
                adler32(1, summed, static_cast<uInt>(bytes.size())), bytes.size()};
        }
    }));

    constexpr quint8 Usual = 0, ByMetre = 1;
    QByteArray file = "\x89PNG\r\n\x1a\n"
        + MakeChunk("IHDR", BigEndian(picture.width(), height, kind.bits, kind.colours, Usual, Usual, Usual))
        + MakeChunk("pHYs", BigEndian(picture.dotsPerMeterX(), picture.dotsPerMeterY(), ByMetre))
        + MakeChunk("IDAT", "\x78\x01"); // the head of the packed data, which may be cut anywhere
    uLong sum = 1;
    for (const Part& part : parts) {
        file += part.chunk;
        sum = adler32_combine(sum, part.sum, part.size);
    }
    return file + MakeChunk("IDAT", BigEndian(static_cast<quint32>(sum))) + MakeChunk("IEND", {});
}

} // namespace orv
