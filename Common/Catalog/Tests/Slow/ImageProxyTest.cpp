#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/Catalog/Model/CDevelopOutputController.h"
#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Catalog/Model/GetShotInfo.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/PImage/Develop/Raw/RAWRenderSettings.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/RImage/Image.h"

#include <QProcess>

#include <thread>

using namespace orv;
namespace fs = std::filesystem;

namespace {

class ImageProxy : public CatalogTest {
protected:
    // Red, and upright: 400 by 600.
    DirEntryRefCountPtr MakeCameraFile()
    {
        EXPECT_EQ(QProcess::execute(u"../../../tools/make-camera-file"_s,
                      {u"xc:#c03030"_s, FromFileBytes(Pictures("a.dng")), u"--size=600x400"_s, u"--orientation=6"_s}),
            0);
        Open();
        Scan();
        return Entry("a.dng");
    }

    static QString GreyLeftHalf(const QString& profile = {})
    {
        CDevelopParams params;
        params.Exposure.Active = params.Crop.Active = true;
        params.Exposure.Treatment = 1;
        params.Crop.Right = 0.5;
        params.ColorProfile.Active = !profile.isEmpty();
        params.ColorProfile.ProfileName = profile;
        return SerializeDevelopParams(params);
    }

    // "grey 200x600"
    static std::string Seen(const QImage& picture)
    {
        const QColor middle = picture.pixelColor(picture.rect().center());
        return u"%1 %2x%3"_s.arg(middle.saturation() < 10 ? u"grey" : u"coloured")
            .arg(picture.width())
            .arg(picture.height())
            .toStdString();
    }
    static std::string Seen(const DirEntryRefCountPtr& entry, DecodeMode mode = DecodeMode::Normal)
    {
        Image image(entry->GetPath());
        DecodeParams params;
        params.mode = mode;
        return image.Decode(params) ? Seen(ToQImage(image.GetDisplayDIB())) : "nothing";
    }
};

TEST_F(ImageProxy, ACameraFileShowsItsSettingsEverywhereAndIsNeverWritten)
{
    const DirEntryRefCountPtr picture = MakeCameraFile();
    const QByteArray bytes = *ReadWholeFile(picture->GetPath());
    const QString variant = FromFileBytes(Pictures("[Developed]/a.dng.jpg"));
    for (const auto when : {Development::Variant::Now, Development::Variant::Later}) {
        ASSERT_TRUE(CImageProxyUtil::Store(picture, {.settings = GreyLeftHalf(u"ZezPhoto.icm"_s), .variant = when}));
        EXPECT_EQ(FileExists(variant), when == Development::Variant::Now);
        EXPECT_EQ(Seen(picture), "grey 200x600");
        EXPECT_EQ(Seen(picture, DecodeMode::RawPreview), "grey 200x600");
        EXPECT_EQ(Seen(MakeThumbnail(*picture, {120, 120}, {})), "grey 40x120");
        EXPECT_EQ(picture->GetWidth(LoadMode::CatalogAgain), 200);
    }
    ASSERT_TRUE(CImageProxyUtil::CreateProxy(picture));
    EXPECT_FALSE(Image(variant).GetColorProfile().isEmpty());
    EXPECT_EQ(Image(variant).GetColorProfile(), Image(picture->GetPath()).GetColorProfile());
    EXPECT_FALSE(ReadPictureSummary(variant)->isDeveloped);

    const auto loaded = CImageProxyUtil::Load(picture);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->source.pixels->GetSize(), QSize(600, 400));
    EXPECT_EQ(loaded->source.raw->orientation.degrees, 90);
    EXPECT_TRUE(loaded->settings.contains(u"ZezPhoto"));

    ASSERT_TRUE(CImageProxyUtil::Turn(picture, 90));
    EXPECT_EQ(Seen(picture, DecodeMode::Display), "grey 600x200");
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {}));
    EXPECT_EQ(Seen(MakeThumbnail(*picture, {120, 120}, {})), "coloured 80x120");
    EXPECT_FALSE(FileExists(variant));
    EXPECT_EQ(*ReadWholeFile(picture->GetPath()), bytes);
}

