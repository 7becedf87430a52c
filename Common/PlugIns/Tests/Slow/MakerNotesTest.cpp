#include "Common/Metadata/MakerNotes.h"

#include "Common/Metadata/FieldValues.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/PlugIns/MakerNoteModule.h"

#include <QImage>
#include <QProcess>
#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

QString TextOf(const std::vector<MetadataValue>& values, METADATA_TAG tag)
{
    QString text;
    for (const MetadataValue& value : values)
        if (value.GetTag() == tag)
            (void)value.FormatForDisplay(text);
    return text;
}

// exiv2 writes the notes that cameras write.
TEST(MakerNotes, TellValuesAndLensesOfEachMaker)
{
    orv::UseMakerNoteModule();
    struct {
        const char* make;
        const char* setting;
        METADATA_TAG field;
        const char* shown;
    } const cases[] = {
        {"Canon", "Exif.CanonCs.Macro 1", 202, "On"},
        {"Canon", "Exif.CanonCs.LensType 9999", MDSF_EXIF_LENSMODEL, ""}, // nobody knows this number
        {"NIKON CORPORATION", "Exif.Nikon3.ISOSpeed 0 400", MDSF_EXIF_ISOSPEEDRATINGS, "ISO 400"},
        {"SONY", "Exif.Sony1.ColorTemperature 5000", 389, "5000"},
        {"OLYMPUS OPTICAL CO.,LTD", "Exif.Olympus.Macro 1", 240, "On"},
        {"PENTAX Corporation", "Exif.Pentax.LensType 4 1", MDSF_EXIF_LENSMODEL, "smc PENTAX-FA SOFT 28mm F2.8"},
        {"Panasonic", "Exif.Panasonic.LensType LUMIX G", MDSF_EXIF_LENSMODEL, "LUMIX G"},
        {"FUJIFILM", "Exif.Fujifilm.Sharpness 3", 272, "Normal"},
    };
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.jpg"_s);
    for (const auto& [make, setting, field, shown] : cases) {
        SCOPED_TRACE(setting);
        QImage image(8, 8, QImage::Format_RGB32);
        image.fill(Qt::red);
        ASSERT_TRUE(image.save(path));
        ASSERT_EQ(QProcess::execute(u"exiv2"_s,
                      {u"-Mset Exif.Image.Make "_s + QString::fromLatin1(make), u"-Mset Exif.Image.Model X1"_s,
                          u"-Mset "_s + QString::fromLatin1(setting), path}),
            0);
        const auto list = ReadFileMetadata(path);
        ASSERT_TRUE(list);
        EXPECT_EQ(TextOf(ReadFieldValues((*list)->Split(), **list), field), QString::fromLatin1(shown));
    }
}

TEST(MakerNotes, NonsenseGivesNothing)
{
    orv::UseMakerNoteModule();
    for (const uint32_t makerId : {0U, 8U, 1U << 31 | 900U, 0x7FFFFFFFU})
        for (const char* make : {"Canon", "NIKON", "EPSON", ""}) {
            const MakerNote note{
                QByteArray("EPSON\0\1\0\xFF\xFF\xFF\xFF\xFF\xFF", 14), makerId, QString::fromLatin1(make), {}};
            EXPECT_TRUE(DecodeMakerNote(note).empty());
        }
}

} // namespace
