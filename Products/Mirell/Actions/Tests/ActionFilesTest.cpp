#include "Common/Archives/CZipWriter.h"
#include "Common/PImage/PixelFormat.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Actions/ActionOptions.h"
#include "Products/Mirell/Actions/ActionPack.h"
#include "Products/Mirell/Actions/CActionCategoryManager.h"
#include "Products/Mirell/Actions/Panel/ActionDialogs.h"

#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QTimer>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

ActionSteps SomeSteps()
{
    return {CreateStepFromAction(FindActionKind(u"AddEmptyLayer")->Create()),
        CreateStepFromAction(FindActionKind(u"SetLayerOpacity")->Create())};
}

struct Home {
    Home() { Start(); }

    void Start() // the program again
    {
        actions = std::make_unique<CActionScriptManager>(folder.filePath(u"mine"_s), folder.filePath(u"shipped"_s));
        actions->Rescan();
        actions->Categories().Load();
    }
    [[nodiscard]] QString PathOf(const QString& name) const { return folder.filePath(u"mine/"_s + name); }
    [[nodiscard]] QStringList Names() const
    {
        QStringList names;
        for (const ActionPtr& action : actions->GetActions())
            names << action->GetName();
        return names;
    }
    QString Add(const QString& name, const QString& category = {})
    {
        const QString guid = actions->Add(name, SomeSteps()).value()->GetGuid();
        if (!category.isEmpty())
            EXPECT_TRUE(actions->Categories().MoveActions(QStringList(guid), category));
        return guid;
    }
    [[nodiscard]] QString CategoryOf(const QString& name) const
    {
        const ActionPtr action = actions->FindByName(name);
        return action ? actions->Categories().GetActionCategory(action->GetGuid()) : QString();
    }

    QTemporaryDir folder;
    std::unique_ptr<CActionScriptManager> actions;
};

} // namespace

TEST(ActionFiles, KeepStepsAndCategoryWhateverTheyAreCalled)
{
    Home home;
    const QString guid = home.Add(u"Pale"_s, u"Spring"_s);
    ASSERT_EQ(home.actions->Find(guid)->script->GetSteps().size(), 2u);
    EXPECT_EQ(home.actions->Add(u"pale"_s, SomeSteps()).error().code, EEXIST);
    ActionOptions options;
    options.keepsDate = true;
    options.Save(u"Pale"_s);
    ActionOptions::SaveKeys(u"Pale"_s, QKeySequence(u"F7"_s));
    ASSERT_TRUE(home.actions->Rename(guid, u"PALE"_s)); // the settings don't know letter case
    ActionOptions::RemoveAllBut({u"pale"_s});
    EXPECT_TRUE(ActionOptions::Load(u"PALE"_s).keepsDate);
    EXPECT_TRUE(ActionOptions::LoadKeys().contains(u"PALE"_s));
    ASSERT_TRUE(RenameFile(home.PathOf(u"PALE.orva"_s), home.PathOf(u"Paler.orva"_s))); // by another program

    home.Start();
    EXPECT_EQ(home.Names(), QStringList(u"Paler"_s));
    EXPECT_EQ(home.CategoryOf(u"Paler"_s), u"Spring"_s);
    EXPECT_EQ(home.actions->FindByName(u"Paler"_s)->script->GetSteps()[1]->GetName(), SomeSteps()[1]->GetName());

    ASSERT_TRUE(home.actions->Categories().DeleteCategory(u"spring"_s));
    EXPECT_EQ(home.CategoryOf(u"Paler"_s), CActionCategoryManager::GetDefaultCategory());
    EXPECT_FALSE(home.actions->Categories().DeleteCategory(CActionCategoryManager::GetDefaultCategory()));

    home.Add(u"Soft %2"_s);
    ASSERT_TRUE(home.actions->ImportActionFile(*PackAction(CActionScript({}, u"1"_s, SomeSteps())), u"Soft %2.orva"_s));
    EXPECT_TRUE(home.actions->FindByName(u"Soft %2(1)"_s));
}

