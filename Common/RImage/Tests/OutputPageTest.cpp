#include "Common/RImage/OutputPage.h"

#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"

#include <QColorSpace>

#include <gmock/gmock.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

QImage Output(const QString& path, const OutputPageOrder& order)
{
    Image image(path);
    const Result<CDIBPtr> pixels = MakeOutputPage(image, order);
    return pixels ? ToQImage(*pixels) : QImage();
}

TEST(OutputPage, IsOnWhiteAndFitsWithoutBeingEnlarged)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.png"_s);
    QImage picture(80, 40, QImage::Format_ARGB32);
    picture.fill(Qt::transparent);
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 40; ++x)
            picture.setPixel(x, y, qRgba(200, 0, 0, 255));
    ASSERT_TRUE(picture.save(path));

    const QImage output = Output(path, {.box = {400, 400}});
    ASSERT_EQ(output.size(), QSize(80, 40));
    EXPECT_EQ(output.pixel(10, 10), qRgb(200, 0, 0));
    EXPECT_EQ(output.pixel(70, 10), qRgb(255, 255, 255));
    EXPECT_EQ(Output(path, {.box = {0, 10}}).size(), QSize(20, 10));
    EXPECT_EQ(Output(path, {.box = {33, 33}}).size(), QSize(33, 17)); // as wide as people asked for
}

TEST(OutputPage, HasTheColoursOfTheProfileThatIsNamed)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.png"_s);
    QImage picture(8, 8, QImage::Format_RGB32);
    picture.fill(QColor(60, 200, 40));
    ASSERT_TRUE(picture.save(path));
    const Result<QByteArray> wide = ReadWholeFile(GetColorProfilePath(u"AdobeRGB1998.icc"_s));
    ASSERT_TRUE(wide);

    picture.setColorSpace(QColorSpace::SRgb);
    const QColor expected = picture.convertedToColorSpace(QColorSpace::fromIccProfile(*wide)).pixelColor(1, 1);
    const QColor got = Output(path, {.profile = *wide}).pixelColor(1, 1);
    EXPECT_NEAR(got.red(), expected.red(), 1);
    EXPECT_NEAR(got.green(), expected.green(), 1);
    EXPECT_NEAR(got.blue(), expected.blue(), 1);

    Image image(path);
    EXPECT_FALSE(MakeOutputPage(image, {.profile = "no profile at all"})); // and not the wrong colours
}

TEST(OutputPage, IsSavedWithoutWhatThePictureSaidOfItsColours)
{
    const QTemporaryDir folder;
    const QString camera = folder.filePath(u"camera.jpg"_s), copy = folder.filePath(u"copy.jpg"_s);
    ExifMetadata exif; // names another profile, as cameras do
    SetColourSpace(exif, false);
    exif.Add(ExifMetadataItem::Text(InteropTagBase + 1, u"R03"_s));
    exif.Add(ExifMetadataItem::Text(271, u"Kestrel"_s));
    ASSERT_EQ(SaveDIB(FromQImage(QImage(8, 8, QImage::Format_RGB888)), FormatId("JPG"), camera, {},
                  BuildMetadataList(nullptr, {.exif = &exif})),
        PlugInOk);
    Image image(camera);
    ASSERT_FALSE(image.GetColorProfile().isEmpty());
    const Result<CDIBPtr> pixels = MakeOutputPage(image);
    ASSERT_TRUE(pixels);
    ASSERT_EQ(SaveDIB(*pixels, FormatId("JPG"), copy, {}, GetOutputMetadata(image)), PlugInOk);
    Image saved(copy);
    EXPECT_EQ(saved.GetColorProfile(), QByteArray());
    EXPECT_EQ(saved.GetExifMetadata().GetText(271), u"Kestrel");
}

TEST(OutputPage, FramesAreNoPages)
{
    const QTemporaryDir folder;
    const CDIBPtr pixels = FromQImage(QImage(8, 8, QImage::Format_RGB888));
    for (const auto& [format, name, count] :
        {std::tuple(FormatId("TIFF"), u"a.tif"_s, 2), std::tuple(FormatId("GIF"), u"a.gif"_s, 1)}) {
        ImageSaver saver;
        ASSERT_EQ(saver.Open(format, folder.filePath(name)), PlugInOk);
        for (int page = 0; page < 2; ++page)
            ASSERT_EQ(saver.WritePage({.pixels = pixels}), PlugInOk);
        ASSERT_EQ(saver.Close(), PlugInOk);
        Image image(folder.filePath(name));
        EXPECT_EQ(image.GetPageCount(), 2);
        EXPECT_EQ(CountOutputPages(image), count);
    }
}

TEST(OutputPage, SaysWhyThereIsNone)
{
    Image image(u"/nowhere/a.jpg"_s);
    const Result<CDIBPtr> pixels = MakeOutputPage(image);
    ASSERT_FALSE(pixels);
    EXPECT_FALSE(pixels.error().message.empty());
}

} // namespace
