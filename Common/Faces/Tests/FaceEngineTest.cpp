#include "Common/Faces/Engine/CFaceDescriptorStore.h"
#include "Common/Faces/Engine/FaceClusterer.h"
#include "Common/Faces/FaceImages.h"
#include "Common/Faces/FaceThresholds.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"

#include <dlib/matrix.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>
#include <sstream>

using namespace Qt::StringLiterals;

namespace {

FaceDescriptor MakeRandom(std::mt19937& dice, float spread = 0.1F)
{
    std::normal_distribution<float> values(0, spread);
    FaceDescriptor descriptor;
    std::ranges::generate(descriptor, [&] { return values(dice); });
    return descriptor;
}

TEST(FaceDescriptors, AreStoredAsDlibReadsAndWritesThem)
{
    std::mt19937 dice(1);
    FaceDescriptor descriptor = MakeRandom(dice);
    descriptor[0] = 0;
    descriptor[1] = -1;
    descriptor[2] = 1e-30F;
    const QByteArray stored = PackDescriptor(descriptor);
    EXPECT_EQ(UnpackDescriptor(stored), descriptor);

    std::stringstream stream(stored.toStdString());
    dlib::matrix<float, 0, 1> read;
    dlib::deserialize(read, stream);
    ASSERT_EQ(read.size(), 128);
    EXPECT_TRUE(std::ranges::equal(read, descriptor));
    std::stringstream written;
    dlib::serialize(read, written);
    EXPECT_EQ(QByteArray::fromStdString(written.str()), stored);

    for (qsizetype length = 0; length < stored.size(); length += 7)
        EXPECT_FALSE(UnpackDescriptor(stored.first(length))) << length;
    EXPECT_FALSE(UnpackDescriptor(stored + 'x'));
}

TEST(FaceDescriptorStore, FindsWhatASlowSearchFinds)
{
    std::mt19937 dice(2);
    CFaceDescriptorStore store;
    std::vector<FaceDescriptor> all;
    for (int i = 0; i < 700; ++i) {
        all.push_back(MakeRandom(dice));
        ASSERT_TRUE(store.Add(all.back(), i + 1));
    }
    EXPECT_FALSE(store.Add(all[0], 5));
    for (const int gone : {1, 300, 700})
        EXPECT_TRUE(store.Remove(gone));

    constexpr double Limit = 1.5;
    std::vector<DistanceDescriptorIDVector> ofAll;
    ASSERT_TRUE(store.FindNearOfAll(Limit, 1000, ofAll, {}));
    for (const int id : {2, 299, 699}) {
        std::vector<int64_t> expected;
        for (int other = 2; other < 700; ++other)
            if (other != id && other != 300 && GetDistance(all[size_t(id - 1)], all[size_t(other - 1)]) <= Limit)
                expected.push_back(other);
        DistanceDescriptorIDVector found;
        ASSERT_TRUE(store.FindNear(id, Limit, found));
        std::vector<int64_t> ids;
        std::ranges::transform(found, std::back_inserter(ids), &SimilarDescriptor::descriptorID);
        EXPECT_THAT(ids, testing::UnorderedElementsAreArray(expected)) << id;
        EXPECT_TRUE(std::ranges::is_sorted(found, {}, &SimilarDescriptor::distance));
        EXPECT_FALSE(ids.empty());
    }
    EXPECT_EQ(ofAll.size(), store.GetCount());

    FaceDescriptor moved = all[41];
    for (float& value : moved)
        value += 5e-5F; // what another number of threads may do
    EXPECT_EQ(store.FindEqual(moved), 42);
    moved[127] += 0.001F;
    EXPECT_EQ(store.FindEqual(moved), 0);
    EXPECT_EQ(store.FindEqual(all[299]), 0);
}

TEST(FaceClusterer, GroupsPersonsAndLeavesStrangersAlone)
{
    std::mt19937 dice(3);
    CFaceDescriptorStore store;
    constexpr int Persons = 12, Each = 9, Strangers = 20;
    int64_t id = 0;
    for (int person = 0; person < Persons; ++person) {
        const FaceDescriptor middle = MakeRandom(dice);
        for (int i = 0; i < Each; ++i) {
            FaceDescriptor face = MakeRandom(dice, 0.02F);
            std::ranges::transform(face, middle, face.begin(), std::plus());
            store.Add(face, ++id);
        }
    }
    for (int i = 0; i < Strangers; ++i)
        store.Add(MakeRandom(dice), ++id);

    const ROFC::Parameters parameters;
    std::vector<DistanceDescriptorIDVector> neighbours;
    ASSERT_TRUE(store.FindNearOfAll(parameters.thresh, ROFC::NeighbourCount, neighbours, {}));
    std::vector<ROFC::Face> faces;
    for (size_t i = 0; i < neighbours.size(); ++i)
        faces.push_back({static_cast<int64_t>(i) + 1, neighbours[i]});
    const auto groups = ROFC::GroupFaces(faces, parameters);
    ASSERT_TRUE(groups);
    EXPECT_EQ(groups->front().size(), size_t(Strangers));
    EXPECT_EQ(groups->size(), size_t(Persons + 1));
    for (size_t i = 1; i < groups->size(); ++i)
        for (const size_t face : (*groups)[i])
            EXPECT_EQ(face / Each, (*groups)[i][0] / Each) << "two persons in one group";

    EXPECT_FALSE(ROFC::GroupFaces(faces, parameters, [] { return true; }));
    EXPECT_EQ(ROFC::GroupFaces({}, parameters)->size(), 1U);
}

TEST(FaceThresholds, ComeFromTheLevelUnlessTheStoreSaysOtherwise)
{
    using enum FaceRecognitionLevel;
    EXPECT_NEAR(GetThresholdsForLevel(Conservative).suggestion, 0.42, 1e-9);
    EXPECT_NEAR(GetThresholdsForLevel(Aggressive).autoLabel, 0.42, 1e-9);
    const orv::RegKey key(orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath));
    key.SetDWORD(u"ThresholdDefault"_s, 4100);
    EXPECT_NEAR(GetThresholdsForLevel(Default).autoLabel, 0.41, 1e-9);
    EXPECT_NEAR(GetThresholdsForLevel(Default).suggestion, 0.49, 1e-9);
    key.SetDWORD(u"ThresholdDefault"_s, 0);
}

TEST(FaceImages, ABoxCountsFromTheBottom)
{
    QImage picture(100, 50, QImage::Format_RGB32);
    picture.fill(Qt::black);
    for (int y = 40; y < 50; ++y)
        for (int x = 0; x < 20; ++x)
            picture.setPixelColor(x, y, Qt::white); // the lower left corner
    const QImage cut = orv::ToQImage(CropManualFaceThumbnail(orv::FromQImage(picture), {0, 0, 0.2, 0.2}));
    ASSERT_EQ(cut.size(), QSize(20, 10));
    EXPECT_EQ(cut.pixelColor(0, 0), QColor(Qt::white));
    EXPECT_EQ(cut.pixelColor(19, 9), QColor(Qt::white));
    EXPECT_TRUE(CropManualFaceThumbnail(orv::FromQImage(picture), {2, 2, 0.2, 0.2}).IsEmpty());
}

} // namespace
