#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/MetadataBlocks/DngOpcodes.h"
#include "Common/PImage/Develop/Raw/RAWRenderSettings.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/Private/WriteDng.h"
#include "Common/RImage/SaveImageAs.h"

#include <QProcess>
#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// The sensor saw red, the previews are blue; the camera was held upright.
class CameraFiles : public testing::Test {
protected:
    QString Make(const QString& name, const QString& kind = u"dng"_s, const QString& previews = u"xc:blue"_s)
    {
        const QString path = m_folder.filePath(name);
        EXPECT_EQ(QProcess::execute(u"../../../tools/make-camera-file"_s,
                      {u"xc:#c03030"_s, path, u"--size=1200x800"_s, u"--orientation=6"_s, u"--kind="_s + kind,
                          u"--previews="_s + previews}),
            0);
        return path;
    }

    // "red 800x1200"
    static std::string Seen(const QString& path, DecodeMode mode = DecodeMode::Normal, int box = 0)
    {
        Image image(path);
        DecodeParams params;
        params.mode = mode;
        params.width = params.height = box;
        if (!image.Decode(params))
            return "error " + std::to_string(image.GetLastError());
        const QImage picture = ToQImage(image.GetDisplayDIB());
        const QRgb middle = picture.pixel(picture.rect().center());
        const char* colour = qRed(middle) > qBlue(middle) + 60 ? "red" : qBlue(middle) > 200 ? "blue" : "grey";
        return u"%1 %2x%3"_s.arg(QLatin1String(colour)).arg(picture.width()).arg(picture.height()).toStdString();
    }

    QTemporaryDir m_folder;
};

TEST_F(CameraFiles, ShowTheirPreviewOrTheirSensor)
{
    const QString dng = Make(u"a.dng"_s), bare = Make(u"b.tif"_s, u"dng"_s, u"none"_s);
    EXPECT_EQ(Seen(dng), "red 800x1200");
    EXPECT_EQ(Seen(dng, DecodeMode::RawFast), "red 400x600");
    EXPECT_EQ(Seen(dng, DecodeMode::RawPreview), "blue 800x1200");
    EXPECT_EQ(Seen(dng, DecodeMode::Thumbnail, 240), "blue 160x240");
    EXPECT_EQ(Seen(bare, DecodeMode::RawPreview), "red 400x600");
    EXPECT_TRUE(Image(bare).IsRAW());
    EXPECT_EQ(Image(dng).GetNotice(), QString());
}

TEST_F(CameraFiles, ShowTheirPreviewWhenTheCameraIsTooNewAndSaySo)
{
    for (const QString& kind : {u"new-camera"_s, u"new-compression"_s}) {
        SCOPED_TRACE(kind.toStdString());
        const QString path = Make(kind + u".nef"_s, kind);
        EXPECT_EQ(Seen(path), "blue 800x1200");
        Image image(path);
        EXPECT_TRUE(image.IsRAW());
        EXPECT_EQ(image.GetFormatID(), FormatId("NEF"));
        EXPECT_FALSE(image.GetNotice().isEmpty());
        EXPECT_EQ(image.GetExifMetadata().GetText(272), u"Model 1"_s);
    }
}

// As phones do.
TEST_F(CameraFiles, LoseTheShadingThatTheyTellOf)
{
    QColor edges[2];
    for (const bool isShaded : {false, true}) {
        const QString path = m_folder.filePath(u"shading.dng"_s);
        ASSERT_EQ(QProcess::execute(u"../../../tools/make-camera-file"_s,
                      QStringList{u"xc:#806040"_s, path, u"--size=1200x800"_s}
                          << (isShaded ? QStringList(u"--shading"_s) : QStringList())),
            0);
        Image image(path);
        ASSERT_TRUE(image.Decode({}));
        edges[isShaded] = ToQImage(image.GetDisplayDIB()).pixelColor(1190, 400);
    }
    EXPECT_NEAR(edges[0].red(), edges[1].red(), 2);
    EXPECT_NEAR(edges[0].green(), edges[1].green(), 2);
    EXPECT_NEAR(edges[0].blue(), edges[1].blue(), 2);
}

// The library interpolates sensors of four colours; ours take the others.
TEST_F(CameraFiles, HaveTheSameColoursWhateverTheSensorsMosaic)
{
    QColor first;
    for (const QString& mosaic : {u"bayer"_s, u"x-trans"_s, u"four-colours"_s}) {
        SCOPED_TRACE(mosaic.toStdString());
        const QString path = m_folder.filePath(mosaic + u".dng"_s), copy = m_folder.filePath(u"copy.dng"_s);
        ASSERT_EQ(QProcess::execute(u"../../../tools/make-camera-file"_s,
                      {u"xc:#806040"_s, path, u"--size=601x400"_s, u"--previews=none"_s, u"--mosaic="_s + mosaic}),
            0);
        Image image(path);
        ASSERT_EQ(WriteDng(image, {copy}), PlugInOk);
        for (const QString& file : {path, copy}) {
            Image seen(file);
            ASSERT_TRUE(seen.Decode({}));
            const QColor colour = ToQImage(seen.GetDisplayDIB()).pixelColor(300, 200);
            first = first.isValid() ? first : colour;
            EXPECT_GT(colour.red(), colour.blue() + 60);
            EXPECT_NEAR(colour.red(), first.red(), 3);
            EXPECT_NEAR(colour.green(), first.green(), 3);
            EXPECT_NEAR(colour.blue(), first.blue(), 3);
        }
    }
}

