// Small pictures of all formats that hold metadata.
#pragma once

#include "Common/MetadataBlocks/MetadataBlocks.h"

#include <QBuffer>
#include <QDir>
#include <QImage>

#include <gmock/gmock.h>

// Two bytes by two: what a format needs at least.
inline QByteArray MakeSample(const QString& format)
{
    if (format == u"webp")
        return QByteArray::fromHex("524946461a000000574542505650384c0d0000002f00000010071011118888fe0700");
    if (format == u"tif") {
        const auto number = [](uint16_t tag, uint8_t value) { return orv::ExifEdit{0, tag, 3, 1, {value, 0}}; };
        std::vector<uint8_t> block;
        EXPECT_TRUE(orv::EditExifBlock(block,
            {number(256, 2), number(257, 2), number(258, 8), number(259, 1), number(262, 1), number(273, 0),
                number(277, 1), number(278, 2), number(279, 4)}));
        return {reinterpret_cast<const char*>(block.data()), static_cast<qsizetype>(block.size())};
    }
    QImage image(40, 30, QImage::Format_RGB32);
    image.fill(Qt::blue);
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, format.toLatin1().constData());
    return bytes;
}

inline QString SaveSample(const QDir& folder, const QString& format)
{
    QFile file(folder.filePath(QStringLiteral("sample.") + format));
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(MakeSample(format));
    return file.fileName();
}
