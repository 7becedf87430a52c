#include "Common/Catalog/Model/DevelopState.h"

#include "Common/Catalog/Model/CDevelopOutputController.h"
#include "Common/Catalog/Model/CEditedMarks.h"
#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/CRegions.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/XmpPacket.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/RotateImageFile.h"
#include "Common/RImage/SaveImageAs.h"

#include <sys/resource.h>

#include <csignal>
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
    OrvMetadata faces;
    faces.Set(OwnKey::Regions, u"60,40\n0,0.7,0.6,0.2,0.3,9999,0,1,0,0,0,Ben"_s);
    ASSERT_TRUE(WriteFileMetadata(picture->GetPath(), {.iptc = &said, .own = &faces}));
    COriginalsController& originals = data->GetOriginalsController();
    orv::CDevelopParams params;
    params.Crop.Active = true;
    params.Crop.Right = 0.5; // Ben comes back, but not instead of all else
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {orv::SerializeDevelopParams(params)}));
    ASSERT_TRUE(
        RemoveFileMetadata(picture->GetPath(), RemoveExif | RemoveIptc | RemoveOwn | RemoveFaces)); // for the web
    params.Crop.Right = 0.9;
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {orv::SerializeDevelopParams(params)}));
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

    orv::CDevelopParams landscape; // of a portrait
    landscape.Crop.Active = true;
    landscape.Crop.Bottom = 0.5;
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {orv::SerializeDevelopParams(landscape)}));
    EXPECT_TRUE(getRegions().startsWith(u"40,30\n0,0.4,0.2,0.4,0.6,")) << getRegions().toStdString();
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {}));
    EXPECT_EQ(getRegions(), before);

    lying.Add(ExifMetadataItem::Short(274, 3)); // on its head, and edited without metadata: then its own come back
    ASSERT_TRUE(WriteFileMetadata(picture->GetPath(), {.exif = &lying}));
    const auto bare = output.SaveDevelopedImage(picture, upright, Metadata::IsDropped);
    ASSERT_TRUE(bare && output.ReplaceWithDeveloped(picture, *bare));
    ASSERT_TRUE(data->GetOriginalsController().RestoreOriginals(CDirRefTable({picture})));
    EXPECT_EQ(getRegions(), before);
}

// Ana is at the left, Ben and a cat that another program has marked at the right.
constexpr char MarkedPacket[] = R"(<x:xmpmeta xmlns:x="adobe:ns:meta/">
<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about=""
 xmlns:mwg-rs="http://www.metadataworkinggroup.com/schemas/regions/" xmlns:stArea="http://ns.adobe.com/xmp/sType/Area#"
 xmlns:stDim="http://ns.adobe.com/xap/1.0/sType/Dimensions#" xmlns:other="http://other.invalid/">
<mwg-rs:Regions rdf:parseType="Resource">
<mwg-rs:AppliedToDimensions stDim:w="60" stDim:h="40" stDim:unit="pixel"/>
<mwg-rs:RegionList><rdf:Bag>
<rdf:li rdf:parseType="Resource"><mwg-rs:Name>Ana</mwg-rs:Name><mwg-rs:Type>Face</mwg-rs:Type>
<mwg-rs:Area stArea:x="0.2" stArea:y="0.25" stArea:w="0.2" stArea:h="0.3" stArea:unit="normalized"/></rdf:li>
<rdf:li rdf:parseType="Resource"><mwg-rs:Name>Tom</mwg-rs:Name><mwg-rs:Type>Pet</mwg-rs:Type>
<mwg-rs:Area stArea:x="0.8" stArea:y="0.75" stArea:w="0.2" stArea:h="0.3" stArea:unit="normalized"/>
<mwg-rs:Extensions rdf:parseType="Resource"><other:Tails><rdf:Seq><rdf:li>one</rdf:li></rdf:Seq></other:Tails>
</mwg-rs:Extensions></rdf:li>
</rdf:Bag></mwg-rs:RegionList></mwg-rs:Regions></rdf:Description></rdf:RDF></x:xmpmeta>)";