TEST_F(CameraFiles, KeepTheirValuesAndWhatTheyMeanInADng)
{
    Image source(Make(u"a.dng"_s));
    const QString path = m_folder.filePath(u"b.dng"_s), warp = m_folder.filePath(u"warp"_s);
    const std::vector<uint8_t> opcodes = MakeOpcodeList({{{0.9, 0.01, 0, 0, 0, 0.02}}, {0.5, 0.25}});
    ASSERT_TRUE(ReplaceFile(warp, QByteArrayView(opcodes.data(), std::ssize(opcodes))));
    ASSERT_EQ(QProcess::execute(u"exiftool"_s,
                  {u"-q"_s, u"-n"_s, u"-overwrite_original"_s, u"-SubIFD:OpcodeList3<="_s + warp,
                      u"-IFD0:AsShotNeutral=0.5 1 0.8"_s, source.GetSourceName()}),
        0);
    ASSERT_EQ(WriteDng(source, {path}), PlugInOk);

    Image copy(path);
    const auto before = LoadDevelopSource(source), after = LoadDevelopSource(copy);
    ASSERT_TRUE(before && after);
    EXPECT_EQ(ToQImage(after->pixels), ToQImage(before->pixels));
    EXPECT_EQ(after->raw->orientation.degrees, 90);
    EXPECT_THAT(after->raw->asShotMultipliers, testing::Pointwise(testing::DoubleNear(1e-4), {2.0, 1.0, 1.25, 1.0}));
    ASSERT_EQ(after->raw->params.m_warp.planes.size(), 1U);
    EXPECT_EQ(after->raw->params.m_warp.planes[0].tangential[1], 0.02);
    EXPECT_EQ(Seen(path, DecodeMode::RawPreview), "blue 800x1200");
    EXPECT_NE(ReadPictureSummary(path)->dateTaken, FileTime::None);
}

TEST_F(CameraFiles, AreDevelopedAsADngSaysInsideUntilASidecarSaysOtherwise)
{
    const QString path = Make(u"a.dng"_s), settings = u"<parameters/>"_s;
    const auto found = [&] {
        Image image(path);
        return image.CanOpen() ? image.GetDevelopSettings() : u"can't be opened"_s;
    };
    OrvMetadata own;
    own.Set(OwnKey::DevelopSettings, settings);
    ASSERT_TRUE(WriteSidecar(path, {.own = &own}));
    ASSERT_EQ(
        QProcess::execute(u"exiftool"_s, {u"-q"_s, u"-overwrite_original"_s, u"-XMP<="_s + SidecarPathFor(path), path}),
        0);
    ASSERT_TRUE(DeleteFile(SidecarPathFor(path)));
    EXPECT_EQ(found(), settings);

    own.Set(OwnKey::DevelopSettings, QStringList());
    ASSERT_TRUE(WriteSidecar(path, {.own = &own}));
    EXPECT_EQ(found(), QString());
}

TEST_F(CameraFiles, AreSavedUprightWithAllTheirDepthInTheFormatOfLastTime)
{
    SaveAsParams params;
    params.sourcePath = Make(u"a.dng"_s);
    SaveAsParams first = params, second = params, third = params;
    ASSERT_TRUE(SaveImageAs(first));
    EXPECT_EQ(first.targetPath, m_folder.filePath(u"a.tif"_s));
    EXPECT_EQ(Seen(first.targetPath), "red 800x1200");
    Image saved(first.targetPath);
    EXPECT_FALSE(saved.IsRAW());
    EXPECT_TRUE(saved.IsHighBitDepth());
    EXPECT_NE(ReadPictureSummary(first.targetPath)->dateTaken, FileTime::None);

    second.targetFormat = FormatId("JPG");
    ASSERT_TRUE(SaveImageAs(second));
    third.targetPath = u"b"_s;
    ASSERT_TRUE(SaveImageAs(third));
    EXPECT_EQ(third.targetPath, m_folder.filePath(u"b.jpg"_s));
}

TEST_F(CameraFiles, AreNotSavedOverWhateverTheyAreCalled)
{
    SaveAsParams params;
    params.targetPath = params.sourcePath = Make(u"a.tif"_s);
    EXPECT_FALSE(SaveImageAs(params));
    EXPECT_TRUE(Image(params.sourcePath).IsRAW());
}

} // namespace