TEST_F(ImageProxy, AJpegIsAlwaysDevelopedFromItsOriginalWhichReturns)
{
    WritePicture("a.jpg");
    Open();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    const QByteArray bytes = *ReadWholeFile(picture->GetPath());
    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(CImageProxyUtil::Store(picture, {GreyLeftHalf()}));
        EXPECT_EQ(Seen(picture), "grey 30x40");
    }
    EXPECT_EQ(CImageProxyUtil::Store(picture, {u"no settings"_s}).error().code, EINVAL);
    EXPECT_EQ(
        CImageProxyUtil::Store(picture, {SerializeDevelopParams(CDevelopParams())}, [](int, int) { return false; })
            .error()
            .code,
        ECANCELED);
    const auto loaded = CImageProxyUtil::Load(picture);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(Seen(ToQImage(loaded->source.pixels)), "coloured 60x40");
    CDevelopParams stored;
    EXPECT_TRUE(DeserializeDevelopParams(loaded->settings, stored) && stored.HasCrop());

    ASSERT_TRUE(CImageProxyUtil::Store(picture, {}));
    EXPECT_EQ(*ReadWholeFile(picture->GetPath()), bytes);
    EXPECT_FALSE(picture->IsDeveloped(LoadMode::File));
}

TEST_F(ImageProxy, WhatAnotherProgramMadeOfADevelopedPictureGoesToTheTrash)
{
    const fs::path trash = ToFileBytes(LocalDataPath(u"Trash/files"_s));
    fs::remove_all(trash.parent_path());
    WritePicture("a.jpg");
    Open();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    for (int rating = 1; rating < 3; ++rating) {
        ASSERT_TRUE(CImageProxyUtil::Store(picture, {GreyLeftHalf()}));
        OrvMetadata said;
        said.Set(OwnKey::Rating, rating);
        ASSERT_TRUE(WriteFileMetadata(picture->GetPath(), {.own = &said}));
    }
    EXPECT_FALSE(fs::exists(trash / "a.jpg")) << "what we have made can be made again";
    EXPECT_TRUE(CImageProxyUtil::TurnsBySettings(*picture));

    WritePicture("a.jpg", 50);
    EXPECT_FALSE(CImageProxyUtil::TurnsBySettings(*picture)) << "that would lose the work";
    const QByteArray retouched = *ReadWholeFile(picture->GetPath());
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {GreyLeftHalf()}));
    EXPECT_EQ(Seen(picture), "grey 30x40");
    EXPECT_EQ(*ReadWholeFile(FromFileBytes((trash / "a.jpg").string())), retouched);

    EXPECT_TRUE(CImageProxyUtil::ShowsSettings(*picture));
    ASSERT_TRUE(picture->SaveDevelopSettings(GreyLeftHalf()));
    EXPECT_FALSE(CImageProxyUtil::ShowsSettings(*picture)) << "killed before the pixels followed";
}

TEST_F(ImageProxy, SettingsAreOnlyTakenBackWithTheOriginal)
{
    WritePicture("a.jpg");
    Open();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    ASSERT_TRUE(picture->SaveDevelopSettings(GreyLeftHalf())); // killed before the pixels followed
    EXPECT_TRUE(CImageProxyUtil::Store(picture, {}));
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {GreyLeftHalf()}));
    fs::remove(Pictures("[Originals]/a.jpg"));
    const auto stored = CImageProxyUtil::Store(picture, {});
    ASSERT_FALSE(stored);
    EXPECT_THAT(stored.error().message, testing::HasSubstr("a.jpg"));
    EXPECT_TRUE(picture->IsDeveloped(LoadMode::File));

    EXPECT_TRUE(CImageProxyUtil::Load(picture)->settings.isEmpty()) << "they are in the pixels";
    ASSERT_TRUE(CImageProxyUtil::Turn(picture, 90));
    EXPECT_EQ(Seen(picture), "grey 40x30");
}

// Who can write a format gets the developed picture in the file itself; of the others only the settings are kept.
TEST_F(ImageProxy, PicturesOfAllFormatsCanBeDevelopedAndTurned)
{
    Open();
    for (const std::string name :
        {"a.png", "a.tif", "a.bmp", "a.gif", "a.webp", "a.heic", "a.avif", "a.jp2", "a.psd"}) {
        const QString path = FromFileBytes(Pictures(name));
        ASSERT_EQ(QProcess::execute(u"convert"_s, {u"-size"_s, u"600x400"_s, u"xc:#c03030"_s, path}), 0);
        const QByteArray bytes = *ReadWholeFile(path);
        const DirEntryRefCountPtr picture = Entry(name);
        ASSERT_TRUE(CImageProxyUtil::Store(picture, {GreyLeftHalf()})) << name;
        EXPECT_EQ(Seen(picture), "grey 300x400") << name;
        EXPECT_EQ(*ReadWholeFile(path) == bytes, !picture->CanSave()) << name;
        EXPECT_TRUE(picture->IsDeveloped(LoadMode::File)) << name;
        ASSERT_TRUE(CImageProxyUtil::Turn(picture, 90)) << name;
        EXPECT_EQ(Seen(picture), "grey 400x300") << name;
        ASSERT_TRUE(CImageProxyUtil::Store(picture, {})) << name;
        EXPECT_EQ(*ReadWholeFile(path), bytes) << name;
    }
}