TEST_F(DevelopStateTest, WhatIsMarkedInAPictureStaysThereHoweverItIsDeveloped)
{
    WritePicture("a.jpg");
    Open();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    const auto mark = [](const CMetadataList& before, const NativeMetadata&) {
        auto list = std::make_shared<CMetadataList>(before);
        list->Add(std::make_shared<CXmpMetadataItem>(MarkedPacket, CXmpMetadataItem::Rank::Oldest));
        return list;
    };
    ASSERT_TRUE(RewriteFileMetadata(picture->GetPath(), mark));
    OrvMetadata ours;
    ours.Set(OwnKey::Regions,
        u"60,40\n0,0.1,0.1,0.2,0.3,9999,0,1,0,0,0,Ana\n0,0.7,0.6,0.2,0.3,9999,0,1,0,0,0,Ben, the younger"_s);
    ASSERT_TRUE(WriteFileMetadata(picture->GetPath(), {.own = &ours}));

    // In percent of the picture: left, top, width, height.
    const auto getMarks = [path = picture->GetPath()] {
        std::set<std::string> marks;
        const auto add = [&](const QString& name, double x, double y, double width, double height) {
            marks.insert(u"%1 %2 %3 %4 %5"_s.arg(name)
                             .arg(std::lround(100 * x))
                             .arg(std::lround(100 * y))
                             .arg(std::lround(100 * width))
                             .arg(std::lround(100 * height))
                             .toStdString());
        };
        const auto list = *ReadFileMetadata(path);
        const auto packet = XmpPacket::Parse(list->FindItem(MetadataKind::Xmp)->Bytes());
        const CRegions own = CRegions::Parse(packet->GetText(XmpPacket::Own, "regions"), CRegions::Kind::Own);
        const auto summary = ReadPictureSummary(path);
        EXPECT_TRUE(own.HasShapeOf({summary->width, summary->height}));
        for (const FaceRegion& face : own.regions)
            add(face.name, face.x, face.y, face.width, face.height);
        for (int i = 1;; ++i) {
            const QByteArray item = "Regions/mwg-rs:RegionList[" + QByteArray::number(i) + "]/";
            const auto get = [&](const char* field) { return packet->GetText(XmpPacket::FaceRegions, item + field); };
            const auto number = [&](const char* field) { return get(field).toDouble(); };
            if (get("mwg-rs:Name").isEmpty())
                return marks;
            EXPECT_EQ(packet->GetText(XmpPacket::FaceRegions, "Regions/mwg-rs:AppliedToDimensions/stDim:w").toInt(),
                summary->width);
            const double width = number("mwg-rs:Area/stArea:w"), height = number("mwg-rs:Area/stArea:h");
            add(get("mwg-rs:Type") + get("mwg-rs:Extensions/other:Tails[1]"),
                number("mwg-rs:Area/stArea:x") - width / 2, number("mwg-rs:Area/stArea:y") - height / 2, width, height);
        }
    };
    const auto develop = [&](QRectF crop, int quarters = 0) {
        orv::CDevelopParams params;
        params.Exposure.Active = params.Crop.Active = params.Rotation.Active = true;
        params.Exposure.Treatment = 1;
        crop.getCoords(&params.Crop.Left, &params.Crop.Top, &params.Crop.Right, &params.Crop.Bottom);
        params.Rotation.Rotate90 = quarters;
        EXPECT_TRUE(CImageProxyUtil::Store(picture, {orv::SerializeDevelopParams(params)}));
        return getMarks();
    };
    using Marks = std::set<std::string>;
    const Marks all = getMarks();
    EXPECT_EQ(
        all, (Marks{"Ana 10 10 20 30", "Ben, the younger 70 60 20 30", "Face 10 10 20 30", "Petone 70 60 20 30"}));
    EXPECT_EQ(develop({0, 0, 1, 1}), all);
    EXPECT_EQ(develop({0, 0, 0.5, 0.5}), (Marks{"Ana 20 20 40 60", "Face 20 20 40 60"}));
    EXPECT_EQ(develop({0.5, 0.5, 0.5, 0.5}), (Marks{"Ben, the younger 40 20 40 60", "Petone 40 20 40 60"}));
    EXPECT_EQ(develop({0.4, 0, 0.2, 0.2}), Marks());
    EXPECT_EQ(develop({0, 0, 1, 1}, 1),
        (Marks{"Ana 60 10 30 20", "Ben, the younger 10 70 30 20", "Face 60 10 30 20", "Petone 10 70 30 20"}));
    develop({0, 0, 0.5, 0.5});
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {}));
    EXPECT_EQ(getMarks(), all);

    // Edited, the original knows its way back, too.
    const auto edit = [&](const QRect& part, int degrees = 0) {
        const CEditedMarks marks(picture);
        orv::SaveAsParams params{.sourcePath = picture->GetPath(), .turnDegrees = degrees, .crop = part};
        params.mode = orv::SaveAsMode::Silent;
        params.originals = &data->GetOriginalsController();
        std::function<void()> moveFaces;
        params.onMoved = [&](QSize before, QSize now, const QTransform& points) {
            moveFaces = [=, &marks] { marks.Move(before, now, points); };
        };
        EXPECT_TRUE(orv::SaveImageAs(params));
        moveFaces();
        return getMarks();
    };
    const auto restore = [&] {
        EXPECT_TRUE(data->GetOriginalsController().RestoreOriginals(CDirRefTable({picture})));
        return getMarks();
    };
    EXPECT_EQ(edit({0, 0, 30, 20}), (Marks{"Ana 20 20 40 60", "Face 20 20 40 60"}));
    EXPECT_EQ(edit({}, 180), (Marks{"Ana 40 20 40 60", "Face 40 20 40 60"}));
    EXPECT_EQ(restore(), all);
    EXPECT_EQ(develop({0.5, 0, 0.5, 1}), (Marks{"Ben, the younger 40 60 40 30", "Petone 40 60 40 30"}));
    EXPECT_EQ(edit({0, 20, 30, 20}), (Marks{"Ben, the younger 40 20 40 60", "Petone 40 20 40 60"}));
    EXPECT_EQ(develop({0, 0, 0.5, 0.5}), (Marks{"Ana 20 20 40 60", "Face 20 20 40 60"}));
    edit({0, 0, 10, 20});
    EXPECT_EQ(restore(), all);
    edit({0, 0, 30, 20});
    const CEditedMarks marks(picture);
    ASSERT_EQ(orv::RotateImageFile(picture->GetPath(), 90), 0);
    ASSERT_EQ(ReadPictureSummary(picture->GetPath())->orientation, 6) << "only its mark changes";
    marks.Move({30, 20}, {20, 30}, QTransform(0, 1, -1, 0, 20, 0));
    EXPECT_EQ(restore(), all);

    // Others copy the original back: nothing is cropped in it, whatever its settings say.
    const auto copy = [](const std::string& from, const std::string& to) {
        std::filesystem::copy_file(from, to, std::filesystem::copy_options::overwrite_existing);
    };
    copy(Pictures("a.jpg"), Pictures("copy.jpg"));
    const auto copyBack = [&] { copy(Pictures("copy.jpg"), Pictures("a.jpg")); };
    develop({0, 0, 0.5, 0.5});
    copyBack();
    EXPECT_EQ(develop({0, 0, 0.5, 0.5}), (Marks{"Ana 20 20 40 60", "Face 20 20 40 60"}));
    copyBack();
    EXPECT_EQ(restore(), all);
    edit({0, 0, 30, 20});
    copyBack();
    edit({0, 0, 20, 20});
    EXPECT_EQ(restore(), all);

    // Others crop or retouch what was edited, and leave its texts as they are.
    const auto editElsewhere = [&](int width) {
        QImage pixels(width, 20, QImage::Format_RGB888);
        pixels.fill(Qt::green);
        const orv::PageToSave page{orv::FromQImage(pixels), *ReadFileMetadata(picture->GetPath())};
        orv::ImageSaver saver;
        ASSERT_EQ(saver.Open(orv::FormatId("JPG"), picture->GetPath()), orv::PlugInOk);
        ASSERT_EQ(saver.WritePage(page), orv::PlugInOk);
        ASSERT_EQ(saver.Close(), orv::PlugInOk);
    };
    edit({0, 0, 30, 20});
    editElsewhere(12);
    EXPECT_EQ(restore(), all);
    edit({0, 0, 30, 20});
    editElsewhere(30);
    edit({0, 0, 20, 20}, 180);
    EXPECT_EQ(restore(), all);
    develop({0, 0, 0.5, 0.5});
    editElsewhere(30);
    edit({0, 0, 20, 20}, 180);
    EXPECT_EQ(restore(), all);

    // Others have marked somebody else meanwhile.
    develop({0, 0, 0.5, 0.5});
    OrvMetadata others;
    others.Set(
        OwnKey::ForeignRegions, u"30,20\n0,0.2,0.2,0.4,0.6,0,0,0,0,0,0,Ana\n0,0.7,0.1,0.2,0.2,0,0,0,0,0,0,Zoe"_s);
    ASSERT_TRUE(WriteFileMetadata(picture->GetPath(), {.own = &others}));
    EXPECT_EQ(develop({0, 0, 0.25, 0.5}), (Marks{"Ana 40 20 80 60", "Face 40 20 80 60"}));
    EXPECT_TRUE(orv::IsReadOnly(COriginalsController::GetOriginalPath(picture->GetPath())));

    // And Ana has got another name.
    OrvMetadata renamed;
    renamed.Set(OwnKey::Regions, u"15,20\n0,0.4,0.2,0.8,0.6,9999,0,1,0,0,0,Anna"_s);
    ASSERT_TRUE(WriteFileMetadata(picture->GetPath(), {.own = &renamed}));
    develop({0.5, 0.5, 0.5, 0.5});
    Marks withZoe = all;
    withZoe.erase("Ana 10 10 20 30");
    withZoe.insert({"Anna 10 10 20 30", "Face 35 5 10 10"});
    EXPECT_EQ(restore(), withZoe);
}

