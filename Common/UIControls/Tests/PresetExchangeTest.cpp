#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Presets/CDevelopPreset.h"
#include "Common/Presets/CORVPresetManager.h"
#include "Common/UIControls/Presets/Exchange/CPresetNode.h"
#include "Common/UIControls/Presets/Exchange/EditPresetKeys.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace orv;
using namespace Qt::StringLiterals;

TEST(PresetExchange, CarriesPresetsToAnotherComputer)
{
    const QTemporaryDir here, there;
    const QString file = here.filePath(u"a.orvpre"_s);
    const CRegistryKey filter = CRegistryKey(RegRoot::User, EditPresetsPath).SubKey(u"Sepia"_s);
    ASSERT_EQ(filter.SetValue(u"Old paper"_s, RegType::Binary, "12\0\xFF"_ba), RegResult::Done);

    CORVPresetManager from(here.path()), to(there.path());
    for (CORVPresetManager* manager : {&from, &to})
        CDevelopPreset::RegisterClasses(*manager);
    CDevelopParams params;
    params.Exposure.Active = true;
    params.Exposure.Contrast = 31;
    for (const auto type : {CORVPreset::PRESET_DEVELOP_GLOBAL, CORVPreset::PRESET_DEVELOP_GROUP_GENERAL}) {
        const auto preset = std::static_pointer_cast<CDevelopPreset>(from.CreatePreset(u"Mine & %2 yours"_s, type));
        preset->SetParams(params, {DevelopGroup::Contrast});
        ASSERT_TRUE(Succeeded(from.AddPreset(preset)));
    }
    ASSERT_TRUE(WritePresetFile(file, *ListPresets(from)));
    const auto read = ReadPresetFile(file);
    ASSERT_TRUE(ReplaceFile(file, "\xFF\xFE" + ReadWholeFile(file).value())); // an editor has saved it
    EXPECT_EQ(ReadPresetFile(file)->CountChecked(), read->CountChecked());
    QStringList failed;
    for (const char* const suffix : {"", " (2)"}) { // never in the place of another
        EXPECT_GT(AddPresets(to, *read, failed), 2);
        const PresetPtr added = to.FindPresetByName(
            u"Mine & %2 yours"_s + QLatin1StringView(suffix), CORVPreset::PRESET_DEVELOP_GROUP_GENERAL);
        ASSERT_TRUE(added);
        CDevelopParams applied;
        static_cast<CDevelopPreset&>(*added).ApplyTo(applied);
        EXPECT_EQ(applied.Exposure.Contrast, 31);
    }
    EXPECT_TRUE(to.FindPresetByName(u"Mine & %2 yours"_s, CORVPreset::PRESET_DEVELOP_GLOBAL));
    EXPECT_EQ(filter.Value(u"Old paper (3)"_s).value_or(RegValue()).data, "12\0\xFF"_ba);
    EXPECT_TRUE(failed.isEmpty());
}

TEST(PresetExchange, SaysWhatIsWrongWithAFile)
{
    const QTemporaryDir folder;
    const auto kindOf = [&](const QByteArray& content) {
        const QString path = folder.filePath(u"a.orvpre"_s);
        EXPECT_TRUE(ReplaceFile(path, content));
        const auto read = ReadPresetFile(path);
        QStringList failed;
        CORVPresetManager manager(folder.path());
        CDevelopPreset::RegisterClasses(manager);
        EXPECT_EQ(AddPresets(manager, *read, failed), 0);
        return read->kind;
    };
    const QByteArray head
        = R"(<?xml version="1.0"?><command><name>Presets</name><parameters><int id="major_ver">1</int>)"
          R"(<int id="minor_ver">1</int></parameters></command>)";
    using Kind = CPresetNode::Kind;
    EXPECT_EQ(kindOf("photo"), Kind::BadFile);
    EXPECT_EQ(kindOf(head), Kind::BadFile);
    EXPECT_EQ(kindOf(QByteArray(head).replace(">1</int><int id=\"min", ">2</int><int id=\"min")), Kind::BadFile);
    // A filter's name must not lead to other settings.
    EXPECT_EQ(kindOf(head
                  + R"(<edit><filterid0 name="..\..\Options"><presetid0 name="x">1 1 </presetid0></filterid0></edit>)"),
        Kind::BadFile);
}
