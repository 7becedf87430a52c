#include "Common/Catalog/Model/CEditedMarks.h"
#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Faces/FaceEntries.h"
#include "Common/Faces/FaceImages.h"
#include "Common/Faces/FaceNameCheck.h"
#include "Common/Faces/FaceRegions.h"
#include "Common/Faces/PersonMerge.h"
#include "Common/Faces/Tests/PeopleFixture.h"
#include "Common/Metadata/CFieldChanges.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Tests/LooseCable.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/SaveImageAs.h"

#include <QPainter>
#include <QProcess>

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

using enum FaceAssignment;
using testing::UnorderedElementsAre;

namespace {

TEST_F(PeopleTest, ANameSpreadsToFacesThatLookAlikeAndStaysWhatPeopleSaid)
{
    const int64_t face = AddFace("a.jpg", MakeDescriptor(1)).DESC_ID;
    const int64_t near = AddFace("b.jpg", MakeDescriptor(1, 0.3)).DESC_ID;
    const int64_t far = AddFace("below/c.jpg", MakeDescriptor(1, 0.45)).DESC_ID;
    const int64_t denied = AddFace("below/c.jpg", MakeDescriptor(1, 0.2, 101)).DESC_ID;
    const int64_t other = AddFace("b.jpg", MakeDescriptor(2)).DESC_ID;
    CPersonDataManager& persons = people->Persons();
    const PersonID anna = persons.FindOrAddPerson(u" Anna "_s), bert = persons.FindOrAddPerson(u"Bert"_s);
    EXPECT_EQ(persons.FindOrAddPerson(u"ANNA"_s), anna);
    ASSERT_TRUE(persons.AssignPersonToFace(denied, {}, bert));
    ASSERT_TRUE(persons.AssignPersonToFace(face, {}, anna));
    ASSERT_TRUE(people->Faces().PropagateLabelToNeighbours(face, anna));

    EXPECT_EQ(GetLink(near).ISAUTO, Automatic);
    EXPECT_NEAR(GetLink(near).DISTANCE, 0.3, 1e-3);
    EXPECT_EQ(GetLink(far).ISAUTO, Suggested);
    EXPECT_EQ(GetLink(denied).PERSON_ID, bert);
    EXPECT_EQ(GetLink(other).PERSON_ID, PersonID());
    EXPECT_EQ(persons.GetPersonNameOfFace(near), u"Anna"_s);

    EXPECT_TRUE(persons.DenyFace(far, anna));
    EXPECT_TRUE(persons.ConfirmFace(near, anna));
    for (const int64_t said : {far, near, denied}) { // while a search was looking for somebody
        const CDBRecognizedPersonRec before = GetLink(said);
        EXPECT_FALSE(persons.RenameFace(said, {}, before.PERSON_ID == anna ? bert : anna, Suggested, 0.1));
        EXPECT_EQ(GetLink(said).PERSON_ID, before.PERSON_ID);
        EXPECT_EQ(GetLink(said).ISAUTO, before.ISAUTO);
    }
    EXPECT_EQ(persons.UnassignAllAutoAssignedNames(true), CDBIDSet());
    EXPECT_EQ(GetLink(far).ISAUTO, Denied);
    ASSERT_TRUE(persons.AssignPersonToFace(other, {}, bert, Suggested, 0.4));
    EXPECT_TRUE(persons.ConfirmFace(other, anna));
    EXPECT_EQ(GetLink(other).PERSON_ID, anna) << "who was asked for, though another suggestion came meanwhile";
    ASSERT_TRUE(persons.UnassignFace(other));
    EXPECT_TRUE(persons.ConfirmFace(other, anna));
    EXPECT_EQ(GetLink(other).PERSON_ID, anna) << "also when the suggestion was taken back meanwhile";

    ClosePeople(); // all of it is there after a restart
    OpenPeople();
    EXPECT_EQ(people->Persons().GetPersonNameOfFace(near), u"Anna"_s);
    EXPECT_EQ(GetLink(near).ISAUTO, ByUser);
    const auto match = people->Faces().FindLabelMatchForDescriptor(far);
    ASSERT_TRUE(match);
    EXPECT_EQ(match->personID, anna);
}

TEST_F(PeopleTest, FacesStayWhereTheyAreInADevelopedPictureAlsoWhenNobodySearches)
{
    people->Start();
    const DirEntryRefCountPtr picture = Entry("below/c.jpg");
    const FaceID drawn = people->Faces().AddManualFace(picture, ToBox({0.1, 0.1, 0.2, 0.2}), 0, {});
    const auto getFace = [&] {
        std::vector<CDBFaceRec> faces;
        EXPECT_TRUE(catalog->Read(Request::GetAssetFaceList, faces, picture->GetAssetID(LoadMode::Catalog)));
        return faces.at(0);
    };
    const auto develop = [&](QRectF crop, int quarters = 0) {
        orv::CDevelopParams params;
        params.Crop.Active = params.Rotation.Active = true;
        crop.getCoords(&params.Crop.Left, &params.Crop.Top, &params.Crop.Right, &params.Crop.Bottom);
        params.Rotation.Rotate90 = quarters;
        const bool isNew = crop == QRectF(0, 0, 1, 1) && quarters == 0;
        EXPECT_TRUE(CImageProxyUtil::Store(picture, {isNew ? QString() : orv::SerializeDevelopParams(params)}));
        return getFace();
    };
    const auto expectAt = [](const CDBFaceRec& face, const QRectF& place) {
        const QRectF now = ToPlace(face.display);
        EXPECT_TRUE(IsInPicture(face));
        EXPECT_LT(
            QLineF(now.topLeft(), place.topLeft()).length() + QLineF(now.bottomRight(), place.bottomRight()).length(),
            0.01)
            << now.x() << ' ' << now.y() << ' ' << now.width() << ' ' << now.height();
    };
    expectAt(develop({0, 0, 0.5, 0.5}), {0.2, 0.2, 0.4, 0.4});
    EXPECT_FALSE(IsInPicture(develop({0.5, 0.5, 0.5, 0.5})));
    expectAt(develop({0, 0, 1, 1}, 1), {0.7, 0.1, 0.2, 0.2});
    EXPECT_FALSE(IsInPicture(develop({0.5, 0, 0.5, 1})));
    const CDBFaceRec last = develop({0, 0, 1, 1});
    expectAt(last, {0.1, 0.1, 0.2, 0.2});
    EXPECT_EQ(last.FACE_ID, drawn);

    // Others copy the original back, in which nobody is named.
    develop({0, 0, 0.5, 0.5});
    WritePicture("below/c.jpg");
    expectAt(develop({0, 0, 1, 1}), {0.1, 0.1, 0.2, 0.2});

    const CEditedMarks marks(picture);
    WritePicture("below/c.jpg", 30); // Edit has kept its left half
    marks.Move({60, 40}, {30, 40}, {});
    expectAt(getFace(), {0.2, 0.1, 0.4, 0.2});
    EXPECT_EQ(MakeFaceRegions(picture, people->Persons())->appliedWidth, 30);
}

TEST_F(PeopleTest, FacesAreInTheirPlacesWhenTheOriginalOfALayeredFileIsRestored)
{
    people->Start();
    const DirEntryRefCountPtr picture = Entry("layers.orvc");
    const auto save = [&](QSize size) {
        orv::ImageSaver saver;
        saver.SetExisting(orv::ImageSaver::Existing::Replace);
        EXPECT_EQ(saver.Open(orv::FormatId("ORVC"), picture->GetPath()), orv::PlugInOk);
        QImage page(size, QImage::Format_RGB888);
        page.fill(Qt::blue);
        EXPECT_EQ(saver.WritePage({orv::FromQImage(page)}), orv::PlugInOk);
        EXPECT_EQ(saver.Close(), orv::PlugInOk);
    };
    save({60, 40});
    Scan();
    COriginalsController& originals = data->GetOriginalsController();
    people->Faces().AddManualFace(picture, ToBox({0.1, 0.1, 0.2, 0.2}), 0, {});
    const auto getPlace = [&] {
        std::vector<CDBFaceRec> faces;
        EXPECT_TRUE(catalog->Read(Request::GetAssetFaceList, faces, picture->GetAssetID(LoadMode::Catalog)));
        const QRectF place = ToPlace(faces.at(0).display);
        return QRect(qRound(place.x() * 100), qRound(place.y() * 100), qRound(place.width() * 100),
            qRound(place.height() * 100));
    };
    const auto crop = [&](int before, int now) { // as Edit does it
        const CEditedMarks marks(picture);
        EXPECT_TRUE(originals.KeepOriginal(picture->GetPath()));
        save({now, 40});
        originals.OnReplaced(picture->GetPath());
        marks.Move({before, 40}, {now, 40}, {});
        EXPECT_TRUE(EmbedFaceRegions(picture, people->Persons()));
    };
    for (const bool isTurned : {false, true}) {
        crop(60, 45);
        crop(45, 30);
        EXPECT_EQ(getPlace(), QRect(20, 10, 40, 20));
        if (isTurned) {
            ASSERT_TRUE(CImageProxyUtil::Turn(picture, 90));
            EXPECT_EQ(getPlace(), QRect(70, 20, 20, 40));
            crop(30, 20);
            EXPECT_EQ(getPlace(), QRect(70, 30, 20, 60)) << "it is edited as it lies in its file";
        }
        ASSERT_TRUE(originals.RestoreOriginal(picture));
        EXPECT_EQ(getPlace(), QRect(10, 10, 20, 20));
        const auto inFile = ReadFaceRegions(picture);
        ASSERT_TRUE(inFile && inFile->regions.size() == 1);
        EXPECT_NEAR(inFile->regions[0].x, 0.1, 0.01);
        EXPECT_NEAR(inFile->regions[0].width, 0.2, 0.01);
    }

    // Whom its file doesn't name waits to be written.
    crop(60, 5);
    ASSERT_TRUE(SetFacesPending(picture, false));
    ASSERT_TRUE(originals.RestoreOriginal(picture));
    MetadataValue pending;
    EXPECT_TRUE(picture->GetMetadata(MDSF_DB_FACEDATAPENDING, pending, LoadMode::CatalogAgain));
}

TEST_F(PeopleTest, PersonsAreRenamedMergedAndDeletedWithoutLosingAFace)
{
    const int64_t face = AddFace("a.jpg", MakeDescriptor(1)).DESC_ID;
    CPersonDataManager& persons = people->Persons();
    const PersonID anna = persons.FindOrAddPerson(u"Anna"_s), ann = persons.FindOrAddPerson(u"Ann"_s);
    const DirEntryRefCountPtr picture = Entry("b.jpg");
    const FaceID drawn = people->Faces().AddManualFace(picture, {0.1, 0.1, 0.2, 0.2}, 0, {});
    ASSERT_NE(drawn, FaceID());
    ASSERT_TRUE(persons.AssignPersonToFace(face, {}, ann) && persons.AssignPersonToFace(0, drawn, ann));

    std::vector<std::string> heard;
    const ObserverHandle handle = persons.AddListener({
        .personDeleted = [&](PersonID, const QString& name,
                             const auto& faces) { heard.push_back(name.toStdString() + std::to_string(faces.size())); },
        .personRenamed = [&](PersonID, const QString&, const QString& name) { heard.push_back(name.toStdString()); },
    });
    EXPECT_EQ(persons.GetAllPersonNames(), (QStringList{u"Ann"_s, u"Anna"_s}));
    EXPECT_FALSE(persons.RenamePerson(anna, u"ann"_s)) << "two persons would have one name";
    EXPECT_EQ(persons.GetPersonName(anna), u"Anna"_s);
    EXPECT_TRUE(persons.MergePersons(ann, anna));
    EXPECT_TRUE(persons.DeletePerson(ann));
    EXPECT_TRUE(persons.RenamePerson(anna, u"anna"_s));
    EXPECT_EQ(persons.GetPersonNameOfFace(0, drawn), u"anna"_s);
    EXPECT_TRUE(persons.DeletePerson(anna, handle)) << "who does it isn't told";
    EXPECT_THAT(heard, testing::ElementsAre("Ann0", "anna"));

    EXPECT_EQ(persons.GetPersonNameOfFace(face), QString());
    std::vector<CDBFaceRec> left;
    EXPECT_TRUE(catalog->Read(Request::GetAssetFaceList, left, picture->GetAssetID(LoadMode::Catalog)));
    EXPECT_EQ(left.size(), 1U);
    MetadataValue pending;
    EXPECT_TRUE(Entry("a.jpg")->GetMetadata(MDSF_DB_FACEDATAPENDING, pending, LoadMode::CatalogAgain));
}

TEST_F(PeopleTest, WhoWasNamedIsKnownWhenThePictureComesBackFromTheTrash)
{
    const int64_t found = AddFace("a.jpg", MakeDescriptor(1)).DESC_ID;
    AddFace("a.jpg", MakeDescriptor(2), 0.6); // a search finds it again
    std::vector<CDBDetectedFaceRec> bare(1);  // as it may come with another catalog
    bare[0].ASSET_ID = Entry("a.jpg")->GetAssetID(LoadMode::Catalog);
    ASSERT_TRUE(catalog->Do(Request::AddDetectedFaces, bare));
    CPersonDataManager& persons = people->Persons();
    const FaceID drawn = people->Faces().AddManualFace(Entry("a.jpg"), {0.1, 0.1, 0.2, 0.2}, 0, {});
    ASSERT_TRUE(persons.AssignPersonToFace(found, {}, persons.FindOrAddPerson(u"Anna"_s)));
    ASSERT_TRUE(persons.AssignPersonToFace(0, drawn, persons.FindOrAddPerson(u"Bert"_s)));

    ASSERT_TRUE(Entry("below")->SetExclusionState(true));
    CFileOpRequest leave(FileOpKind::Move);
    leave.AddEntry(Entry("a.jpg"));
    leave.targetFolder = Entry("below");
    int asked = 0;
    leave.decide = [&](FileOpContext& context) {
        asked += context.state == FileOpContext::State::LeavesCatalog;
        return FileOpAnswer::Skip;
    };
    ASSERT_EQ(leave.Run(), FileOpResult::Done);
    EXPECT_EQ(asked, 1) << "names are work, too";

    CFileOpRequest deleting(FileOpKind::Delete);
    deleting.AddEntry(Entry("a.jpg"));
    ASSERT_EQ(deleting.Run(), FileOpResult::Done);
    std::filesystem::rename(orv::ToFileBytes(orv::LocalDataPath(u"Trash/files/a.jpg"_s)), Pictures("a.jpg"));
    Scan();
    std::vector<CDBFaceRec> faces;
    ASSERT_TRUE(catalog->Read(Request::GetAssetFaceList, faces, Entry("a.jpg")->GetAssetID(LoadMode::CatalogAgain)));
    std::map<QString, double> places;
    for (const CDBFaceRec& face : faces)
        places[persons.GetPersonNameOfFace(face.DESC_ID, face.FACE_ID)] = face.display.x;
    EXPECT_EQ(places, (std::map<QString, double>{{u"Anna"_s, 0.2}, {u"Bert"_s, 0.1}}));
    MetadataValue pending;
    EXPECT_TRUE(Entry("a.jpg")->GetMetadata(MDSF_DB_FACEDATAPENDING, pending, LoadMode::CatalogAgain));
}

TEST_F(PeopleTest, SeveralPersonsBecomeOneUntilItIsCancelled)
{
    CPersonDataManager& persons = people->Persons();
    std::vector<int64_t> faces;
    std::vector<PersonID> all;
    for (const int person : {1, 2, 3}) {
        faces.push_back(AddFace("a.jpg", MakeDescriptor(person), 0.2 * person).DESC_ID);
        all.push_back(persons.FindOrAddPerson(u"Anna%1"_s.arg(person)));
        ASSERT_TRUE(persons.AssignPersonToFace(faces.back(), {}, all.back()));
    }

    int asked = 0;
    const PersonMergeResult broken
        = MergePeople(persons, {.persons = all, .name = u"Anna2"_s}, [&] { return ++asked > 1; });
    EXPECT_EQ(broken.target, all[1]);
    EXPECT_FALSE(broken.isNew || broken.isComplete);
    EXPECT_EQ(persons.GetPersonNameOfFace(faces[0]), u"Anna2"_s);
    EXPECT_EQ(persons.GetPersonNameOfFace(faces[2]), u"Anna3"_s);

    const PersonMergeResult merged = MergePeople(persons, {.persons = {all[1], all[2]}, .name = u"Anna"_s});
    EXPECT_TRUE(merged.isNew && merged.isComplete);
    EXPECT_EQ(persons.GetAllPersonNames(), QStringList(u"Anna"_s));
    EXPECT_EQ(persons.GetPersonNameOfFace(faces[2]), u"Anna"_s);

    const PersonID carl = persons.FindOrAddPerson(u"Carl"_s);
    EXPECT_TRUE(MergePeople(persons, {.persons = {merged.target, carl}, .name = u"ANNA"_s}).isComplete);
    EXPECT_EQ(persons.GetAllPersonNames(), QStringList(u"ANNA"_s)) << "spelt as it was typed";
}

TEST_F(PeopleTest, RecognitionIsHeldAgainstWhatPeopleSaid)
{
    const int64_t first = AddFace("a.jpg", MakeDescriptor(1)).DESC_ID;
    const int64_t second = AddFace("b.jpg", MakeDescriptor(1, 0.3)).DESC_ID;
    AddFace("b.jpg", MakeDescriptor(2), 0.6);
    CPersonDataManager& persons = people->Persons();
    const PersonID anna = persons.FindOrAddPerson(u"Anna, the elder: 2"_s);
    EXPECT_EQ(persons.AssignPersonToFaceList({first, second}, anna).size(), 2U);
    const CDirRefTable pictures(std::vector{Entry("a.jpg"), Entry("b.jpg")});
    ASSERT_TRUE(WriteFaceNameSummaries(pictures, persons));
    EXPECT_TRUE(VerifyFaceNames(pictures, people->Faces(), persons, false));
    EXPECT_TRUE(persons.UnassignPersonFromFaces({first, second}));
    EXPECT_FALSE(VerifyFaceNames(pictures, people->Faces(), persons, false));
    EXPECT_TRUE(VerifyFaceNames(pictures, people->Faces(), persons, true));
    EXPECT_EQ(GetLink(second).ISAUTO, Automatic);
}

TEST_F(PeopleTest, ARemovedFaceTakesItsDescriptorAlongWhenNobodyElseHasIt)
{
    const CDBDetectedFaceRec one = AddFace("a.jpg", MakeDescriptor(1)), copy = AddFace("b.jpg", MakeDescriptor(1));
    EXPECT_EQ(one.DESC_ID, copy.DESC_ID) << "equal faces share one";
    EXPECT_TRUE(people->Faces().RemoveFace(Entry("a.jpg"), one.FACE_ID));
    CDBFaceDescriptorRec descriptor;
    EXPECT_TRUE(catalog->Do(Request::GetDescriptorInfo, one.DESC_ID, descriptor));
    bool manualLeft = false;
    EXPECT_TRUE(people->Faces().RemoveFacesOfFile(Entry("b.jpg"), {}, &manualLeft));
    EXPECT_FALSE(catalog->Do(Request::GetDescriptorInfo, one.DESC_ID, descriptor));
}

TEST_F(PeopleTest, WhoWasRemovedStaysAwayAlsoWhenAnotherProgramStillNamesThem)
{
    const auto picture = Entry("a.jpg");
    CFieldChanges others;
    others.SetForeignRegions(
        CRegions::Parse(u"60,40\n0,0.2,0.5,0.1,0.2,9999,0,-1,0,0,0,Anna"_s, CRegions::Kind::Foreign));
    ASSERT_TRUE(WriteFieldChanges(picture->GetPath(), others));
    ASSERT_TRUE(ReadFaceRegions(picture));
    const FaceID anna = people->Faces().AddManualFace(picture, {0.2, 0.3, 0.1, 0.2}, 0, {});
    ASSERT_TRUE(people->Faces().RemoveFace(picture, anna));
    ASSERT_TRUE(picture->WriteMetadataFields({})); // as after a scan
    for (const char* const time : {"once", "again"}) {
        ASSERT_TRUE(EmbedFaceRegions(picture, people->Persons()));
        EXPECT_FALSE(ReadFaceRegions(picture)) << time;
        EXPECT_TRUE(IsAsCataloged(*picture)) << "else nothing more would be written before its next scan";
    }
    EXPECT_TRUE(ReadFaceRegions(picture, CRegions::Kind::Foreign)) << "what others have written stays";

    std::this_thread::sleep_for(std::chrono::milliseconds(20)); // a file system's clock ticks
    ASSERT_TRUE(WriteFieldChanges(picture->GetPath(), others));
    ASSERT_TRUE(EmbedFaceRegions(picture, people->Persons()));
    EXPECT_FALSE(IsAsCataloged(*picture)) << "else no scan would read what others have written meanwhile";
}

TEST_F(PeopleTest, ANameThatWasOnlyGuessedHereIsNewsInAFileThatKnowsIt)
{
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    const int64_t face = AddFace("a.jpg", MakeDescriptor(1)).DESC_ID;
    CPersonDataManager& persons = people->Persons();
    const PersonID anna = persons.FindOrAddPerson(u"Anna"_s);
    const CRegions others
        = CRegions::Parse(u"60,40\n0,0.2,0.4,0.1,0.1,9999,0,-1,0,0,0,Anna"_s, CRegions::Kind::Foreign);
    for (const FaceAssignment state : {Suggested, Automatic, ByUser}) {
        ASSERT_TRUE(persons.AssignPersonToFace(face, {}, anna, state, 0.3));
        EXPECT_EQ(people->Faces().KnowsRegions(picture, others), state == ByUser) << static_cast<int>(state);
        ASSERT_TRUE(persons.UnassignFace(face));
    }
}

TEST_F(PeopleTest, APersonsFirstPictureIsAFaceThatIsTheirs)
{
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    const struct {
        FaceAssignment state;
        bool isShown;
        int64_t face;
    } cases[]{{Denied, false, AddFace("a.jpg", MakeDescriptor(1), 0.1).DESC_ID},
        {Suggested, false, AddFace("a.jpg", MakeDescriptor(2), 0.3).DESC_ID},
        {Automatic, true, AddFace("a.jpg", MakeDescriptor(3), 0.5).DESC_ID}};
    CPersonDataManager& persons = people->Persons();
    const auto getPerson = [&](int64_t face) { return persons.FindOrAddPerson(QString::number(face)); };
    for (const auto& one : cases)
        ASSERT_TRUE(persons.AssignPersonToFace(one.face, {}, getPerson(one.face), one.state, 0.3));

    ASSERT_EQ(people->Faces().GenerateFaceThumbnails(picture, {}), CFaceDataManager::JobResult::Done);
    for (const auto& one : cases)
        EXPECT_EQ(persons.PersonThumbnailExists(getPerson(one.face)), one.isShown) << static_cast<int>(one.state);
    const CRegions others // beside them
        = CRegions::Parse(u"60,40\n0,0.7,0.1,0.1,0.1,9999,0,-1,0,0,0,Zoe"_s, CRegions::Kind::Foreign);
    ASSERT_EQ(people->Faces().ImportFaceRegions(picture, others, {}), CFaceDataManager::RegionResult::Done);
    for (const auto& one : cases)
        EXPECT_EQ(persons.PersonThumbnailExists(getPerson(one.face)), one.isShown) << static_cast<int>(one.state);
}

TEST_F(PeopleTest, AFacesThumbnailShowsItAlsoWhenItMovesMeanwhile)
{
    QImage halves(60, 40, QImage::Format_RGB32);
    halves.fill(Qt::blue);
    QPainter(&halves).fillRect(30, 0, 30, 40, Qt::red);
    ASSERT_TRUE(halves.save(orv::FromFileBytes(Pictures("a.jpg")), nullptr, 95));
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    const FaceID face = people->Faces().AddManualFace(picture, {0.1, 0.2, 0.2, 0.5}, 0, {});
    const auto flip = [&, isFlipped = false]() mutable {
        const auto move = [](ORVCore::CRectRelative box) {
            box.x = 0.7;
            return box;
        };
        isFlipped = isFlipped || people->Faces().MoveFaces(picture, move);
        return false;
    };
    ASSERT_EQ(people->Faces().GenerateFaceThumbnails(picture, flip), CFaceDataManager::JobResult::Done);
    const orv::CDIBPtr thumbnail = catalog->GetFaceThumbnail(face);
    ASSERT_TRUE(thumbnail);
    EXPECT_GT(qRed(orv::ToQImage(thumbnail).pixel(3, 3)), 200);

    // A damaged catalog may say anything.
    const auto lose = [](ORVCore::CRectRelative box) {
        box.x = std::nan("");
        return box;
    };
    ASSERT_TRUE(people->Faces().MoveFaces(picture, lose));
    EXPECT_EQ(people->Faces().GenerateFaceThumbnails(picture, {}), CFaceDataManager::JobResult::Done);
}

TEST_F(PeopleTest, NamesDontStayWhereTheyWereWhenThePictureIsEditedMeanwhile)
{
    const CRegions others = CRegions::Parse(u"60,40\n0,0.7,0.1,0.1,0.1,9999,0,-1,0,0,0,Zoe"_s, CRegions::Kind::Foreign);
    const auto edit = [&] {
        WritePicture("a.jpg");
        return false;
    };
    using enum CFaceDataManager::RegionResult;
    EXPECT_EQ(people->Faces().ImportFaceRegions(Entry("a.jpg"), others, edit), Failed);
    EXPECT_EQ(people->Faces().ImportFaceRegions(Entry("a.jpg"), others, {}), Done);

    // A camera file stays as it is when it is turned.
    ASSERT_EQ(QProcess::execute(
                  u"../../../tools/make-camera-file"_s, {u"xc:red"_s, Entry("a.dng")->GetPath(), u"--size=600x400"_s}),
        0);
    Scan();
    bool isTurned = false;
    const auto turn = [&] {
        if (!std::exchange(isTurned, true))
            EXPECT_TRUE(CImageProxyUtil::Turn(Entry("a.dng"), 180));
        return false;
    };
    EXPECT_EQ(people->Faces().ImportFaceRegions(Entry("a.dng"), others, turn), Failed);

    CFieldChanges changes;
    changes.SetForeignRegions(others);
    ASSERT_TRUE(WriteFieldChanges(Entry("a.dng")->GetPath(), changes));
    const auto before = ReadFaceRegions(Entry("a.dng"));
    ASSERT_TRUE(before);
    EXPECT_TRUE(CImageProxyUtil::Turn(Entry("a.dng"), 180));
    EXPECT_EQ(people->Faces().ImportFaceRegions(Entry("a.dng"), *before, {}), Failed) << "turned since they were read";
    EXPECT_EQ(people->Faces().ImportFaceRegions(Entry("a.dng"), *ReadFaceRegions(Entry("a.dng")), {}), Done);
}

TEST_F(PeopleTest, NamesInFilesComeAlongAlsoWhenNobodyLooksForFaces)
{
    people->Start();
    CFieldChanges others;
    others.SetForeignRegions(
        CRegions::Parse(u"60,40\n0,0.2,0.5,0.1,0.2,9999,0,-1,0,0,0,Anna"_s, CRegions::Kind::Foreign));
    ASSERT_TRUE(WriteFieldChanges(Entry("a.jpg")->GetPath(), others));
    Scan();
    const auto isNamed = [&] {
        std::vector<CDBFaceRec> faces;
        EXPECT_TRUE(catalog->Read(Request::GetAssetFaceList, faces, Entry("a.jpg")->GetAssetID(LoadMode::Catalog)));
        return faces.size() == 1
            && people->Persons().GetPersonNameOfFace(faces[0].DESC_ID, faces[0].FACE_ID) == u"Anna"_s;
    };
    EXPECT_TRUE(QTest::qWaitFor(isNamed, 20'000));
}

TEST_F(PeopleTest, NamesInAFileAreTakenOverWhenItsDriveIsBack)
{
    WritePicture("below/d.jpg");
    LooseCable& cable = LooseCable::Get();
    const DirEntryRefCountPtr picture
        = data->GetEntryForPath(cable.Mount(home.path() + u"/pictures"_s) + u"/below/d.jpg"_s);
    CFieldChanges others;
    others.SetForeignRegions(
        CRegions::Parse(u"60,40\n0,0.2,0.5,0.1,0.2,9999,0,-1,0,0,0,Anna"_s, CRegions::Kind::Foreign));
    ASSERT_TRUE(WriteFieldChanges(Entry("below/d.jpg")->GetPath(), others));
    ASSERT_TRUE(SetNamesLeft(picture, true));
    people->Start();
    for (const bool isPlugged : {false, true}) {
        cable.isPlugged = isPlugged;
        people->OnFilesScanned(CDirRefTable({picture}), false);
        EXPECT_TRUE(QTest::qWaitFor([&] { return people->GetProgress() == CCatalogPeople::Progress(); }, 20'000));
        EXPECT_EQ(AreNamesLeft(picture), !isPlugged);
    }
    EXPECT_NE(people->Persons().FindPerson(u"Anna"_s).value, 0);
}

TEST_F(PeopleTest, NamesOnPagesOfAnotherShapeAreTakenOver)
{
    const DirEntryRefCountPtr album = Entry("album.tif");
    orv::ImageSaver saver;
    ASSERT_EQ(saver.Open(orv::FormatId("TIFF"), album->GetPath()), orv::PlugInOk);
    for (const QSize size : {QSize(60, 40), QSize(40, 60)}) {
        QImage page(size, QImage::Format_RGB888);
        page.fill(Qt::blue);
        ASSERT_EQ(saver.WritePage({orv::FromQImage(page)}), orv::PlugInOk);
    }
    ASSERT_EQ(saver.Close(), orv::PlugInOk);
    Scan();
    CPersonDataManager& persons = people->Persons();
    const FaceID face = people->Faces().AddManualFace(album, {0.2, 0.3, 0.1, 0.2}, 1, {});
    ASSERT_TRUE(persons.AssignPersonToFace(0, face, persons.FindOrAddPerson(u"Anna"_s)));
    ASSERT_TRUE(EmbedFaceRegions(album, persons));
    const auto regions = ReadFaceRegions(album);
    ASSERT_TRUE(regions);
    EXPECT_EQ(people->Faces().ImportFaceRegions(album, *regions, {}), CFaceDataManager::RegionResult::Done);
}

// Cameras cut a few rows off, and other programs give the size that is left, as it is stored.
TEST_F(PeopleTest, NamesThatOthersGaveInATurnedCameraFileAreTakenOver)
{
    ASSERT_EQ(QProcess::execute(u"../../../tools/make-camera-file"_s,
                  {u"xc:red"_s, Entry("a.dng")->GetPath(), u"--size=600x404"_s, u"--margin=4"_s, u"--orientation=6"_s}),
        0);
    Scan();
    for (const QString& size : {u"600,400"_s, u"600,404"_s}) {
        const CRegions others
            = CRegions::Parse(size + u"\n0,0.2,0.4,0.1,0.1,9999,0,-1,0,0,0,Anna"_s, CRegions::Kind::Foreign);
        EXPECT_EQ(people->Faces().ImportFaceRegions(Entry("a.dng"), others, {}), CFaceDataManager::RegionResult::Done)
            << size.toStdString();
    }
}

TEST_F(PeopleTest, ANameThatWasCutOffIsNewsWhenItComesBack)
{
    const DirEntryRefCountPtr picture = Entry("below/c.jpg");
    OrvMetadata ben; // another catalog has written it
    ben.Set(OwnKey::Regions, u"60,40\n0,0.7,0.6,0.2,0.3,9999,0,1,1,0,0,Ben"_s);
    ASSERT_TRUE(WriteFileMetadata(picture->GetPath(), {.own = &ben}));
    people->Start();
    orv::CDevelopParams params;
    params.Crop.Active = true;
    params.Crop.Right = params.Crop.Bottom = 0.5;
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {orv::SerializeDevelopParams(params)}));
    EXPECT_FALSE(ReadFaceRegions(picture));
    EXPECT_FALSE(AreNamesLeft(picture));
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {}));
    EXPECT_TRUE(AreNamesLeft(picture)) << "who writes the catalog's names would lose it";
}

TEST_F(PeopleTest, NamesThatTheOriginalDoesntKnowOutliveACropThatCutsThemOff)
{
    const DirEntryRefCountPtr picture = Entry("below/c.jpg");
    people->Start();
    CPersonDataManager& persons = people->Persons();
    const auto name = [&](double x, const QString& who) {
        const FaceID face = people->Faces().AddManualFace(picture, ToBox({x, 0.1, 0.2, 0.3}), 0, {});
        ASSERT_TRUE(persons.AssignPersonToFace(0, face, persons.FindOrAddPerson(who)));
    };
    const auto crop = [&](double top) {
        orv::CDevelopParams params;
        params.Crop.Active = true;
        params.Crop.Top = top;
        ASSERT_TRUE(CImageProxyUtil::Store(picture, {orv::SerializeDevelopParams(params)}));
    };
    const auto getNames = [&] {
        QStringList names;
        for (const FaceRegion& region : ReadFaceRegions(picture).value_or(CRegions()).regions)
            names << region.name;
        names.sort();
        return names.join(u", "_s);
    };
    name(0.1, u"Anna Berg"_s);
    ASSERT_TRUE(people->WriteFacesIntoFile(picture));
    crop(0.1); // the original still calls her Berg
    name(0.6, u"Ben"_s);
    ASSERT_TRUE(persons.RenamePerson(persons.FindOrAddPerson(u"Anna Berg"_s), u"Anna Weber"_s));
    ASSERT_TRUE(people->WriteFacesIntoFile(picture));
    ASSERT_EQ(getNames(), u"Anna Weber, Ben"_s);
    crop(0.6);
    EXPECT_EQ(getNames(), u""_s);
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {}));
    MetadataValue pending;
    EXPECT_TRUE(picture->GetMetadata(MDSF_DB_FACEDATAPENDING, pending, LoadMode::Catalog));
    ASSERT_TRUE(people->WriteFacesIntoFile(picture));
    EXPECT_EQ(getNames(), u"Anna Weber, Ben"_s);
}

