#include "Common/Metadata/FileMetadata.h"

#include "Common/Metadata/MetadataValue.h"
#include "Common/Metadata/XmpPacket.h"

#include <QBuffer>
#include <QImage>
#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

std::vector<uint8_t> MakePicture(const char* format)
{
    QImage image(40, 30, QImage::Format_RGB32);
    image.fill(Qt::blue);
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, format);
    return {bytes.begin(), bytes.end()};
}

// Writes the blocks into a new picture of the folder.
QString SavePicture(const QTemporaryDir& folder, const char* format, const std::vector<orv::MetaBlock>& blocks)
{
    const std::vector<uint8_t> picture = MakePicture(format);
    std::vector<uint8_t> result;
    const orv::ByteSource source{[&](uint64_t offset, void* to, uint64_t count) {
                                     count = std::min<uint64_t>(count, picture.size() - offset);
                                     std::copy_n(picture.begin() + ptrdiff_t(offset), count, static_cast<uint8_t*>(to));
                                     return static_cast<int64_t>(count);
                                 },
        picture.size()};
    const orv::ByteSink sink{[&](uint64_t offset, const void* from, uint64_t count) {
        result.resize(std::max<size_t>(result.size(), offset + count));
        std::copy_n(static_cast<const uint8_t*>(from), count, result.begin() + ptrdiff_t(offset));
        return static_cast<int64_t>(count);
    }};
    EXPECT_EQ(orv::WriteMetaBlocks(source, sink, blocks, 1U << orv::kExif | 1U << orv::kXmp), orv::MetaResult::Ok);
    const QString path = folder.filePath(u"picture."_s + QLatin1StringView(format));
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(reinterpret_cast<const char*>(result.data()), static_cast<qint64>(result.size()));
    return path;
}

orv::MetaBlock MakeExif()
{
    const auto text = [](uint16_t tag, const std::string& value) {
        return orv::ExifEdit{
            0, tag, 2, static_cast<uint32_t>(value.size() + 1), {value.c_str(), value.c_str() + value.size() + 1}};
    };
    orv::ExifEdit taken = text(36867, "2023:07:14 21:05:09");
    taken.directory = 0x8769;
    orv::MetaBlock block{orv::kExif, {}};
    EXPECT_TRUE(
        orv::EditExifBlock(block.bytes, {text(271, "Maker"), text(272, "Model 5"), {0, 274, 3, 1, {6, 0}}, taken}));
    return block;
}

orv::MetaBlock MakePacket()
{
    XmpPacket packet;
    packet.SetText(XmpPacket::Own, "rating", u"4"_s);
    packet.SetText(XmpPacket::Own, "caption", u"Über den See"_s);
    packet.SetTexts(XmpPacket::Own, "keywords", {u"lake"_s, u"summer, late"_s}, XmpPacket::ListKind::Unordered);
    packet.SetText(XmpPacket::Own, "categories", uR"(Places:Bern\, old town,Events)"_s);
    const QByteArray bytes = packet.Serialize();
    return {orv::kXmp, {bytes.begin(), bytes.end()}};
}

TEST(FileMetadata, TellsInOneCallWhatAListShows)
{
    const QTemporaryDir folder;
    for (const char* format : {"jpg", "png"}) {
        SCOPED_TRACE(format);
        const auto summary = ReadPictureSummary(SavePicture(folder, format, {MakeExif(), MakePacket()}));
        ASSERT_TRUE(summary);
        EXPECT_EQ(summary->width, 40);
        EXPECT_EQ(summary->height, 30);
        EXPECT_EQ(summary->orientation, 6);
        EXPECT_EQ(summary->dateTaken, ParseMetadataDate(u"2023-07-14T21:05:09"));
        EXPECT_EQ(summary->cameraModel, u"Model 5"_s);
        EXPECT_EQ(summary->rating, 4);
        EXPECT_EQ(summary->caption, u"Über den See"_s);
        EXPECT_EQ(summary->keywords, QStringList({u"lake"_s, u"summer, late"_s}));
        EXPECT_EQ(summary->categories, QStringList({uR"(Places:Bern\, old town)"_s, u"Events"_s}));
        EXPECT_FALSE(summary->place);
    }
    EXPECT_FALSE(ReadPictureSummary(folder.filePath(u"missing.jpg"_s)));
}

} // namespace
