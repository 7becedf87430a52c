#include "Common/Catalog/Model/DevelopState.h"

#include "Common/Catalog/Model/CDevelopOutputController.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/RImage/Image.h"

#include <fstream>

namespace fs = std::filesystem;
using Metadata = CDevelopOutputController::Metadata;

namespace {

class DevelopStateTest : public CatalogTest {
protected:
    // What the files say, to a program that has no catalog.
    void ExpectInFiles(const std::string& name, const QString& settings, const QStringList& snapshots, bool isEdited)
    {
        CDataManager alone({});
        const DirEntryRefCountPtr entry = alone.GetEntryForPath(Entry(name)->GetPath());
        EXPECT_EQ(entry->GetDevelopSettings(LoadMode::CatalogOrFile), settings);
        EXPECT_EQ(entry->IsDeveloped(), !settings.isEmpty());
        EXPECT_EQ(entry->GetSnapshots(), snapshots);
        EXPECT_EQ(entry->IsImageEdited(), isEdited);
    }
    static orv::CDIBPtr Pixels()
    {
        QImage picture(30, 20, QImage::Format_RGB888);
        picture.fill(Qt::red);
        return orv::FromQImage(picture);
    }
};

TEST(Snapshots, AreSplitAtTheirOwnEnds)
{
    const QStringList nested{u"a<snapshot>b</snapshot>"_s, u"c"_s};
    EXPECT_EQ(SplitSnapshots(BuildSnapshotsText(nested)), nested);
    EXPECT_EQ(SplitSnapshots(u"</snapshot><snapshot>never closed"_s), QStringList());
}

TEST_F(DevelopStateTest, AnOriginalKeepsTheTextsThatItsEditedPictureHasLost)
{
    WritePicture("a.jpg");
    Open();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    constexpr uint32_t title = IptcKey(2, 5);
    IptcMetadata said;
    said.Add({title, {u"Evening"_s}});
    ASSERT_TRUE(WriteFileMetadata(picture->GetPath(), {.iptc = &said}));
    COriginalsController& originals = data->GetOriginalsController();
    ASSERT_TRUE(COriginalsController::SaveOriginal(picture->GetPath()));
    ASSERT_TRUE(RemoveFileMetadata(picture->GetPath(), RemoveExif | RemoveIptc | RemoveOwn)); // saved for the web
    ASSERT_TRUE(originals.RestoreOriginals(CDirRefTable({picture})));
    const IptcMetadata restored = (*ReadFileMetadata(picture->GetPath()))->GetIptc();
    ASSERT_TRUE(restored.FindItem(title));
    EXPECT_EQ(restored.FindItem(title)->GetText(), u"Evening"_s);
}

TEST_F(DevelopStateTest, APictureThatCanBeSavedIsReplacedAndCanBeRestored)
{
    WritePicture("a.jpg");
    Open();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    ASSERT_TRUE(picture->SaveDevelopSettings({}));
    EXPECT_FALSE(fs::exists(Pictures("[Originals]")));

    CDevelopOutputController& output = data->GetDevelopOutputController();
    const QStringList snapshots{u"<s>1</s>"_s};
    const auto temporary = output.SaveDevelopResult(picture, Pixels(), u"<red/>"_s, Metadata::IsKept, &snapshots);
    ASSERT_TRUE(temporary);
    ASSERT_TRUE(output.ReplaceWithDeveloped(picture, *temporary));
    EXPECT_FALSE(orv::FileExists(*temporary));
    EXPECT_EQ(picture->GetImage()->GetNativeWidth(), 30);
    EXPECT_EQ(picture->GetOriginalImage()->GetNativeWidth(), 60);
    EXPECT_TRUE(picture->IsDeveloped(LoadMode::CatalogAgain));
    ExpectInFiles("a.jpg", u"<red/>"_s, snapshots, false);
    data->GetOriginalsController().OnReplaced(picture->GetPath());
    ExpectInFiles("a.jpg", u"<red/>"_s, snapshots, true);

    OrvMetadata said;
    said.Set(OwnKey::Rating, 4);
    ASSERT_TRUE(WriteFileMetadata(picture->GetPath(), {.own = &said}));
    ASSERT_TRUE(data->GetOriginalsController().RestoreOriginals(CDirRefTable({picture})));
    const auto restored = ReadPictureSummary(picture->GetPath());
    ASSERT_TRUE(restored);
    EXPECT_EQ(restored->width, 60);
    EXPECT_EQ(restored->rating, 4) << "what was said about the picture since stays with it";
    EXPECT_FALSE(picture->IsDeveloped(LoadMode::CatalogAgain));
    ExpectInFiles("a.jpg", {}, snapshots, false);
    Scan();
    EXPECT_THAT(Find({.special = SpecialImageWell}), testing::ElementsAre("a.jpg"));
}

TEST_F(DevelopStateTest, FacesThatOthersMarkedLieAsThePixelsDoAlsoInTheRestoredOriginal)
{
    WritePicture("a.jpg");
    Open();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    const auto getRegions = [path = picture->GetPath()] {
        const OrvMetadata own = (*ReadFileMetadata(path))->GetOwn();
        const OrvMetadataItem* const regions = own.FindItem(OwnKey::ForeignRegions);
        return regions ? regions->GetText() : QString();
    };
    ExifMetadata lying;
    lying.Add(ExifMetadataItem::Short(274, 6));
    OrvMetadata faces;
    faces.Set(OwnKey::ForeignRegions, u"60,40\n0,0.1,0.2,0.3,0.4,0,0,0,0,0,0,Ana"_s);
    ASSERT_TRUE(WriteFileMetadata(picture->GetPath(), {.exif = &lying, .own = &faces}));
    const QString before = getRegions();
    ASSERT_TRUE(before.endsWith(u"Ana"));

    CDevelopOutputController& output = data->GetDevelopOutputController();
    const auto upright = orv::FromQImage(QImage(20, 30, QImage::Format_RGB32));
    const auto temporary = output.SaveDevelopResult(picture, upright, u"<red/>"_s, Metadata::IsKept);
    ASSERT_TRUE(temporary && output.ReplaceWithDeveloped(picture, *temporary));
    EXPECT_TRUE(getRegions().startsWith(u"40,60\n0,0.4,0.1,0.4,0.3,")) << getRegions().toStdString();
    ASSERT_TRUE(data->GetOriginalsController().RestoreOriginals(CDirRefTable({picture})));
    EXPECT_EQ(getRegions(), before);

    lying.Add(ExifMetadataItem::Short(274, 3)); // on its head, and edited without metadata: then its own come back
    ASSERT_TRUE(WriteFileMetadata(picture->GetPath(), {.exif = &lying}));
    const auto bare = output.SaveDevelopedImage(picture, upright, Metadata::IsDropped);
    ASSERT_TRUE(bare && output.ReplaceWithDeveloped(picture, *bare));
    ASSERT_TRUE(data->GetOriginalsController().RestoreOriginals(CDirRefTable({picture})));
    EXPECT_EQ(getRegions(), before);
}

TEST_F(DevelopStateTest, ACameraFileStaysAsItIsAndGetsAVariant)
{
    std::ofstream(Pictures("a.CR2")) << "raw";
    Open();
    const DirEntryRefCountPtr picture = Entry("a.CR2");
    CDevelopOutputController& output = data->GetDevelopOutputController();
    ASSERT_TRUE(output.SaveDevelopResult(picture, Pixels(), u"<red/>"_s, Metadata::IsDropped));
    EXPECT_EQ(fs::file_size(Pictures("a.CR2")), 3U);
    EXPECT_EQ(output.FindDevelopedVariant(picture), Entry("[Developed]/a.CR2.jpg")->GetPath());
    Scan();
    orv::CDIBPtr thumbnail;
    EXPECT_TRUE(picture->GetCatalogThumbnail(thumbnail)); // of the variant
    EXPECT_EQ(picture->GetDevelopSettings(LoadMode::CatalogAgain), u"<red/>"_s);

    const fs::path trashed = orv::ToFileBytes(orv::LocalDataPath(u"Trash/files/a.CR2.jpg"_s));
    fs::remove(trashed);
    for (const bool isRetouched : {false, true}) {
        if (isRetouched)
            WritePicture("[Developed]/a.CR2.jpg");
        ASSERT_TRUE(picture->SaveDevelopSettings(u"<blue/>"_s, DevelopedVariant::IsDiscarded));
        EXPECT_FALSE(fs::exists(Pictures("[Developed]/a.CR2.jpg")));
        EXPECT_EQ(fs::exists(trashed), isRetouched);
    }
    EXPECT_FALSE(picture->IsDevelopSettingsUsed(LoadMode::CatalogAgain));
    EXPECT_FALSE(Entry("a.xmp")->SetSnapshots({u"x"_s}));
}

TEST_F(DevelopStateTest, AnAudioNoteLiesBesideItsPicture)
{
    WritePicture("a.jpg");
    std::ofstream(Pictures("a.WAV")) << "spoken";
    Open();
    Scan();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    EXPECT_TRUE(picture->HasAudio(LoadMode::Catalog));
    EXPECT_TRUE(picture->CopyAudioNote(Entry("below/b.wav")->GetPath()));
    EXPECT_TRUE(picture->RemoveAudioAnnotation());
    EXPECT_FALSE(picture->HasAudio(LoadMode::CatalogAgain) || picture->RemoveAudioAnnotation());
    EXPECT_EQ(fs::file_size(Pictures("below/b.wav")), 6U);
}

TEST_F(DevelopStateTest, ANewAudioNoteGoesWhereThePictureCanHoldIt)
{
    WritePicture("a.jpg");
    WritePicture("b.png");
    std::ofstream(Pictures("a.CR2")) << "raw";
    std::ofstream(Pictures("a.wav")) << "spoken about both";
    std::ofstream(Pictures("note")) << "RIFF____WAVE new";
    Open();
    Scan();
    const QString note = Entry("note")->GetPath();
    EXPECT_EQ(Entry("a.jpg")->SaveAudioNote(note), AudioNoteSaved::InPicture);
    EXPECT_TRUE(fs::exists(Pictures("a.wav"))) << "the camera file has it, too";
    EXPECT_EQ(Entry("b.png")->SaveAudioNote(note), AudioNoteSaved::Beside);
    for (const char* name : {"a.jpg", "b.png"}) {
        ASSERT_TRUE(Entry(name)->CopyAudioNote(Entry("heard")->GetPath()));
        EXPECT_EQ(fs::file_size(Pictures("heard")), 16U);
        EXPECT_TRUE(Entry(name)->HasAudio(LoadMode::CatalogAgain));
    }
    EXPECT_TRUE(Entry("a.jpg")->RemoveAudioAnnotation());
    EXPECT_FALSE(Entry("a.jpg")->GetImage()->HasAudio());
    fs::permissions(Pictures("a.jpg"), fs::perms::owner_read);
    EXPECT_EQ(Entry("a.jpg")->SaveAudioNote(note), AudioNoteSaved::BesideInstead);
}

} // namespace
