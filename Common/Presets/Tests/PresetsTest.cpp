#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Presets/CDevelopPreset.h"
#include "Common/Presets/CORVPresetManager.h"
#include "Common/Utils/RegKey.h"

using namespace orv;
using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

constexpr auto Crop = CORVPreset::PRESET_DEVELOP_GROUP_CROP;
constexpr auto Develop = CORVPreset::CategoryGroup::Develop;

struct Presets : testing::Test {
    QTemporaryDir folder;
    std::unique_ptr<CORVPresetManager> manager;

    void SetUp() override { StartAnew(); }
    void StartAnew(const QString& root = u"now"_s, const QStringList& older = {})
    {
        manager.reset();
        manager = std::make_unique<CORVPresetManager>(folder.filePath(root), older);
        CDevelopPreset::RegisterClasses(*manager);
    }
    PresetPtr Make(const QString& name)
    {
        CDevelopParams params;
        params.Crop.Left = 0.25;
        const auto preset = std::static_pointer_cast<CDevelopPreset>(manager->CreatePreset(name, Crop));
        preset->SetParams(params, {DevelopGroup::Crop});
        return preset;
    }
    PresetPtr Add(const QString& name)
    {
        const PresetPtr preset = Make(name);
        EXPECT_EQ(manager->AddPreset(preset), PresetResult::Done);
        return preset;
    }
    void Spoil(const QString& below, const QByteArray& text)
    {
        QFile::remove(folder.filePath(u"now/"_s + below));
        ASSERT_TRUE(ReplaceFile(folder.filePath(u"now/"_s + below), text));
    }
};

} // namespace

TEST_F(Presets, ComeBackWithCategoriesAndKeys)
{
    const QList<QKeySequence> keys{QKeySequence(u"Ctrl+Shift+A"_s), QKeySequence(u"Alt+Ö"_s), QKeySequence(u"F7"_s)};
    {
        const PresetPtr wide = Add(u"wide"_s);
        EXPECT_EQ(manager->AddPreset(Make(u"WIDE"_s)), PresetResult::NameTaken);
        EXPECT_TRUE(Succeeded(manager->DeletePreset(Add(u"gone"_s))));
        EXPECT_EQ(manager->RenamePreset(Add(u"../Über"_s), u"Wide"_s), PresetResult::NameTaken);
        EXPECT_TRUE(Succeeded(manager->RenamePreset(wide, u"Wide"_s)));
        EXPECT_TRUE(Succeeded(manager->AddPresetToCategory(u"Trips"_s, wide)));
        EXPECT_TRUE(Succeeded(manager->RenameCategory(u"trips"_s, u"Travel"_s, Develop)));
        EXPECT_TRUE(Succeeded(manager->SyncShortcutsFromAccelerators(
            PresetFrame::View, {{wide->GetCommandId(PresetFrame::View), keys}})));
    }
    EXPECT_TRUE(
        ReadWholeFile(folder.filePath(u"now/ShortcutMappings.json"_s))->contains(QByteArray::number(13 * 65536 + 65)));

    StartAnew();
    EXPECT_THAT(manager->GetPresetNames(Crop), ElementsAre(u".._Über", u"Wide"));
    const PresetPtr wide = manager->FindPresetByName(u"WIDE"_s, Crop);
    EXPECT_THAT(manager->GetPresetsOfGroupInCategory(Develop, u"travel"_s), ElementsAre(wide));
    CDevelopParams params;
    const auto& preset = static_cast<CDevelopPreset&>(*wide);
    EXPECT_FALSE(preset.MatchesParams(params));
    preset.ApplyTo(params);
    EXPECT_TRUE(params.Crop.Left == 0.25 && preset.MatchesParams(params));

    CORVPresetManager::Shortcuts table{{100, {keys[0]}}};
    for (int twice = 0; twice < 2; ++twice)
        manager->MergeShortcutsIntoAccelerators(PresetFrame::View, table);
    EXPECT_EQ(table, (CORVPresetManager::Shortcuts{{100, {}}, {wide->GetCommandId(PresetFrame::View), keys}}));
    EXPECT_EQ(manager->FindPresetByCommand(PresetFrame::View, wide->GetCommandId(PresetFrame::View)), wide);
}

