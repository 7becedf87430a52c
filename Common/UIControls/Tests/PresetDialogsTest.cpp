#include "Common/UIControls/Presets/PresetDialogs.h"

#include "Common/Presets/CDevelopPreset.h"
#include "Common/Presets/CNewImageParams.h"
#include "Common/UIControls/Presets/CPresetControl.h"
#include "Common/UIControls/Presets/LUTFileDialogs.h"
#include "Common/UIControls/Presets/ToolPresets.h"

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QTimer>

using namespace orv;
using namespace Qt::StringLiterals;

TEST(PresetDialogs, ExchangeNamesAndFillMenus)
{
    constexpr auto type = CORVPreset::PRESET_DEVELOP_TAB_TUNE;
    const QTemporaryDir folder;
    CORVPresetManager manager(folder.path());
    CDevelopPreset::RegisterClasses(manager);
    for (const QString& name : {u"A&B"_s, u"C"_s, u"Last used"_s})
        ASSERT_TRUE(Succeeded(manager.AddPreset(manager.CreatePreset(name, type))));
    const PresetPtr first = manager.FindPresetByName(u"A&B"_s, type);

    QTimer::singleShot(0, [] {
        auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        auto* list = dialog->findChild<QListWidget*>();
        for (const auto& [row, name] : {std::pair{0, u"between"_s}, {1, u"A&B"_s}, {0, u"C"_s}}) {
            QLineEdit typed(name);
            list->itemDelegate()->setModelData(&typed, list->model(), list->model()->index(row, 0));
        }
        dialog->accept();
    });
    ManagePresets(nullptr, type, manager);
    EXPECT_EQ(first->GetName(), u"C");

    QMenu menu;
    PresetPtr chosen;
    ASSERT_TRUE(FillPresetMenu(
        &menu, nullptr, type, PresetFrame::View, [&](const PresetPtr& preset) { chosen = preset; }, manager));
    QStringList texts;
    for (const QAction* item : menu.actions())
        texts << item->text();
    EXPECT_THAT(texts, testing::ElementsAre(u"", u"Last used", u"A&&B", u"C"));
    menu.actions().back()->trigger();
    EXPECT_EQ(chosen, first);
}

TEST(LUTFiles, KeepTheNumberInTheirNames)
{
    const QTemporaryDir folder;
    const ColorLUT table = ColorLUT::Identity(2);
    EXPECT_THAT(ExportLUTFiles(nullptr, folder.filePath(u"Film 1.2"_s), {.asCube = true}, table, {}),
        testing::ElementsAre(folder.filePath(u"Film 1.2.cube"_s)));
    EXPECT_THAT(ExportLUTFiles(nullptr, folder.filePath(u"Film.cube"_s), {.as3dl = true}, table, {}),
        testing::ElementsAre(folder.filePath(u"Film.3dl"_s)));
}

TEST(ToolPresets, AreSpeltAsTheyWereSavedLast)
{
    constexpr auto type = CORVPreset::PRESET_NEW_IMAGE;
    const QTemporaryDir folder;
    CORVPresetManager manager(folder.path());
    RegisterToolPresets<CNewImageParams>({type, u"NewImage"_s}, manager);
    const auto store = MakeToolPresetStore(type, manager);
    const QString values = QString::fromUtf8(QJsonDocument(CNewImageParams().ToJson()).toJson());
    for (const QString& name : {u"web"_s, u"Web"_s})
        EXPECT_TRUE(store->Save(name, values));
    EXPECT_THAT(store->GetNames(), testing::ElementsAre(u"Web"_s));
}

TEST(PresetControl, AsksBeforeAnotherPresetTakesThePlaceOfChanges)
{
    struct Store final : IPresetStore {
        [[nodiscard]] QStringList GetNames() const override { return {u"One"_s, u"Two"_s}; }
        [[nodiscard]] QString Load(const QString& name) const override { return name; }
        bool Save(const QString&, const QString&) override { return true; }
        bool Remove(const QString&) override { return true; }
    };
    QString values;
    bool mayReplace = false;
    int questions = 0;
    CPresetControl control(std::make_unique<Store>(),
        {[&] { return values; },
            [&](const QString& text) {
                values = text;
                return true;
            },
            [&] {
                ++questions;
                return mayReplace;
            }});
    auto* list = control.findChild<QComboBox*>();
    const auto choose = [list](int index) {
        list->setCurrentIndex(index);
        Q_EMIT list->activated(index);
    };
    choose(0);
    EXPECT_EQ(values + QString::number(questions), u"One0"_s);
    values = u"changed"_s;
    choose(1);
    EXPECT_EQ(values + control.GetPresetName(), u"changedOne"_s);
    mayReplace = true;
    choose(1);
    EXPECT_EQ(values + control.GetPresetName(), u"TwoTwo"_s);
    EXPECT_EQ(questions, 2);
}
