// Times the search for faces beside Debian's `facedetect`, and the grouping of faces that nobody has named.
//
//   bench-people PICTURE...      both, each picture as a scan takes it
//   bench-people                 only the grouping, of 20,000 and 100,000 faces
#include "bench/PictureBench.h"
#include "Common/Faces/Engine/CFaceDescriptorStore.h"
#include "Common/Faces/Engine/CFaceModels.h"
#include "Common/Faces/Engine/FaceClusterer.h"
#include "Common/Faces/FaceImages.h"
#include "Common/RImage/Image.h"

#include <QCoreApplication>
#include <QProcess>

#include <random>

using namespace Qt::StringLiterals;
using orv::Milliseconds;

namespace {

// Faces of one person are about 0.35 apart, as real ones are, and those of two 0.75.
void GroupFaces(int count)
{
    constexpr int EachPerson = 20;
    std::mt19937 dice(1);
    std::normal_distribution<float> persons(0, 0.047F), faces(0, 0.022F);
    CFaceDescriptorStore store;
    FaceDescriptor person{};
    for (int i = 0; i < count; ++i) {
        if (i % EachPerson == 0)
            std::ranges::generate(person, [&] { return persons(dice); });
        FaceDescriptor face = person;
        for (float& value : face)
            value += faces(dice);
        store.Add(face, i + 1);
    }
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

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    if (const QStringList pictures = QCoreApplication::arguments().mid(1); !pictures.isEmpty())
        FindFaces(pictures);
    for (const int count : {20'000, 100'000})
        GroupFaces(count);
}