TEST_F(ImageProxy, WhatAnotherProgramMakesOfAPictureIsSeenInItsDevelopedForm)
{
    Open();
    const auto paint = [this](const QString& what) {
        return QProcess::execute(u"convert"_s, {u"-size"_s, u"600x400"_s, what, FromFileBytes(Pictures("a.psd"))});
    };
    ASSERT_EQ(paint(u"xc:#c03030"_s), 0);
    const DirEntryRefCountPtr picture = Entry("a.psd");
    CDevelopParams cropped;
    cropped.Crop.Active = true;
    cropped.Crop.Right = 0.5;
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {SerializeDevelopParams(cropped)}));
    EXPECT_EQ(Seen(picture, DecodeMode::Display), "coloured 300x400");
    std::this_thread::sleep_for(std::chrono::milliseconds(20)); // a file system's clock ticks
    ASSERT_EQ(paint(u"xc:#707070"_s), 0);
    EXPECT_EQ(Seen(picture, DecodeMode::Display), "grey 300x400");
    EXPECT_TRUE(CDevelopOutputController::FindDevelopedVariant(picture).isEmpty()) << "it is made anew";

    // What comes from a backup or another computer keeps its date, also in a file that was there.
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {SerializeDevelopParams(cropped)}));
    EXPECT_FALSE(CDevelopOutputController::FindDevelopedVariant(picture).isEmpty());
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    ASSERT_EQ(paint(u"xc:#c03030"_s), 0);
    ASSERT_TRUE(SetModifiedTime(picture->GetPath(), FileTime(125'000'000'000'000'000)));
    EXPECT_EQ(Seen(picture, DecodeMode::Display), "coloured 300x400");
    EXPECT_TRUE(CDevelopOutputController::FindDevelopedVariant(picture).isEmpty()) << "also at the second look";
}

TEST_F(ImageProxy, NeitherStarsNorADateInTheFutureOutdateTheDevelopedForm)
{
    Open();
    const QString path = FromFileBytes(Pictures("a.webp"));
    ASSERT_EQ(QProcess::execute(u"convert"_s, {u"-size"_s, u"600x400"_s, u"xc:#c03030"_s, path}), 0);
    const DirEntryRefCountPtr picture = Entry("a.webp");
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {GreyLeftHalf()}));
    OrvMetadata stars;
    stars.Set(OwnKey::Rating, 4);
    ASSERT_TRUE(WriteFileMetadata(path, {.own = &stars}));
    constexpr uint64_t year = 365ULL * 24 * 60 * 60 * 10'000'000;
    ASSERT_TRUE(SetModifiedTime(path, FileTime(uint64_t(GetFileInfo(path)->modified) + year)));
    for (const char* look : {"first", "second"})
        EXPECT_FALSE(CDevelopOutputController::FindDevelopedVariant(picture).isEmpty()) << look;
}

TEST_F(ImageProxy, APictureTellsItsCameraAndLens)
{
    WritePicture("a.jpg");
    ASSERT_EQ(QProcess::execute(u"exiftool"_s,
                  {u"-q"_s, u"-Make=NIKON CORPORATION"_s, u"-EXIF:LensModel=50mm f/1.8"_s, u"-EXIF:FocalLength=50"_s,
                      u"-EXIF:FNumber=2.8"_s, FromFileBytes(Pictures("a.jpg"))}),
        0);
    Open();
    const ShotInfo shot = GetShotInfo(*Entry("a.jpg"));
    EXPECT_EQ(std::tie(shot.fileKind, shot.maker, shot.lens, shot.focalLength, shot.fNumber),
        std::tuple(u"JPEG"_s, u"Nikon"_s, u"50mm f/1.8"_s, 50.0, 2.8));
}

TEST_F(ImageProxy, ACutCameraFileIsNamedAndGetsNoSettings)
{
    const DirEntryRefCountPtr picture = MakeCameraFile();
    fs::resize_file(Pictures("a.dng"), fs::file_size(Pictures("a.dng")) / 2);
    const auto stored = CImageProxyUtil::Store(picture, {GreyLeftHalf()});
    ASSERT_FALSE(stored);
    EXPECT_THAT(stored.error().message, testing::HasSubstr("a.dng"));
    EXPECT_FALSE(fs::exists(Pictures("a.xmp")));
}

} // namespace