TEST_F(Presets, OfACopiedFileKeepTheirOwnCategories)
{
    Add(u"first"_s);
    const QString crops = folder.filePath(u"now/"_s + CORVPreset::GetFolderName(Crop));
    ASSERT_TRUE(QFile::copy(crops + u"/first.json"_s, crops + u"/second.json"_s));
    StartAnew();
    EXPECT_TRUE(Succeeded(manager->AddPresetToCategory(u"Trips"_s, manager->FindPresetByName(u"second"_s, Crop))));
    StartAnew();
    EXPECT_THAT(manager->GetPresetsOfGroupInCategory(Develop, u"Trips"_s),
        ElementsAre(manager->FindPresetByName(u"second"_s, Crop)));
}

TEST_F(Presets, AreInstalledOnce)
{
    ASSERT_EQ(manager->GetPresetsOfGroup(Develop).size(), 7);
    EXPECT_TRUE(Succeeded(manager->DeletePreset(manager->GetPresetsOfGroupInCategory(Develop, u"Portrait"_s).at(0))));
    StartAnew();
    EXPECT_EQ(manager->GetPresetsOfGroupInCategory(Develop, u"Portrait"_s).size(), 1);
}

TEST_F(Presets, KeepFilesThatTheyCannotRead)
{
    Add(u"good"_s);
    Spoil(u"DevelopPresets/Group/Crop/broken.json"_s, "{");
    Spoil(u"DevelopPresets/Categories.json"_s, R"({"Version": {"Major": 2, "Minor": 0}})");
    StartAnew();
    EXPECT_THAT(manager->GetPresetNames(Crop), ElementsAre(u"good"));
    EXPECT_EQ(manager->GetRefusedFiles().size(), 2);
    Add(u"broken"_s);
    EXPECT_TRUE(Succeeded(manager->AddCategory(u"New"_s, Develop)));
    EXPECT_EQ(*ReadWholeFile(folder.filePath(u"now/DevelopPresets/Group/Crop/broken.json.unreadable"_s)), "{");
    EXPECT_TRUE(FileExists(folder.filePath(u"now/DevelopPresets/Categories.json.unreadable"_s)));
}

TEST_F(Presets, ChangeNothingWhenTheyCannotWrite)
{
    ASSERT_TRUE(ReplaceFile(folder.filePath(u"file"_s), "no folder"));
    StartAnew(u"file"_s);
    EXPECT_EQ(manager->AddPreset(Make(u"lost"_s)), PresetResult::CantWrite);
    EXPECT_EQ(manager->RemoveCategory(u"Portrait"_s, Develop), PresetResult::CantWrite);
    EXPECT_TRUE(manager->GetPresetNames(Crop).empty());
    EXPECT_EQ(manager->GetPresetsOfGroupInCategory(Develop, u"Portrait"_s).size(), 2);
}

TEST_F(Presets, TellOthersButNotTheSender)
{
    const QObject sender, other;
    std::vector<const QObject*> heard;
    for (const QObject* listener : {&sender, &other})
        manager->Subscribe(
            Crop, listener, [&, listener](PresetChange, const PresetPtr&) { heard.push_back(listener); });
    EXPECT_TRUE(Succeeded(manager->AddPreset(Make(u"new"_s), &sender)));
    EXPECT_THAT(heard, ElementsAre(&other));
}

TEST_F(Presets, AreTakenOverFromOlderReleases)
{
    Add(u"old"_s);
    ASSERT_TRUE(DeleteFolderTree(folder.filePath(u"now/DevelopPresets/Global"_s)));
    const QString key = uR"(Software\Orv Systems\ZozuDez\Version 1.0\Develop\Presets)"_s;
    (void)RegKey(RegRoot::User, key + uR"(\Global\Silver)"_s).SetString({}, SerializeDevelopParams(CDevelopParams()));
    StartAnew(u"next"_s, {folder.filePath(u"now"_s)});
    EXPECT_THAT(manager->GetPresetNames(Crop), ElementsAre(u"old"));
    (void)DeleteRegistryTree(RegRoot::User, key);
    StartAnew(u"next"_s);
    EXPECT_FALSE(manager->FindPresetByName(u"Silver"_s, CORVPreset::PRESET_DEVELOP_GLOBAL)->IsInstalled());
    EXPECT_TRUE(manager->FindPresetByName(u"Silver ORV"_s, CORVPreset::PRESET_DEVELOP_GLOBAL)->IsInstalled());
}
