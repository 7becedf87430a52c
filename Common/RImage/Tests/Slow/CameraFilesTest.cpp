#include "Common/Metadata/FileMetadata.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"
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
        EXPECT_FALSE(image.GetNotice().isEmpty());
        EXPECT_EQ(image.GetExifMetadata().GetText(272), u"Model 1"_s);
    }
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

} // namespace