TEST(ActionFiles, LeaveAloneWhatTheyCannotRead)
{
    Home home;
    home.Add(u"Good"_s, u"Spring"_s);
    const QByteArray good = ReadWholeFile(home.PathOf(u"Good.orva"_s)).value();
    const auto write
        = [&](const QString& name, const QByteArray& bytes) { ASSERT_TRUE(ReplaceFile(home.PathOf(name), bytes)); };
    write(u"Cut.orva"_s, good.first(good.size() / 2));
    const QString newer = uR"(<?xml version="1.0" encoding="utf-8"?><ActionScript version="2" />)"_s;
    CZipWriter zip;
    zip.Add(u"instructions.xml"_s, {reinterpret_cast<const char*>(newer.utf16()), newer.size() * 2});
    write(u"Newer.orva"_s, *zip.ToBytes());
    write(u"Endless.orva"_s, *PackAction(CActionScript({}, u"1"_s, ActionSteps(20'000, SomeSteps()[0]))));
    write(u"ActionsCategories.json"_s, "{\"Version\": {\"Major\": 1, ");

    home.Start();
    EXPECT_EQ(home.Names(), QStringList(u"Good"_s));
    EXPECT_TRUE(FileExists(home.PathOf(u"ActionsCategories.json"_s))); // a newer program may want it
    EXPECT_EQ(ReadWholeFile(home.PathOf(u"Cut.orva"_s))->size(), good.size() / 2);
    EXPECT_EQ(ReadActionFile(home.PathOf(u"Newer.orva"_s)).error().code, ActionFileTooNew);
    ASSERT_TRUE(home.actions->Categories().AddCategory(u"Summer"_s));
    EXPECT_TRUE(FileExists(home.PathOf(u"ActionsCategories.json.unreadable"_s)));
}

TEST(ActionFiles, KeepTheCategoriesThatAnotherComputerGaveThem)
{
    Home home;
    const QStringList guids(home.Add(u"Pale"_s, u"Winter"_s));
    CActionScriptManager other(home.folder.filePath(u"mine"_s), home.folder.filePath(u"shipped"_s));
    other.Rescan();
    other.Categories().Load();
    ASSERT_TRUE(other.Categories().MoveActions(guids, u"Spring"_s));
    ASSERT_TRUE(other.Categories().DeleteCategory(u"Winter"_s));
    ASSERT_TRUE(home.actions->Categories().AddCategory(u"Summer"_s));

    home.Start();
    EXPECT_EQ(home.CategoryOf(u"Pale"_s), u"Spring"_s);
    EXPECT_TRUE(home.actions->Categories().CategoryExists(u"Summer"_s));
    EXPECT_FALSE(home.actions->Categories().CategoryExists(u"Winter"_s));
}

TEST(ActionFiles, KeepTheirCategoriesWhileTheyAreAway)
{
    Home home;
    home.Add(u"Pale"_s, u"Spring"_s);
    ASSERT_TRUE(RenameFile(home.PathOf(u"Pale.orva"_s), home.folder.filePath(u"Pale.orva"_s)));
    home.Start();
    ASSERT_TRUE(home.actions->Categories().AddCategory(u"Summer"_s));
    ASSERT_TRUE(RenameFile(home.folder.filePath(u"Pale.orva"_s), home.PathOf(u"Pale.orva"_s)));
    home.Start();
    EXPECT_EQ(home.CategoryOf(u"Pale"_s), u"Spring"_s);

    const QString drive = home.folder.filePath(u"mine"_s), away = home.folder.filePath(u"away"_s);
    ASSERT_TRUE(RenameFile(drive, away));
    home.Start(); // without its drive
    ASSERT_TRUE(RenameFile(away, drive));
    home.actions->Rescan();
    home.actions->Categories().Reload();
    EXPECT_EQ(home.CategoryOf(u"Pale"_s), u"Spring"_s);
}

TEST(ActionFiles, AFolderMovesWithItsCategoriesAndReplacesNothing)
{
    Home home;
    std::map<QString, QKeySequence> keys;
    for (const QString& name : {u"Pale_2"_s, u"Pale"_s, u"Pale_3"_s}) { // in any order, one gets another's old name
        const QKeySequence key = keys[home.Add(name, u"Spring"_s)] = QKeySequence(int(Qt::Key_F5 + keys.size()));
        ActionOptions::SaveKeys(name, key);
    }
    ASSERT_TRUE(home.actions->Categories().AddCategory(u"Empty"_s));
    const QString target = home.folder.filePath(u"elsewhere/actions"_s);
    ASSERT_TRUE(CreateFolders(target));
    ASSERT_TRUE(ReplaceFile(target + u"/Pale.orva"_s, "another file"));

    EXPECT_FALSE(home.actions->MoveActionsFolder(target, [](int, int) { return false; }));
    EXPECT_TRUE(FileExists(home.PathOf(u"Pale.orva"_s)));
    ASSERT_TRUE(home.actions->MoveActionsFolder(target));
    EXPECT_FALSE(FileExists(home.PathOf(u"Pale.orva"_s)));
    EXPECT_EQ(*ReadWholeFile(target + u"/Pale.orva"_s), "another file");
    EXPECT_EQ(home.CategoryOf(u"Pale_2"_s), u"Spring"_s);
    for (const auto& [guid, key] : keys)
        EXPECT_EQ(ActionOptions::LoadKeys()[home.actions->Find(guid)->GetName()], key);
    EXPECT_TRUE(home.actions->Categories().CategoryExists(u"Empty"_s));
}

TEST(ActionPacks, TravelWithTheirCategories)
{
    Home sender, receiver;
    const QStringList guids{sender.Add(u"Pale"_s, u"Spring"_s), sender.Add(u"Dark"_s)};
    const QString pack = sender.folder.filePath(u"Mine.orvapk"_s);
    ASSERT_TRUE(ExportActionPack(*sender.actions, guids, pack, PackCategories::With));
    EXPECT_EQ(ExportActionPack(*sender.actions, guids, pack, PackCategories::With).error().code, EEXIST);

    const auto cancelled = ImportActionPack(*receiver.actions, pack, {}, [](int done, int) { return done < 2; });
    EXPECT_EQ(cancelled.error().code, ECANCELED);
    EXPECT_EQ(receiver.Names(), QStringList());
    const auto imported = ImportActionPack(*receiver.actions, pack, {});
    ASSERT_TRUE(imported);
    EXPECT_EQ(imported->added.size(), 2);
    EXPECT_EQ(receiver.CategoryOf(u"Pale"_s), u"Spring"_s);
    EXPECT_EQ(receiver.CategoryOf(u"Dark"_s), CActionCategoryManager::GetDefaultCategory());
    EXPECT_EQ(ImportActionPack(*receiver.actions, pack, {})->skipped, 2);
}

TEST(ActionPacks, FromStrangersWriteNothingElse)
{
    Home sender, receiver;
    sender.Add(u"Pale"_s);
    const QByteArray file = ReadWholeFile(sender.PathOf(u"Pale.orva"_s)).value();
    CZipWriter zip;
    zip.Add(u"../../../escape.orva"_s, file);
    zip.Add(u"Same:one?.orva"_s, file); // under another name it is another action
    zip.Add(u"Broken.orva"_s, "no archive");
    zip.Add(u"readme.txt"_s, "text");
    const QString pack = sender.folder.filePath(u"Strange.orvapk"_s);
    ASSERT_TRUE(zip.Write(pack));

    const auto imported = ImportActionPack(*receiver.actions, pack, u"Gifts"_s);
    ASSERT_TRUE(imported);
    EXPECT_EQ(receiver.Names(), QStringList({u"escape"_s, u"Same_one_"_s}));
    EXPECT_EQ(receiver.CategoryOf(u"escape"_s), u"Gifts"_s);
    ASSERT_EQ(imported->failed.size(), 1);
    EXPECT_TRUE(imported->failed[0].contains(u"Broken"_s));
    EXPECT_FALSE(FileExists(GetParentPath(receiver.folder.path()) + u"/escape.orva"_s));
}

TEST(ActionOptions, KeepTheDepthWhileTheFormatHasIt)
{
    const QString action = u"Depth"_s;
    QTimer::singleShot(0, qApp, [] {
        auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        const auto choose = [dialog](const QVariant& data) {
            for (QComboBox* const box : dialog->findChildren<QComboBox*>())
                if (const int index = box->findData(data); index >= 0)
                    return box->setCurrentIndex(index);
            ADD_FAILURE() << data.toInt();
        };
        choose(int(FormatGray8));
        choose(FormatId("PNG"));
        dialog->accept();
    });
    EditActionOptions(nullptr, action);
    EXPECT_EQ(ActionOptions::Load(action).pixelFormat, FormatGray8);
}

TEST(ActionOptions, AFolderStaysWhateverItsName)
{
    const QString action = u"Folder"_s, folder = FromFileBytes("/photos/M\xFChle "); // from before UTF-8
    ActionOptions options;
    options.output = ActionOptions::Output::Folder;
    options.folder = folder;
    options.Save(action);
    QTimer::singleShot(0, qApp, [] { qobject_cast<QDialog*>(QApplication::activeModalWidget())->accept(); });
    EditActionOptions(nullptr, action);
    EXPECT_EQ(ActionOptions::Load(action).folder, folder);
}
