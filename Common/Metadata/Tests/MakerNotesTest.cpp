#include "Common/Metadata/MakerNotes.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(MakerNotes, AreFoundInWhatDngFilesKeepToThemselves)
{
    constexpr uint32_t BigEndian = 1U << 31;
    const QByteArray note(30, 'n');
    const auto withSize = [&](const char* order) {
        return QByteArray("Adobe\0MakN\0\0\0\x24", 14) + order + QByteArray("\0\0\x10\0", 4) + note
            + QByteArray(20, 'x');
    };
    const std::tuple<QByteArray, QByteArray, uint32_t> cases[] = {
        {withSize("MM"), note, 0x1000 | BigEndian},
        {withSize("II"), note, 0x1000},
        {QByteArray("PENTAX \0", 8) + "MM" + note, QByteArray("PENTAX \0", 8) + "MM" + note, BigEndian},
        {QByteArray("SAMSUNG\0", 8) + "II" + note, QByteArray("PENTAX \0", 8) + "II" + note, 0},
        {"Adobe" + note, {}, 0},
    };
    for (const auto& [data, expected, id] : cases) {
        ExifMetadata exif;
        ExifMetadataItem item(50740, TiffType::Undefined);
        item.bytes = data;
        exif.Add(std::move(item));
        const auto found = FindMakerNote(exif, CMetadataList());
        EXPECT_EQ(found ? found->bytes : QByteArray(), expected) << data.constData();
        EXPECT_EQ(found ? found->makerId : 0, id) << data.constData();
    }
}
