// Times the search for faces beside Debian's `facedetect`, and the grouping of faces that nobody has named.
//
//   bench-people PICTURE...      both, each picture as a scan takes it
//   bench-people                 only the grouping, of 20,000 and 100,000 faces
//   bench-people --fill CATALOG  gives a catalog 100,000 faces and 500 persons, to try the program with. One folder of
//   it
//                                has to have faces already
#include "bench/PictureBench.h"
#include "Common/Faces/CFaceCatalog.h"
#include "Common/Faces/Engine/CDLibFaceRecognition.h"
#include "Common/Faces/Engine/CFaceDescriptorStore.h"
#include "Common/Faces/Engine/CFaceModels.h"
#include "Common/Faces/Engine/FaceClusterer.h"
#include "Common/Faces/FaceImages.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"

#include <QCoreApplication>
#include <QProcess>

#include <random>

using namespace Qt::StringLiterals;
using orv::Milliseconds;

namespace {

// Faces of one person are about 0.35 apart, as real ones are, and those of two 0.75.
class FaceMaker {
public:
    static constexpr int EachPerson = 20;

    FaceDescriptor Next()
    {
        if (m_count++ % EachPerson == 0)
            std::ranges::generate(m_person, [&] { return m_persons(m_dice); });
        FaceDescriptor face = m_person;
        for (float& value : face)
            value += m_faces(m_dice);
        return face;
    }

private:
    std::mt19937 m_dice{1};
    std::normal_distribution<float> m_persons{0, 0.047F}, m_faces{0, 0.022F};
    FaceDescriptor m_person{};
    int m_count = 0;
};

void GroupFaces(int count)
{
    FaceMaker maker;
    CFaceDescriptorStore store;
    for (int i = 0; i < count; ++i)
        store.Add(maker.Next(), i + 1);
    const ROFC::Parameters parameters;
    std::vector<DistanceDescriptorIDVector> neighbours;
    std::optional<ROFC::Groups> groups;
    const double searching
        = Milliseconds([&] { (void)store.FindNearOfAll(parameters.thresh, ROFC::NeighbourCount, neighbours, {}); });
    const double grouping = Milliseconds([&] {
        std::vector<ROFC::Face> all;
        for (int i = 0; i < count; ++i)
            all.push_back({i + 1, std::move(neighbours[size_t(i)])});
        groups = ROFC::GroupFaces(all, parameters);
    });
    std::printf("%7d faces: neighbours %.1f s, %zu groups %.1f s\n", count, searching / 1000, groups->size() - 1,
        grouping / 1000);
}

void FindFaces(const QStringList& pictures)
{
    CFaceModels models([] {});
    const auto detection = models.Borrow();
    if (!detection)
        return void(std::printf("%s\n", qPrintable(models.GetProblem())));
    size_t found = 0;
    const double ours = Milliseconds([&] {
        for (const QString& path : pictures) {
            const auto image = orv::OpenImageShared(path);
            const orv::CDIBPtr page = DecodeImagePageForFaces(*image, 0);
            const auto faces = detection->DetectFaces(page, {});
            for (const DetectedFace& face : faces.value_or(std::vector<DetectedFace>()))
                found += detection->GetFaceDescriptor(page, face) ? 1 : 0;
        }
    });
    const double theirs = Milliseconds([&] {
        for (const QString& path : pictures)
            QProcess::execute(u"facedetect"_s, {path});
    });
    const double count = 1000 * static_cast<double>(pictures.size());
    std::printf("%zu faces, %.2f s a picture on one thread; facedetect %.2f s, ratio %.2f\n", found, ours / count,
        theirs / count, ours / theirs);
}

// Half of the faces have names, a tenth of these are suggestions.
void FillCatalog(const QString& path)
{
    using Request = CDatabaseRequestManager;
    constexpr int Pictures = 20'000, FacesEach = 5, Persons = 500;
    CDatabaseAccess database(path);
    const CFaceCatalog catalog(database);
    CollectionClass<CDBFolderRec> folders;
    CDLibFaceRecognition recognition(catalog);
    if (!database.Do(Request::GetFolderListContainingFaces, folders, Cancelled()) || folders.IsEmpty()
        || !recognition.LoadDescriptors())
        return void(std::printf("there are no faces in “%s”\n", qPrintable(path)));
    std::vector<CDBPersonRec> persons(Persons);
    for (int i = 0; i < Persons; ++i) {
        persons[size_t(i)].NAME = u"Person %1"_s.arg(i);
        (void)database.Do(Request::AddPerson, persons[size_t(i)]);
    }
    const auto picture = orv::FromQImage([] {
        QImage image(100, 100, QImage::Format_RGB888);
        image.fill(QColor(160, 120, 90));
        return image;
    }());
    FaceMaker maker;
    int named = 0;
    for (int i = 0; i < Pictures; ++i) {
        CDBAssetRec asset{.FILE_TP_ID = database.GetFileTypeIDByExtension(u"JPG"_s),
            .FOLDER_ID = folders.GetAt(0).FOLDER_ID,
            .NAME = u"Made up %1.jpg"_s.arg(i)};
        if (!database.Do(Request::AddAsset, asset))
            return void(std::printf("the catalog takes no more pictures\n"));
        std::vector<CDBDetectedFaceRec> faces(FacesEach);
        for (CDBDetectedFaceRec& face : faces) {
            face.ASSET_ID = asset.ASSET_ID;
            face.DESC_ID = recognition.AddFaceDescriptor(maker.Next());
            face.alignment = face.display = {0.4, 0.4, 0.2, 0.2};
            PutThumbnail(picture, face.thumbnail);
        }
        (void)database.Do(Request::AddDetectedFaces, faces);
        if (i % 2 == 0)
            for (const CDBDetectedFaceRec& face : faces) {
                const auto state = ++named % 10 == 0 ? FaceAssignment::Suggested : FaceAssignment::ByUser;
                (void)database.Do(Request::AssignPersonToFace, face.DESC_ID,
                    persons[size_t(named / FaceMaker::EachPerson % Persons)].PERSON_ID, 0.3, state);
            }
    }
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList pictures = QCoreApplication::arguments().mid(1);
    if (pictures.size() == 2 && pictures[0] == u"--fill")
        return FillCatalog(pictures[1]), 0;
    if (!pictures.isEmpty())
        FindFaces(pictures);
    for (const int count : {20'000, 100'000})
        GroupFaces(count);
}