TEST_F(PeopleTest, OthersSeeTheFacesOfADevelopedCameraFileInTheWholePictureAndThoseOfItsCopiesInTheCopy)
{
    const DirEntryRefCountPtr picture = Entry("a.dng");
    ASSERT_EQ(QProcess::execute(u"../../../tools/make-camera-file"_s,
                  {u"xc:red"_s, picture->GetPath(), u"--size=600x400"_s, u"--orientation=6"_s}),
        0);
    std::filesystem::copy_file(Pictures("a.dng"), Pictures("a.nef"));
    Scan();
    people->Start();
    const FaceID face = people->Faces().AddManualFace(picture, ToBox({0.1, 0.2, 0.3, 0.2}), 0, {});
    ASSERT_TRUE(people->Persons().AssignPersonToFace(0, face, people->Persons().FindOrAddPerson(u"Anna"_s)));
    const FaceID ofTwin = people->Faces().AddManualFace(Entry("a.nef"), ToBox({0.1, 0.2, 0.3, 0.2}), 0, {});
    orv::CDevelopParams params;
    params.Crop.Active = params.Rotation.Active = true;
    params.Crop.Bottom = 0.5;
    params.Rotation.Rotate90 = 1;
    ASSERT_TRUE(CImageProxyUtil::Store(picture, {orv::SerializeDevelopParams(params)}));
    ASSERT_TRUE(EmbedFaceRegions(picture, people->Persons()));
    orv::SaveAsParams copy{.sourcePath = picture->GetPath(), .targetPath = orv::FromFileBytes(Pictures("copy.jpg"))};
    ASSERT_TRUE(orv::SaveImageAs(copy));

    const auto text = [](const std::optional<CRegions>& regions) {
        if (!regions || regions->regions.size() != 1)
            return u"none"_s;
        const FaceRegion& one = regions->regions[0];
        return u"%1 %2 %3 %4 of %5 %6"_s.arg(one.x, 0, 'f', 2)
            .arg(one.y, 0, 'f', 2)
            .arg(one.width, 0, 'f', 2)
            .arg(one.height, 0, 'f', 2)
            .arg(regions->appliedWidth)
            .arg(regions->appliedHeight);
    };
    const OrvMetadata own = (*ReadFileMetadata(picture->GetPath()))->GetOwn();
    const auto inFile = [&](OwnKey key, CRegions::Kind kind) {
        const OrvMetadataItem* const item = own.FindItem(key);
        return text(CRegions::Parse(item ? item->GetText() : QString(), kind));
    };
    EXPECT_EQ(inFile(OwnKey::Regions, CRegions::Kind::Own), u"0.10 0.20 0.30 0.20 of 400 600"_s);
    EXPECT_EQ(inFile(OwnKey::ForeignRegions, CRegions::Kind::Foreign), u"0.20 0.60 0.20 0.30 of 600 400"_s);
    for (const CRegions::Kind kind : {CRegions::Kind::Own, CRegions::Kind::Foreign}) {
        EXPECT_EQ(text(ReadFaceRegions(Entry("copy.jpg"), kind)), u"0.60 0.20 0.20 0.60 of 600 200"_s);
    }
    EXPECT_EQ(text(ReadFaceRegions(picture)), u"0.60 0.20 0.20 0.60 of 600 200"_s);
    std::vector<CDBFaceRec> faces; // it shares the settings
    ASSERT_TRUE(catalog->Read(Request::GetAssetFaceList, faces, Entry("a.nef")->GetAssetID(LoadMode::Catalog)));
    ASSERT_EQ(faces.size(), 1U);
    EXPECT_EQ(faces[0].FACE_ID, ofTwin);
    EXPECT_NEAR(ToPlace(faces[0].display).x(), 0.6, 0.01);
}

