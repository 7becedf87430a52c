#include "Common/Catalog/Model/PictureImport.h"

#include "Common/MetadataBlocks/MetadataBlocks.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"

#include <QProcess>
#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

// Their metadata lies where only a decoder finds it.
TEST(PictureImport, PicturesOfPhonesAndFilmsHaveTheirDate)
{
    const QTemporaryDir folder;
    const QString jpeg = folder.filePath(u"a.jpg"_s), phone = folder.filePath(u"a.heic"_s);
    std::vector<uint8_t> exif;
    const std::string date("2015:01:08 11:35:25", 20);
    ASSERT_TRUE(orv::EditExifBlock(exif, {{0x8769, 36867, 2, 20, {date.begin(), date.end()}}}));
    const auto metadata = std::make_shared<CMetadataList>(std::vector<orv::MetaBlock>{{orv::kExif, exif}});
    QImage picture(64, 64, QImage::Format_RGB888);
    picture.fill(Qt::red);
    ASSERT_EQ(orv::SaveDIB(orv::FromQImage(picture), orv::FormatId("JPG"), jpeg, {}, metadata), 0);
    QProcess::execute(u"heif-enc"_s, {jpeg, u"-o"_s, phone});

    for (const QString& path :
        {jpeg, phone, u"/usr/share/forensics-samples/original-files/movie1/VID_20191220_170832.mp4"_s}) {
        orv::Image image(path);
        const PictureImport import = ImportPicture(path, image, nullptr);
        EXPECT_NE(import.record.EXIFDATE, orv::FileTime::None) << path.toStdString();
        EXPECT_GT(import.record.WIDTH, 0);
    }
}

} // namespace
