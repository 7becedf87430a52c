#include "Common/PImage/Develop/Geometry/CDevelopGeometryMapper.h"
#include "Common/PImage/Develop/Lenses/CXMLLensMappingSettings.h"
#include "Common/PImage/Develop/Lenses/LensDatabase.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/PImage/Filters/Distortion/LensModifier.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"

#include <QLineF>
#include <QTemporaryDir>

#include <gmock/gmock.h>
#include <lensfun/lensfun.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

AutoLensCorrectionParams ProfileOf(const char* maker, const char* model, const char* lens, double focalLength)
{
    AutoLensCorrectionParams profile;
    profile.m_cameraMaker = QString::fromUtf8(maker);
    profile.m_cameraModel = QString::fromUtf8(model);
    profile.m_lensModel = QString::fromUtf8(lens);
    profile.m_focalLength = focalLength;
    profile.m_doTCA = true;
    if (!LookUpLensProfile(profile))
        profile.m_lensModel.clear();
    return profile;
}

TEST(LensDatabase, FindsLensesByTheNamesThatCamerasGiveAndNeverGuesses)
{
    const char* const cases[][4]{
        {"Canon", "Canon PowerShot G2", "", "Canon PowerShot G2 & compatibles (Standard)"},
        {"Canon", "Canon EOS 5D Mark III", "EF24-105mm f/4L IS USM", "Canon EF 24-105mm f/4L IS USM"},
        {"Sony", "ILCE-6000", "E PZ 16-50mm F3.5-5.6 OSS", "E PZ 16-50mm f/3.5-5.6 OSS"},
        {"FujiFilm", "X-T2", "XF35mmF2 R WR", "XF35mmF2 R WR"},
        {"Canon", "Canon EOS 5D Mark III", "Canon EF 135mm f/2.0L USM", "Canon EF 135mm f/2L"},
        {"Nikon", "NIKON D7000", "18-55mm f/3.5-5.6", ""},
        {"Nikon", "NIKON D7000", "", ""},
        {"Maker", "Model 1", "50mm", ""},
    };
    for (const auto& [maker, model, lens, found] : cases)
        EXPECT_EQ(ProfileOf(maker, model, lens, 35).m_lensModel.toStdString(), found) << model << lens;
    EXPECT_THAT(GetCameraModels(u"Canon"_s), testing::Contains(u"Canon EOS 5D Mark III"_s));
    EXPECT_THAT(
        GetLensesOfCamera(u"Canon"_s, u"EOS 5D Mark III"_s), testing::Contains(u"Canon EF 24-105mm f/4L IS USM"_s));
}

TEST(LensDatabase, TheStoredTermsBendAsTheDatabasesOwnLens)
{
    lfDatabase database;
    database.Load();
    for (const char* model : {"Canon EOS 5D Mark III", "Canon EOS 7D"}) {
        const auto lens = CreateLensModifier(ProfileOf("Canon", model, "EF24-105mm f/4L IS USM", 24));
        ASSERT_TRUE(lens->Prepare({3001, 2001}));
        const auto ours = [&](QPoint at) {
            ChannelPlaces from;
            lens->MapPixels(at, {&from, 1});
            return from;
        };
        const lfCamera** cameras = database.FindCameras("Canon", model);
        const lfLens** lenses = database.FindLenses(*cameras, nullptr, "Canon EF 24-105mm f/4L IS USM");
        lfModifier theirs(*lenses, (*cameras)->CropFactor, 3001, 2001);
        theirs.Initialize(*lenses, LF_PF_U8, 24, 4, 1000, 0, LF_RECTILINEAR,
            LF_MODIFY_DISTORTION | LF_MODIFY_TCA | LF_MODIFY_SCALE, false);
        for (const QPoint at : {QPoint(0, 0), {700, 300}, {3000, 1000}}) {
            float from[6];
            theirs.ApplySubpixelGeometryDistortion(float(at.x()), float(at.y()), 1, 1, from);
            const ChannelPlaces mine = ours(at);
            EXPECT_LT(QLineF(mine.green, {from[2], from[3]}).length(), 4) << model; // they leave a little more margin
            EXPECT_LT(QLineF(mine.red - mine.green, {from[0] - from[2], from[1] - from[3]}).length(), 0.05) << model;
        }
        lf_free(cameras);
        lf_free(lenses);
    }
}

TEST(LensDatabase, AProfileInStoredSettingsStraightensABarrel)
{
    CDevelopParams chosen, stored;
    chosen.LensDistortion.Active = chosen.LensDistortion.IsAutoCorrectionEnabled = true;
    chosen.LensDistortion.Auto = ProfileOf("Canon", "PowerShot G2", "", 7);
    ASSERT_TRUE(DeserializeDevelopParams(SerializeDevelopParams(chosen), stored));
    const CDevelopGeometryMapper mapper(DevelopGeometry(stored), {2272, 1704});
    EXPECT_NEAR(mapper.MapToSource({1136, 0.5}).y(), 0.5, 2);
    EXPECT_GT(mapper.MapToSource({0.5, 0.5}).y(), 15);
}

TEST(LensDatabase, SettingsOfAnotherPictureKeepTheOwnLensOrNameOne)
{
    const char *const camera = "Canon EOS 5D Mark II", *const zoom = "Canon EF 24-105mm f/4L IS USM";
    const char* const chosen = "Canon EF 50mm f/1.8 MkII";
    const AutoLensCorrectionParams theirs = ProfileOf("Canon", camera, chosen, 50);
    const std::tuple<const char*, const char*, const char*> cases[]{
        {camera, zoom, zoom}, {camera, "", chosen}, {"Canon EOS 7D", "", ""}};
    for (const auto& [model, told, expected] : cases) {
        AutoLensCorrectionParams own = ProfileOf("Canon", model, told, 24);
        own.m_doTCA = false;
        TakeLensChoice(theirs, own);
        EXPECT_EQ(own.m_lensModel.toStdString(), expected);
        EXPECT_EQ(own.m_distortionTerms, ProfileOf("Canon", model, expected, 24).m_distortionTerms);
        EXPECT_TRUE(own.m_doTCA);
    }
}

TEST(LensMappings, AreKeptAndChooseTheProfile)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"lenses.xml"_s);
    ASSERT_TRUE(ReplaceFile(path, "broken"));
    const ShotInfo shot{.fileKind = u"RAW"_s, .maker = u"A & B"_s, .model = u"<1>"_s, .focalLength = 24};
    const LensProfileMapping mapping{LensProfileMapping::Key::Of(shot), u"Canon"_s, u"Canon EOS 7D"_s,
        u"Canon EF 24-105mm f/4L IS USM"_s, u"Zoom"_s, true, true};
    LensProfileMapping other = mapping;
    other.key.lens = u"50mm"_s;
    CXMLLensMappingSettings first(path);
    ASSERT_TRUE(first.AddMapping({mapping.key}) && first.AddMapping(other) && first.AddMapping(mapping));
    EXPECT_EQ(*ReadWholeFile(path + u".unreadable"_s), "broken");

    CXMLLensMappingSettings again(path);
    EXPECT_THAT(again.GetAllMappings(), testing::ElementsAre(other, mapping));
    CDevelopLensDistortionParams group;
    group.IsAutoCorrectionEnabled = true;
    ApplyLensProfileDefaults(shot, group, again);
    EXPECT_TRUE(group.Auto.m_doTCA && group.Auto.m_distortionTerms[1] != 0);
    ASSERT_TRUE(again.RemoveMapping(mapping.key));
    EXPECT_FALSE(CXMLLensMappingSettings(path).GetMapping(mapping.key));
}

} // namespace