TEST_F(DevelopStateTest, WhoIsCutOffGoesToTheTrashWhenTheKeptOriginalCantBeWritten)
{
    WritePicture("a.jpg");
    std::ofstream(Pictures("a.jpg"), std::ios::app) << std::string(1 << 20, ' '); // the developed one is smaller
    Open();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    const auto crop = [&](double right) {
        orv::CDevelopParams params;
        params.Crop.Active = true;
        params.Crop.Right = right;
        return CImageProxyUtil::Store(picture, {orv::SerializeDevelopParams(params)});
    };
    ASSERT_TRUE(crop(0.9));
    OrvMetadata others;
    others.Set(OwnKey::ForeignRegions, u"54,40\n0,0.7,0.2,0.2,0.4,0,0,0,0,0,0,Ana"_s);
    ASSERT_TRUE(WriteFileMetadata(picture->GetPath(), {.own = &others}));

    const fs::path trash = orv::ToFileBytes(orv::LocalDataPath(u"Trash"_s));
    fs::remove_all(trash);
    rlimit usual;
    ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &usual), 0);
    const rlimit small{1 << 19, usual.rlim_max};
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    const auto cropped = crop(0.5);
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);
    EXPECT_TRUE(cropped);
    const auto kept = ReadFileMetadata(orv::FromFileBytes((trash / "files/a.jpg").string()));
    ASSERT_TRUE(kept);
    EXPECT_TRUE((*kept)->GetOwn().FindItem(OwnKey::ForeignRegions));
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
