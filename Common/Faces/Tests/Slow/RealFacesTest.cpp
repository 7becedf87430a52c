// With the program's own models and photographs of people, which tools/get-models puts beside the build.
#include "Common/Faces/Engine/CFaceModels.h"
#include "Common/Faces/FaceEntries.h"
#include "Common/Faces/FaceImages.h"
#include "Common/Faces/FaceRegions.h"
#include "Common/Faces/Tests/PeopleFixture.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Vision/VisionModule.h"

#include <QPainter>
#include <QProcess>

#include <fstream>

namespace {

constexpr int Samples = 6;

QString SamplePath(int number)
{
    return QCoreApplication::applicationDirPath() + u"/../test-data/faces/sample%1.jpg"_s.arg(number);
}

orv::CDIBPtr ToPage(const QImage& picture)
{
    return orv::FromQImage(picture.convertToFormat(QImage::Format_RGB888));
}

QString OutputOf(const QString& program, const QStringList& arguments)
{
    QProcess process;
    process.start(program, arguments);
    return process.waitForFinished(60'000) && process.exitCode() == 0 ? QString::fromUtf8(process.readAll()).trimmed()
                                                                      : u"failed"_s;
}

struct Descriptors {
    explicit Descriptors(CFaceDetection& models, const QImage& picture)
    {
        const orv::CDIBPtr page = ToPage(picture);
        const auto faces = models.DetectFaces(page, {});
        EXPECT_TRUE(faces);
        for (const DetectedFace& face : faces ? *faces : std::vector<DetectedFace>()) {
            const auto descriptor = models.GetFaceDescriptor(page, face);
            EXPECT_TRUE(descriptor);
            all.push_back(descriptor.value_or(FaceDescriptor()));
        }
    }
    std::vector<FaceDescriptor> all;
};

TEST(RealFaces, AreFoundAndRecognizedAgainInOtherPictures)
{
    CFaceModels models([] {});
    const auto detection = models.Borrow();
    ASSERT_TRUE(detection) << models.GetProblem().toStdString();
    size_t found = 0, again = 0;
    double nearestOther = 10;
    for (int i = 1; i <= Samples; ++i) {
        const QImage photo(SamplePath(i));
        ASSERT_FALSE(photo.isNull());
        const Descriptors faces(*detection, photo);
        found += faces.all.size();
        for (size_t a = 0; a < faces.all.size(); ++a)
            for (size_t b = 0; b < a; ++b)
                nearestOther = std::min(nearestOther, GetDistance(faces.all[a], faces.all[b]));

        QImage dark = photo.convertToFormat(QImage::Format_RGB32);
        QPainter(&dark).fillRect(dark.rect(), QColor(0, 0, 0, 110));
        const QImage variants[]{photo.scaledToWidth(photo.width() / 2, Qt::SmoothTransformation),
            photo.mirrored(true, false), photo.transformed(QTransform().rotate(12), Qt::SmoothTransformation),
            photo.convertToFormat(QImage::Format_Grayscale8), dark};
        for (const QImage& variant : variants) {
            const Descriptors others(*detection, variant);
            again += static_cast<size_t>(std::ranges::count_if(faces.all, [&](const FaceDescriptor& face) {
                return std::ranges::any_of(
                    others.all, [&](const FaceDescriptor& other) { return GetDistance(face, other) <= 0.35; });
            }));
        }
    }
    EXPECT_GE(found, 21U);
    EXPECT_GE(again, 100U);
    EXPECT_GT(nearestOther, 0.5);
    for (const char* const nobody : {"IMG_1054.JPG", "IMG_20200827_231612.jpg"}) {
        const QImage photo(u"/usr/share/forensics-samples/original-files/pic1/"_s + QLatin1String(nobody));
        ASSERT_FALSE(photo.isNull());
        EXPECT_TRUE(Descriptors(*detection, photo).all.empty()) << nobody;
    }
}

TEST(RealFaces, AreFoundLyingWhenThePictureIsSearchedAtOtherAnglesToo)
{
    const auto vision = orv::GetVision();
    ASSERT_TRUE(vision);
    const auto networks = (*vision)->LoadFaceNetworks(QCoreApplication::applicationDirPath().toStdString() + "/Models");
    ASSERT_TRUE(networks);
    const auto find = [&](const QImage& picture, orv::FaceAngles angles) {
        const orv::CDIBPtr page = ToPage(picture);
        std::vector<std::pair<QPoint, FaceDescriptor>> faces;
        const auto found = (*networks)->Detect(
            orv::ToVisionImage(page), [](int, int) { return true; }, angles);
        EXPECT_TRUE(found);
        for (const orv::FoundFace& face : found.value_or(std::vector<orv::FoundFace>()))
            faces.emplace_back(QPoint(face.x + face.width / 2, face.y + face.height / 2),
                (*networks)->Describe(orv::ToVisionImage(page), face).value_or(FaceDescriptor()));
        return faces;
    };
    const QImage photo(SamplePath(1));
    const auto upright = find(photo, {});
    const auto lying = find(photo.transformed(QTransform().rotate(-90)), {.first = 0, .last = 90, .step = 90});
    ASSERT_EQ(lying.size(), upright.size()) << "each once";
    for (const auto& [place, face] : upright) {
        const auto same
            = std::ranges::min_element(lying, {}, [&](const auto& it) { return GetDistance(face, it.second); });
        EXPECT_LT(GetDistance(face, same->second), 0.3);
        const QPoint there(place.y(), photo.width() - place.x());
        EXPECT_LT((same->first - there).manhattanLength(), photo.width() / 20);
    }
}

class PicturesOfPeople : public PeopleTest {
protected:
    void SetUp() override { }

    void Start()
    {
        Open();
        people = std::make_shared<CCatalogPeople>(*data, FaceSettings());
        people->Start();
        catalog = std::make_unique<CFaceCatalog>(*data->GetDatabase());
    }
    void WaitForFaces()
    {
        ASSERT_TRUE(QTest::qWaitFor([&] { return people->GetProgress() == CCatalogPeople::Progress(); }, 120'000));
    }
    std::vector<CDBFaceRec> FacesOf(const std::string& picture)
    {
        std::vector<CDBFaceRec> faces;
        EXPECT_TRUE(
            catalog->Read(Request::GetAssetFaceList, faces, Entry(picture)->GetAssetID(LoadMode::CatalogAgain)));
        return faces;
    }
    std::set<std::string> NamesIn(const std::string& picture)
    {
        std::set<std::string> names;
        for (const CDBFaceRec& face : FacesOf(picture))
            if (const QString name = people->Persons().GetPersonNameOfFace(face.DESC_ID, face.FACE_ID); !name.isEmpty())
                names.insert(name.toStdString());
        return names;
    }
    void Save(const QImage& picture, const std::string& name)
    {
        ASSERT_TRUE(picture.save(orv::FromFileBytes(Pictures(name)), nullptr, 95));
    }
};

TEST_F(PicturesOfPeople, AreSearchedInTheBackgroundAlsoAfterARestart)
{
    for (int i = 1; i <= Samples; ++i)
        ASSERT_TRUE(QFile::copy(SamplePath(i), orv::FromFileBytes(Pictures("s" + std::to_string(i) + ".jpg"))));
    const QImage photo(SamplePath(1));
    Save(photo.convertToFormat(QImage::Format_Grayscale16), "grey.png");
    Save(photo.scaled(1, 1), "tiny.png");
    ASSERT_NE(
        OutputOf(u"convert"_s, {SamplePath(1), SamplePath(2), orv::FromFileBytes(Pictures("pages.tif"))}), u"failed"_s);
    std::ofstream(Pictures("damaged.jpg")) << "\xff\xd8 nothing more";
    Start();
    Scan();
    ClosePeople();
    Start();
    WaitForFaces();
    size_t count = 0;
    for (int i = 1; i <= Samples; ++i)
        count += FacesOf("s" + std::to_string(i) + ".jpg").size();
    EXPECT_GE(count, 21U);
    EXPECT_EQ(FacesOf("grey.png").size(), FacesOf("s1.jpg").size());
    EXPECT_TRUE(FacesOf("tiny.png").empty());
    EXPECT_EQ(FacesOf("pages.tif").size(), FacesOf("s1.jpg").size() + FacesOf("s2.jpg").size());
    EXPECT_TRUE(IsFaceDetectionUpToDate(Entry("s1.jpg"), true));

    // What people said outlives another search.
    const std::vector<CDBFaceRec> faces = FacesOf("s1.jpg");
    ASSERT_GE(faces.size(), 2U);
    CPersonDataManager& persons = people->Persons();
    const PersonID anna = persons.FindOrAddPerson(u"Anna"_s);
    ASSERT_TRUE(persons.AssignPersonToFace(faces[0].DESC_ID, {}, anna));
    ASSERT_TRUE(persons.AssignPersonToFace(faces[1].DESC_ID, {}, anna, FaceAssignment::Suggested, 0.45));
    ASSERT_TRUE(persons.DenyFace(faces[1].DESC_ID, anna));
    EXPECT_EQ(people->Faces().DetectFacesInFile(Entry("s1.jpg"), {.force = true, .onRequest = true}, {}),
        CFaceDataManager::JobResult::Done);
    EXPECT_EQ(FacesOf("s1.jpg").size(), faces.size());
    EXPECT_EQ(NamesIn("s1.jpg"), std::set<std::string>{"Anna"});
    EXPECT_EQ(GetLink(faces[1].DESC_ID).ISAUTO, FaceAssignment::Denied);
}

TEST_F(PicturesOfPeople, WaitForTheScanWhenOthersHavePutThemUnderOldNames)
{
    ASSERT_TRUE(QFile::copy(SamplePath(1), orv::FromFileBytes(Pictures("a.jpg"))));
    Open();
    Scan();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    ASSERT_TRUE(SetQueued(Entry("a.jpg"), true));
    Close();
    std::filesystem::rename(Pictures("a.jpg"), Pictures("lake.jpg"));
    ASSERT_TRUE(QFile::copy(SamplePath(2), orv::FromFileBytes(Pictures("a.jpg"))));
    Start();
    WaitForFaces();
    Scan();
    EXPECT_EQ(Entry("lake.jpg")->GetRating(LoadMode::CatalogAgain), 4);
    EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::CatalogAgain), 0);
    WaitForFaces();
    EXPECT_TRUE(IsFaceDetectionUpToDate(Entry("lake.jpg"), true));
    EXPECT_TRUE(IsFaceDetectionUpToDate(Entry("a.jpg"), true));
}

TEST_F(PicturesOfPeople, KeepTheirNamesWhenTheyAreCropped)
{
    const QImage photo(SamplePath(1));
    Save(photo, "a.jpg");
    Start();
    Scan();
    WaitForFaces();
    std::vector<CDBFaceRec> faces = FacesOf("a.jpg");
    ASSERT_GE(faces.size(), 3U);
    std::ranges::sort(faces, {}, [](const CDBFaceRec& face) { return face.display.x; });
    CPersonDataManager& persons = people->Persons();
    const char* names[]{"Anna", "Bert", "Carl"};
    for (size_t i = 0; i < 3; ++i)
        ASSERT_TRUE(persons.AssignPersonToFace(faces[i].DESC_ID, {}, persons.FindOrAddPerson(QLatin1String(names[i]))));
    const FaceID drawn = people->Faces().AddManualFace(Entry("a.jpg"), {0.9, 0.1, 0.05, 0.1}, 0, {});

    const double cut = (faces[0].display.x + faces[0].display.width + faces[1].display.x) / 2;
    const int left = static_cast<int>(cut * photo.width());
    Save(photo.copy(left, 0, photo.width() - left, photo.height()), "a.jpg");
    people->OnPixelsChanged(CDirRefTable({Entry("a.jpg")}));
    WaitForFaces();
    const auto placeBefore = [&](const CDBFaceRec& face) {
        return face.FACE_ID == drawn ? 0.9 : std::ranges::find(faces, face.FACE_ID, &CDBFaceRec::FACE_ID)->display.x;
    };
    EXPECT_EQ(NamesIn("a.jpg"), (std::set<std::string>{"Anna", "Bert", "Carl"})) << "also who isn't there any more";
    for (const CDBFaceRec& face : FacesOf("a.jpg")) {
        EXPECT_EQ(IsInPicture(face), face.FACE_ID != faces[0].FACE_ID);
        if (IsInPicture(face))
            EXPECT_NEAR(face.display.x, (placeBefore(face) - cut) / (1 - cut), 0.02);
    }

    Save(photo, "a.jpg"); // the original is restored
    people->OnPixelsChanged(CDirRefTable({Entry("a.jpg")}));
    WaitForFaces();
    EXPECT_EQ(NamesIn("a.jpg"), (std::set<std::string>{"Anna", "Bert", "Carl"}));
    EXPECT_EQ(FacesOf("a.jpg").size(), faces.size() + 1);
    for (const CDBFaceRec& face : FacesOf("a.jpg"))
        EXPECT_NEAR(face.display.x, placeBefore(face), 0.02);
}

TEST_F(PicturesOfPeople, KeepANameThatWasDrawnWhereNobodyIsFound)
{
    QImage photo(u"/usr/share/forensics-samples/original-files/pic1/IMG_20200827_231612.jpg"_s);
    ASSERT_FALSE(photo.isNull());
    photo = photo.scaledToWidth(1500, Qt::SmoothTransformation);
    Save(photo, "a.jpg");
    Start();
    Scan();
    WaitForFaces();
    const FaceID drawn = people->Faces().AddManualFace(Entry("a.jpg"), {0.2, 0.3, 0.1, 0.2}, 0, {});
    ASSERT_EQ(people->Faces().GenerateFaceThumbnails(Entry("a.jpg"), {}), CFaceDataManager::JobResult::Done);
    CPersonDataManager& persons = people->Persons();
    ASSERT_TRUE(persons.AssignPersonToFace(0, drawn, persons.FindOrAddPerson(u"Anna"_s)));

    const int w = photo.width(), h = photo.height();
    const CRegions ofPhone = CRegions::Parse( // at the same place, without a name
        u"%1,%2\n0,0.2,0.5,0.1,0.2,9999,0,-1,0,0,0,"_s.arg(w).arg(h), CRegions::Kind::Foreign);
    ASSERT_EQ(ofPhone.regions.size(), 1U);
    EXPECT_EQ(people->Faces().ImportFaceRegions(Entry("a.jpg"), ofPhone, {}), CFaceDataManager::RegionResult::Done);
    EXPECT_EQ(NamesIn("a.jpg"), std::set<std::string>{"Anna"});
    const struct {
        QRect rest;
        double x, width; // 0: not in it
    } cases[] = {{{0, 0, w, h}, 0.2, 0.1}, {{w / 10, h / 10, w / 2, h * 8 / 10}, 0.2, 0.2},
        {{w / 2, 0, w / 2, h}, 0, 0}, {{0, 0, w, h}, 0.2, 0.1}};
    for (const auto& [rest, x, width] : cases) {
        Save(photo.copy(rest), "a.jpg");
        people->OnPixelsChanged(CDirRefTable({Entry("a.jpg")}));
        WaitForFaces();
        ASSERT_EQ(FacesOf("a.jpg").size(), 1U);
        EXPECT_NEAR(FacesOf("a.jpg")[0].display.x, x, 0.02);
        EXPECT_NEAR(FacesOf("a.jpg")[0].display.width, width, 0.02);
        EXPECT_EQ(NamesIn("a.jpg"), std::set<std::string>{"Anna"});
    }
}

TEST_F(PicturesOfPeople, KeepANameThatIsGivenWhileASearchNoLongerFindsTheFace)
{
    const auto makePages = [&](const char* name, const QStringList& first) {
        ASSERT_NE(OutputOf(u"convert"_s, first + QStringList{SamplePath(2), orv::FromFileBytes(Pictures(name))}),
            u"failed"_s);
    };
    const QStringList nobody{u"-size"_s, u"640x480"_s, u"xc:grey"_s};
    makePages("a.tif", {SamplePath(1)});
    makePages("other.tif", nobody);
    Start();
    Scan();
    WaitForFaces();
    const std::vector<CDBFaceRec> faces = FacesOf("a.tif");
    const auto face = std::ranges::find(faces, 0, &CDBFaceRec::PAGE_NUM);
    ASSERT_NE(face, faces.end());
    makePages("a.tif", nobody);

    int asked = 0;
    const auto search = [&](const char* name, int last) {
        asked = 0;
        const auto isCancelled = [&] {
            if (++asked == last)
                people->Persons().AssignPersonToFace(face->DESC_ID, {}, people->Persons().FindOrAddPerson(u"Anna"_s));
            return false;
        };
        EXPECT_EQ(people->Faces().DetectFacesInFile(Entry(name), {.force = true, .onRequest = true}, isCancelled),
            CFaceDataManager::JobResult::Done);
    };
    search("other.tif", 0);
    search("a.tif", asked * 3 / 4); // while the second page is searched; how often it asks differs a little
    EXPECT_EQ(NamesIn("a.tif"), std::set<std::string>{"Anna"});
}

TEST_F(PicturesOfPeople, AreOneFaceEachAlsoWhenSomebodyDrewItBeforeTheSearch)
{
    const QImage photo(SamplePath(1));
    Save(photo, "a.jpg");
    CFaceModels models([] {});
    const auto found = models.Borrow()->DetectFaces(ToPage(photo), {});
    ASSERT_TRUE(found && found->size() >= 2);
    Start();
    people->SetSettings({.detection = false});
    Scan();
    CFaceDataManager& faces = people->Faces();
    CPersonDataManager& persons = people->Persons();
    const auto draw = [&](ORVCore::CRectRelative box, const QString& name) {
        const FaceID id = faces.AddManualFace(Entry("a.jpg"), box, 0, {});
        EXPECT_TRUE(persons.AssignPersonToFace(0, id, persons.FindOrAddPerson(name)));
        return id;
    };
    ORVCore::CRectRelative box = (*found)[0].box;
    box.x -= box.width / 5;
    box.width *= 1.4;
    const FaceID anna = draw(box, u"Anna"_s), all = draw({0, 0, 1, 1}, u"The family"_s);
    for (int i = 0; i < 2; ++i) { // the second search finds nothing to do
        ASSERT_EQ(faces.DetectFacesInFile(Entry("a.jpg"), {.force = true, .onRequest = true}, {}),
            CFaceDataManager::JobResult::Done);
        const std::vector<CDBFaceRec> now = FacesOf("a.jpg");
        EXPECT_EQ(now.size(), found->size() + 1);
        EXPECT_EQ(NamesIn("a.jpg"), (std::set<std::string>{"Anna", "The family"}));
        const auto its = std::ranges::find(now, anna, &CDBFaceRec::FACE_ID);
        ASSERT_NE(its, now.end());
        EXPECT_NEAR(its->display.width, box.width, 1e-6);
        EXPECT_EQ(GetLink(its->DESC_ID).ISAUTO, FaceAssignment::ByUser) << "others may have the name, too";
        EXPECT_TRUE(std::ranges::find(now, all, &CDBFaceRec::FACE_ID)->ISMANUAL);
    }
}

TEST_F(PicturesOfPeople, KeepTheOnlyNameWhenTheyAreTurnedAndWhenItIsCutOff)
{
    const QImage photo(SamplePath(1));
    CFaceModels models([] {});
    const auto found = models.Borrow()->DetectFaces(ToPage(photo), {});
    ASSERT_TRUE(found && !found->empty());
    const orv::FoundFace& face = found->front().found;
    const QImage head = photo.copy(face.squareX - face.side / 2, face.squareY - face.side / 2, 2 * face.side,
        2 * face.side); // black beyond the edge
    QImage picture(2 * head.width(), head.height(), QImage::Format_RGB32);
    QPainter painter(&picture);
    QLinearGradient sky(0, 0, picture.width(), picture.height());
    sky.setColorAt(0, Qt::darkBlue);
    sky.setColorAt(1, Qt::white);
    painter.fillRect(picture.rect(), sky);
    painter.drawImage(0, 0, head);
    painter.end();
    Save(picture, "a.jpg");
    Start();
    Scan();
    WaitForFaces();
    const std::vector<CDBFaceRec> faces = FacesOf("a.jpg");
    ASSERT_EQ(faces.size(), 1U);
    CPersonDataManager& persons = people->Persons();
    ASSERT_TRUE(persons.AssignPersonToFace(faces[0].DESC_ID, {}, persons.FindOrAddPerson(u"Anna"_s)));

    Save(picture.transformed(QTransform().rotate(90)), "a.jpg"); // as a batch tool does it: nobody is found lying
    people->OnPixelsChanged(CDirRefTable({Entry("a.jpg")}));
    WaitForFaces();
    ASSERT_EQ(NamesIn("a.jpg"), std::set<std::string>{"Anna"});
    EXPECT_NEAR(FacesOf("a.jpg")[0].display.y, 1 - faces[0].display.x - faces[0].display.width, 0.02);

    Save(picture.copy(head.width(), 0, head.width(), head.height()), "a.jpg");
    people->OnPixelsChanged(CDirRefTable({Entry("a.jpg")}));
    ClosePeople(); // before anything was searched
    Start();
    WaitForFaces();
    EXPECT_FALSE(IsInPicture(FacesOf("a.jpg").at(0)));
    EXPECT_EQ(NamesIn("a.jpg"), std::set<std::string>{"Anna"}) << "a person said so";
}

TEST_F(PicturesOfPeople, AreSearchedAsFarAsADamagedFileCanBeRead)
{
    const auto damage = [this](const std::string& name) {
        const std::filesystem::path path = Pictures(name);
        std::filesystem::resize_file(path, std::filesystem::file_size(path) * 7 / 10);
    };
    Save(QImage(SamplePath(1)), "whole.jpg");
    Save(QImage(SamplePath(1)), "half.jpg");
    damage("half.jpg");
    Start();
    Scan();
    WaitForFaces();
    EXPECT_FALSE(FacesOf("half.jpg").empty());

    const size_t before = FacesOf("whole.jpg").size();
    damage("whole.jpg");
    people->OnPixelsChanged(CDirRefTable({Entry("whole.jpg")}));
    WaitForFaces();
    EXPECT_EQ(FacesOf("whole.jpg").size(), before) << "nobody knows what the rest shows";
}

// Others exchange the pictures' names alone.
TEST_F(PicturesOfPeople, DontGetTheNamesInTheSidecarOfAnother)
{
    const QImage photo(SamplePath(1));
    QImage landscape(photo.size(), QImage::Format_RGB32); // in another shape no names would fit
    landscape.fill(Qt::darkGreen);
    Save(photo, "a.bmp");
    Save(landscape, "b.bmp");
    const auto time = std::filesystem::last_write_time(Pictures("a.bmp"));
    std::filesystem::last_write_time(Pictures("b.bmp"), time - std::chrono::hours(1)); // else nothing tells them apart
    Start();
    Scan();
    WaitForFaces();
    const auto faces = FacesOf("a.bmp");
    ASSERT_FALSE(faces.empty());
    ASSERT_TRUE(people->Persons().AssignPersonToFace(
        faces[0].DESC_ID, {}, people->Persons().FindOrAddPerson(u"Anna"_s), FaceAssignment::ByUser));
    ASSERT_TRUE(people->WriteFacesIntoFile(Entry("a.bmp")));

    std::filesystem::rename(Pictures("a.bmp"), Pictures("c"));
    std::filesystem::rename(Pictures("b.bmp"), Pictures("a.bmp"));
    std::filesystem::rename(Pictures("c"), Pictures("b.bmp"));
    Scan();
    WaitForFaces();
    EXPECT_TRUE(FacesOf("a.bmp").empty());
    EXPECT_EQ(NamesIn("b.bmp"), std::set<std::string>{"Anna"});
    for (const char* const name : {"a.bmp", "b.bmp"}) {
        MetadataValue waits;
        EXPECT_TRUE(Entry(name)->GetMetadata(MDSF_DB_FACEDATAPENDING, waits, LoadMode::CatalogAgain)) << name;
        EXPECT_TRUE(people->WriteFacesIntoFile(Entry(name)));
    }
    EXPECT_FALSE(std::filesystem::exists(Pictures("a.bmp.xmp"))) << "nothing remains to be said";
    const auto regions = ReadFaceRegions(Entry("b.bmp"));
    ASSERT_TRUE(regions);
    EXPECT_TRUE(std::ranges::any_of(regions->regions, [](const auto& face) { return face.name == u"Anna"; }));
}

TEST_F(PicturesOfPeople, NamesGoThroughFilesAlsoOfTurnedPictures)
{
    // Stored lying on its left side; other programs count from there.
    const QImage photo(SamplePath(1));
    Save(photo.transformed(QTransform().rotate(-90)), "turned.jpg");
    CFaceModels models([] {});
    const auto detection = models.Borrow();
    ASSERT_TRUE(detection);
    const auto faces = detection->DetectFaces(ToPage(photo), {});
    ASSERT_TRUE(faces && faces->size() >= 2);
    const char* names[]{"Anna", "Bert"};
    QStringList list;
    for (size_t i = 0; i < 2; ++i) {
        const auto& box = (*faces)[i].box;
        const double middle = box.x + box.width / 2, fromTop = 1 - box.y - box.height / 2;
        list << u"{Name=%1,Type=Face,Area={X=%2,Y=%3,W=%4,H=%5,Unit=normalized}}"_s.arg(QLatin1String(names[i]))
                    .arg(fromTop)
                    .arg(1 - middle)
                    .arg(box.height)
                    .arg(box.width);
    }
    const QString path = orv::FromFileBytes(Pictures("turned.jpg"));
    ASSERT_NE(OutputOf(u"exiftool"_s,
                  {u"-overwrite_original"_s, u"-Orientation#=6"_s,
                      u"-RegionInfo={AppliedToDimensions={W=%1,H=%2,Unit=pixel},RegionList=[%3]}"_s.arg(photo.height())
                          .arg(photo.width())
                          .arg(list.join(u',')),
                      path}),
        u"failed"_s);

    const auto expectNames = [&] {
        for (const CDBFaceRec& face : FacesOf("turned.jpg"))
            for (size_t i = 0; i < 2; ++i)
                if (FaceRectsOverlap(face.display, (*faces)[i].box)) {
                    EXPECT_EQ(
                        people->Persons().GetPersonNameOfFace(face.DESC_ID, face.FACE_ID).toStdString(), names[i]);
                }
        EXPECT_EQ(NamesIn("turned.jpg"), (std::set<std::string>{names[0], names[1]}));
    };
    Start();
    Scan();
    WaitForFaces();
    expectNames();
    EXPECT_EQ(FacesOf("turned.jpg").size(), faces->size());

    ASSERT_TRUE(people->Persons().RenamePerson(people->Persons().FindPerson(u"Bert"_s), u"Carl"_s));
    names[1] = "Carl";
    ASSERT_TRUE(EmbedFaceRegions(Entry("turned.jpg"), people->Persons()));
    EXPECT_EQ(OutputOf(u"exiftool"_s, {u"-s3"_s, u"-RegionName"_s, path}), u"Anna, Carl"_s);

    ClosePeople(); // and into an empty catalog
    std::filesystem::remove_all(home.path().toStdString() + "/catalog");
    Start();
    people->Suspend();
    Scan();
    ASSERT_TRUE(people->WriteFacesIntoFile(Entry("turned.jpg"))) << "which doesn't know them yet";
    EXPECT_EQ(OutputOf(u"exiftool"_s, {u"-s3"_s, u"-RegionName"_s, path}), u"Anna, Carl"_s);
    people->Resume();
    Scan();
    WaitForFaces();
    expectNames();

    // Names that nobody wants stay in the file, until they are wanted or it is written.
    for (const bool writes : {false, true}) {
        ClosePeople();
        std::filesystem::remove_all(home.path().toStdString() + "/catalog");
        Start();
        people->SetSettings({.takesNames = false});
        Scan();
        WaitForFaces();
        EXPECT_EQ(FacesOf("turned.jpg").size(), faces->size());
        EXPECT_EQ(NamesIn("turned.jpg"), std::set<std::string>());
        if (writes) {
            ASSERT_TRUE(people->WriteFacesIntoFile(Entry("turned.jpg")));
        } else {
            people->SetSettings({});
            const std::filesystem::path photoPath = Pictures("turned.jpg"), away = home.path().toStdString() + "/away";
            const CDirRefTable waiting({Entry("turned.jpg")});
            std::filesystem::rename(photoPath, away); // its drive goes before its turn comes
            people->OnFilesScanned(waiting, false);
            WaitForFaces();
            std::filesystem::rename(away, photoPath);
            Scan();
            WaitForFaces();
        }
        expectNames();
        EXPECT_EQ(OutputOf(u"exiftool"_s, {u"-s3"_s, u"-RegionName"_s, path}), u"Anna, Carl"_s);
    }
}

} // namespace