TEST_F(PeopleTest, NamesInADamagedPictureArentTriedForEver)
{
    CFieldChanges others;
    others.SetForeignRegions(
        CRegions::Parse(u"60,40\n0,0.2,0.5,0.1,0.2,9999,0,-1,0,0,0,Anna"_s, CRegions::Kind::Foreign));
    ASSERT_TRUE(WriteFieldChanges(Entry("a.jpg")->GetPath(), others));
    const std::string path = Pictures("a.jpg");
    const QByteArray whole = orv::ReadWholeFile(orv::FromFileBytes(path)).value_or(QByteArray());
    std::filesystem::resize_file(path, static_cast<uintmax_t>(whole.lastIndexOf("\xff\xda"))); // all but its pixels
    Scan();
    ASSERT_TRUE(ReadFaceRegions(Entry("a.jpg")));
    ASSERT_TRUE(SetNamesLeft(Entry("a.jpg"), true));
    people->Start();
    people->OnFilesScanned(CDirRefTable({Entry("a.jpg")}), false);
    EXPECT_TRUE(QTest::qWaitFor([&] { return people->GetProgress() == CCatalogPeople::Progress(); }, 20'000));
    EXPECT_FALSE(AreNamesLeft(Entry("a.jpg")));
}

TEST_F(PeopleTest, ReplacingFacesKeepsThoseThatHaveAnIdAndChangesNothingWhenItFails)
{
    const CDBDetectedFaceRec stays = AddFace("a.jpg", MakeDescriptor(1)),
                             goes = AddFace("a.jpg", MakeDescriptor(2), 0.6);
    std::vector<CDBManualFaceRec> manual(1);
    manual[0].ASSET_ID = stays.ASSET_ID;
    manual[0].ISMANUAL = true;
    manual[0].personID = {4711};
    std::vector<CDBDetectedFaceRec> detected{stays};
    CDBIDVector unused;
    const auto count = [&] {
        std::vector<CDBFaceRec> faces;
        EXPECT_TRUE(catalog->Read(Request::GetAssetFaceList, faces, stays.ASSET_ID));
        return faces.size();
    };
    EXPECT_FALSE(catalog->Do(Request::ReplaceFacesForAsset, stays.ASSET_ID, manual, detected, unused));
    EXPECT_EQ(count(), 2U);
    manual[0].personID = {};
    EXPECT_TRUE(catalog->Do(Request::ReplaceFacesForAsset, stays.ASSET_ID, manual, detected, unused));
    EXPECT_EQ(count(), 2U);
    EXPECT_EQ(unused, CDBIDVector{goes.DESC_ID});
}

TEST_F(PeopleTest, FacesAreFoundByPersonAndFolder)
{
    const int64_t sure = AddFace("a.jpg", MakeDescriptor(1)).DESC_ID;
    const int64_t maybe = AddFace("below/c.jpg", MakeDescriptor(2)).DESC_ID;
    AddFace("b.jpg", MakeDescriptor(3));
    CPersonDataManager& persons = people->Persons();
    const PersonID anna = persons.FindOrAddPerson(u"Anna"_s), nobody = persons.FindOrAddPerson(u"Zoe"_s);
    ASSERT_TRUE(persons.AssignPersonToFace(sure, {}, anna));
    ASSERT_TRUE(persons.AssignPersonToFace(maybe, {}, anna, Suggested, 0.45));

    const int64_t below = Entry("below")->GetCatalogFolderID(false);
    const struct {
        const char* what;
        int64_t folder;
        uint32_t links;
        int64_t expected;
    } cases[]{
        {"all", 0, 0, 2},
        {"named", 0, SearchFlag::ConfirmedLinks, 1},
        {"suggested", 0, SearchFlag::SuggestedLinks, 1},
        {"named below", below, SearchFlag::ConfirmedLinks, 0},
        {"all below", below, 0, 1},
    };
    for (const auto& one : cases) {
        int64_t count = -1;
        EXPECT_TRUE(catalog->Do(Request::GetPersonFaceCount, Request::WhichFaces{anna, one.folder, one.links}, count));
        EXPECT_EQ(count, one.expected) << one.what;
    }
    EXPECT_EQ(Find({.persons = {anna.value}}), std::set<std::string>{"a.jpg"});
    EXPECT_EQ(
        Find({.persons = {anna.value}, .personLinks = SearchFlag::SuggestedLinks}), std::set<std::string>{"c.jpg"});
    std::set<PersonID> there, all;
    EXPECT_TRUE(catalog->Do(Request::GetPersonIDList, below, 0, there, Cancelled()));
    EXPECT_TRUE(catalog->Do(Request::GetPersonIDList, 0, 0, all, Cancelled()));
    EXPECT_THAT(there, UnorderedElementsAre(anna));
    EXPECT_THAT(all, UnorderedElementsAre(anna, nobody));

    size_t streamed = 0;
    CLocalDatabase database(data->GetCatalogPath());
    EXPECT_EQ(Request::StreamPersonFaceAssetList(&database, {anna},
                  [&](std::vector<CDBFaceAssetRec>& piece) { return streamed += piece.size(), true; }),
        CatalogResult::Done);
    EXPECT_EQ(streamed, 2U);
    CDBFacesByDescriptor unnamed;
    EXPECT_TRUE(catalog->Do(Request::GetUnnamedFaceDescriptors, unnamed, Cancelled()));
    EXPECT_EQ(unnamed.size(), 2U) << "a suggestion is no name";
    CollectionClass<CDBFolderRec> folders;
    EXPECT_TRUE(catalog->Do(Request::GetFolderListContainingFaces, folders, Cancelled()));
    EXPECT_EQ(folders.GetCount(), 2U);
}

TEST_F(PeopleTest, ThoseInAPictureThatOthersTookAwayAreSeenAgainWhenItComesBack)
{
    const int64_t face = AddFace("below/c.jpg", MakeDescriptor(1)).DESC_ID;
    AddFace("below/c.jpg", MakeDescriptor(2), 0.6); // nobody knows who that is
    const PersonID anna = people->Persons().FindOrAddPerson(u"Anna"_s);
    ASSERT_TRUE(people->Persons().AssignPersonToFace(face, {}, anna));
    const auto countSeen = [&] {
        int64_t named = -1;
        CDBFacesByDescriptor unnamed;
        CollectionClass<CDBFolderRec> folders;
        CDBFolderPersonFaces byFolder;
        EXPECT_TRUE(catalog->Do(Request::GetPersonFaceCount, Request::WhichFaces{anna}, named));
        EXPECT_TRUE(catalog->Do(Request::GetUnnamedFaceDescriptors, unnamed, Cancelled()));
        EXPECT_TRUE(catalog->Do(Request::GetFolderListContainingFaces, folders, Cancelled()));
        EXPECT_TRUE(catalog->Do(Request::GetAllFolderPersonFaceAssetList, 0U, byFolder, Cancelled()));
        return std::vector{size_t(named), unnamed.size(), size_t(folders.GetCount()), byFolder.size()};
    };
    std::filesystem::rename(Pictures("below/c.jpg"), Pictures("../c.jpg"));
    CFileOpRequest remove(FileOpKind::Delete); // so its record waits elsewhere
    remove.AddEntry(Entry("below"));
    ASSERT_EQ(remove.Run(), FileOpResult::Done);
    EXPECT_THAT(countSeen(), testing::Each(0));
    std::filesystem::rename(Pictures("../c.jpg"), Pictures("c.jpg"));
    Scan();
    EXPECT_THAT(countSeen(), testing::Each(1));
}

TEST_F(PeopleTest, UnnamedFacesAreGroupedAndTheGroupsFollowWhatHappens)
{
    std::vector<int64_t> anna;
    for (int i = 0; i < 4; ++i)
        anna.push_back(AddFace("a.jpg", MakeDescriptor(1, 0.05 * i), 0.1 * i).DESC_ID);
    for (int i = 0; i < 3; ++i)
        AddFace("b.jpg", MakeDescriptor(2, 0.05 * i), 0.1 * i);
    const CDBDetectedFaceRec single = AddFace("below/c.jpg", MakeDescriptor(3));

    CFaceRecognitionClusteringManager& groups = people->Groups();
    std::atomic<int> runs = 0;
    groups.AddObserver({.end = [&](bool completed, bool) { runs += completed; }});
    groups.RequestClustering();
    ASSERT_TRUE(QTest::qWaitFor([&] { return runs == 1; }, 20'000));
    const auto sizes = [&] {
        std::vector<size_t> each;
        const auto clusters = groups.GetClusters();
        for (const FaceCluster& group : clusters ? *clusters : FaceClusters())
            each.push_back(group.size());
        return each;
    };
    EXPECT_THAT(sizes(), testing::ElementsAre(1, 4, 3));

    CPersonDataManager& persons = people->Persons();
    const PersonID person = persons.FindOrAddPerson(u"Anna"_s);
    EXPECT_EQ(persons.AssignPersonToFaceList({anna.begin(), anna.end()}, person).size(), 4U);
    EXPECT_THAT(sizes(), testing::ElementsAre(1, 3)) << "a named group is gone";
    EXPECT_TRUE(persons.UnassignFace(anna[0]));
    EXPECT_THAT(sizes(), testing::ElementsAre(2, 3));
    EXPECT_TRUE(people->Faces().RemoveFace(Entry("below/c.jpg"), single.FACE_ID));
    EXPECT_THAT(sizes(), testing::ElementsAre(1, 3));

    // Who comes back finds the groups as they were, less what was named meanwhile.
    groups.RequestClustering();
    ASSERT_TRUE(QTest::qWaitFor([&] { return runs == 2; }, 20'000));
    groups.StopClustering();
    EXPECT_TRUE(persons.AssignPersonToFace(anna[0], {}, person));
    EXPECT_THAT(sizes(), testing::ElementsAre(0, 3));
    EXPECT_TRUE(persons.UnassignFace(anna[0]));
    EXPECT_FALSE(groups.GetClusters()) << "faces came that have no group yet";
}

TEST_F(PeopleTest, GroupsFollowPicturesThatOthersMove)
{
    people->Start();
    for (int i = 0; i < 3; ++i)
        AddFace("a.jpg", MakeDescriptor(1, 0.05 * i), 0.1 * i);
    CFaceRecognitionClusteringManager& groups = people->Groups();
    groups.RequestClustering();
    ASSERT_TRUE(QTest::qWaitFor([&] { return groups.GetClusters() != nullptr; }, 20'000));

    std::filesystem::rename(Pictures("a.jpg"), Pictures("below/a.jpg"));
    Scan();
    const auto clusters = groups.GetClusters();
    ASSERT_EQ(clusters->size(), 2U);
    for (const CClusterItem& item : clusters->at(1))
        EXPECT_EQ(item.faces.at(0).folderID, Entry("below/a.jpg")->GetFolderID(false));
}

TEST_F(PeopleTest, WithoutModelsNothingIsWrittenAndPeopleAreToldWhy)
{
    if (people->Faces().GetModelProblem().isEmpty())
        GTEST_SKIP() << "the models are installed";
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    EXPECT_EQ(
        people->Faces().DetectFacesInFile(picture, {.onRequest = true}, {}), CFaceDataManager::JobResult::NothingDone);
    EXPECT_FALSE(IsFaceDetectionUpToDate(picture, false));
}

TEST_F(PeopleTest, WhatIsDeletedNoLongerWaitsToBeSearched)
{
    people->Suspend();
    people->Start();
    people->QueueDetection(CDirRefTable({Entry("a.jpg"), Entry("b.jpg"), Entry("below/c.jpg")}), {.force = true});
    ASSERT_EQ(people->GetProgress().waiting, 3U);
    const CDirRefTable moved({Entry("a.jpg")});
    people->OnFilesChanged(CDirRefTable({moved[0], Entry("below")}), moved);
    EXPECT_EQ(people->GetProgress().waiting, 2U);
}

TEST_F(PeopleTest, WhoWantsASecondSearchGetsItAlsoAfterTheNextStart)
{
    CDirRefTable pictures({Entry("a.jpg")});
    ASSERT_TRUE(SetSearched(pictures[0], GetCurrentFileTime()));
    people->Suspend();
    people->Start();
    people->QueueDetection(pictures, {.force = true});
    pictures = {};
    ClosePeople();
    OpenPeople();
    EXPECT_FALSE(IsFaceDetectionUpToDate(Entry("a.jpg"), false));
}

TEST_F(PeopleTest, RemovingEverythingLeavesAnEmptyCatalogOfFaces)
{
    const int64_t face = AddFace("a.jpg", MakeDescriptor(1)).DESC_ID;
    ASSERT_TRUE(people->Persons().AssignPersonToFace(face, {}, people->Persons().FindOrAddPerson(u"Anna"_s)));
    ASSERT_TRUE(SetSearched(Entry("a.jpg"), GetCurrentFileTime()));
    EXPECT_TRUE(people->RemoveAllFaceData());
    EXPECT_TRUE(people->Persons().GetAllPersonNames().isEmpty());
    CDBIDVector descriptors;
    EXPECT_TRUE(catalog->Do(Request::GetAllDescriptorIDs, descriptors));
    EXPECT_TRUE(descriptors.IsEmpty());
    Entry("a.jpg")->ForgetRecord();
    EXPECT_FALSE(IsFaceDetectionUpToDate(Entry("a.jpg"), false));
}

} // namespace
