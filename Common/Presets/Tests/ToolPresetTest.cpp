#include "Common/Platform/Files.h"
#include "Common/Presets/CToolPreset.h"
#include "Common/Presets/JsonFields.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

struct BorderSettings {
    enum class Kind { Plain, Round } kind = Kind::Plain;
    int width = 3;

    template<class Self, class Visitor>
    static void VisitFields(Self& self, Visitor& visit)
    {
        visit("Kind", self.kind, std::array{"PLAIN", "ROUND"});
        visit("Width", self.width);
    }
    [[nodiscard]] QJsonObject ToJson() const { return WriteJsonFields(*this); }
    PresetResult FromJson(const QJsonObject& own)
    {
        return ReadJsonFields(own, *this) ? PresetResult::Done : PresetResult::BadKey;
    }
};

} // namespace

TEST(ToolPreset, ComesBackInTheNextRunAndADamagedOneIsNamed)
{
    constexpr auto type = CORVPreset::PRESET_BATCH_RESIZE;
    const QTemporaryDir folder;
    const auto open = [&](CORVPresetManager& manager) {
        RegisterToolPresets<BorderSettings>({type, u"Border"_s}, manager);
    };
    const QJsonObject wide{{u"Kind"_s, u"ROUND"_s}, {u"Width"_s, 9}};
    {
        CORVPresetManager manager(folder.path());
        open(manager);
        for (const QString& name : {u"Wide"_s, u"Bad"_s}) {
            const auto preset = std::static_pointer_cast<CToolPreset>(manager.CreatePreset(name, type));
            EXPECT_EQ(preset->SetValues({{u"Kind"_s, u"round"_s}, {u"Width"_s, 9}}), PresetResult::BadKey);
            EXPECT_EQ(preset->SetValues({{u"Kind"_s, u"ROUND"_s}, {u"Width"_s, 9.5}}), PresetResult::BadKey);
            ASSERT_TRUE(Succeeded(preset->SetValues(wide)));
            ASSERT_TRUE(Succeeded(manager.AddPreset(preset)));
        }
        const auto last = std::static_pointer_cast<CToolPreset>(manager.CreatePreset(u"Last"_s, type));
        for (int width = 1; width <= 9; ++width) { // each is written behind us; the end waits for the newest
            ASSERT_TRUE(Succeeded(last->SetValues({{u"Kind"_s, u"ROUND"_s}, {u"Width"_s, width}})));
            manager.KeepLastUsed(last);
        }
    }
    const auto file = OpenFile(folder.filePath(u"BatchResize/Bad.json"_s), QIODevice::WriteOnly);
    ASSERT_TRUE(file && (*file)->write("{}") == 2);
    (*file)->close();

    CORVPresetManager manager(folder.path());
    open(manager);
    EXPECT_EQ(manager.GetPresetNames(type), QStringList({u"Last"_s, u"Wide"_s}));
    for (const QString& name : {u"last"_s, u"wide"_s})
        EXPECT_EQ(std::static_pointer_cast<CToolPreset>(manager.FindPresetByName(name, type))->GetValues(), wide);
    EXPECT_EQ(manager.GetRefusedNames(type), QStringList(u"Bad"_s));
    EXPECT_TRUE(Succeeded(manager.DeleteRefused(u"Bad"_s, type)));
    EXPECT_TRUE(manager.GetRefusedNames(type).isEmpty());
}
