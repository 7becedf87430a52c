#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Programs.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CBurnBasketOptions.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/CEditModeOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CScannerOptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/Settings/LastOptions.h"
#include "Common/Settings/ModeOptions.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

#include <future>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

const QString s_path = u"Software\\OptionsTest"_s;

class Options : public testing::Test {
protected:
    void SetUp() override { DeleteRegistryTree(RegRoot::User, s_path); }

    const RegKey key{RegRoot::User, s_path};
};

TEST_F(Options, KeepEveryKindOfValue)
{
    {
        COptions options(s_path);
        options.Get<CFileListOptions>()->showGrid = true;
        options.Get<CFileListOptions>()->viewByCategoryID = 1LL << 40;
        options.Get<CDisplayOptions>()->gammaVal = 2.2;
        const auto browser = options.Get<CBrowserOptions>();
        browser->defaultFolder = ItemId::FromPath(u"/home/ann/Bilder \uF7E9"_s);
        browser->simpleSearchHistory = QStringList{u"sea"_s, u""_s, u"gull"_s};
        browser->outputCustomDateFormat.clear();
        browser->previewPhotoInfo = {1, 89, 515};
        auto scanner = options.Get<CScannerOptions>().Lock();
        scanner->folders = {{ItemId::FromPath(u"/a"_s), true, false}, {ItemId::FromPath(u"/b"_s)}};
        scanner->Save();
        scanner->folders.pop_back();
    } // saves
    EXPECT_EQ(key.GetString(u"GammaVal"_s), u"2.200000"_s);

    COptions options(s_path);
    EXPECT_TRUE(options.Get<CFileListOptions>()->showGrid);
    EXPECT_EQ(options.Get<CFileListOptions>()->viewByCategoryID, 1LL << 40);
    EXPECT_DOUBLE_EQ(options.Get<CDisplayOptions>()->gammaVal, 2.2);
    const auto browser = options.Get<CBrowserOptions>();
    EXPECT_EQ(browser->defaultFolder->Path(), u"/home/ann/Bilder \uF7E9"_s);
    EXPECT_EQ(browser->simpleSearchHistory.Get(), (QStringList{u"sea"_s, u""_s, u"gull"_s}));
    EXPECT_EQ(browser->outputCustomDateFormat, QString());
    EXPECT_EQ(browser->outputCustomTimeFormat, u"HH:mm:ss"_s);
    EXPECT_THAT(browser->previewPhotoInfo, testing::ElementsAre(1, 89, 515));
    EXPECT_THAT(options.Get<CScannerOptions>()->folders,
        testing::ElementsAre(ScannerFolder{ItemId::FromPath(u"/a"_s), true, false}));
}

TEST_F(Options, TakeDefaultsForWhatIsMissingOrUnsuitable)
{
    key.SetQWORD(u"HighlightStyle"_s, 7); // eight bytes are no number of this kind
    key.SetBinary(u"ShowFolders"_s, QByteArray(4, '\0'));
    key.SetString(u"GammaVal"_s, u"bright"_s);
    key.SetBinary(u"PreviewPhotoInfo"_s, QByteArray("\x09\0\0\0\x01\0\0\0", 8)); // promises nine
    key.SetDWORD(u"TilesModeItemCount"_s, 0xFFFFFF00);
    COptions options(s_path);
    EXPECT_EQ(options.Get<CFileListOptions>()->highlightStyle, 0);
    EXPECT_FALSE(options.Get<CFileListOptions>()->showFolders);
    EXPECT_TRUE(options.Get<CFileListOptions>()->GetItems(ItemView::Tiles).empty());
    EXPECT_EQ(options.Get<CDisplayOptions>()->gammaVal, 0);
    EXPECT_THAT(options.Get<CBrowserOptions>()->previewPhotoInfo, testing::ElementsAre(1));
    EXPECT_EQ(options.Get<CGenericOptions>()->propertyRows.size(), 30U);
}

TEST_F(Options, TheWindowThatClosesLastTakesNothingBack)
{
    auto first = std::make_unique<COptions>(s_path), last = std::make_unique<COptions>(s_path);
    last->Get<CFileListOptions>()->showXmpFiles = true;
    last->Get<CGenericOptions>()->theme = u"Light"_s;
    first->Get<CFileListOptions>()->showGrid = true;
    first->Get<CFileListOptions>()->SetColumns({{4, 1}});
    first->Get<CFileListOptions>()->SetItems(ItemView::Tiles, {{4, 1}});
    first->Get<CGenericOptions>()->propertyPaneTitle = u"Mine"_s;
    first.reset();
    last.reset();

    COptions next(s_path);
    const auto list = next.Get<CFileListOptions>();
    EXPECT_TRUE(list->showGrid && list->showXmpFiles);
    EXPECT_EQ(list->GetColumns().size(), 1U);
    EXPECT_EQ(list->GetItems(ItemView::Tiles).size(), 1U);
    EXPECT_EQ(next.Get<CGenericOptions>()->propertyPaneTitle, u"Mine"_s);
}

TEST_F(Options, AreSavedForWindowsThatNobodyCanClose)
{
    COptions window(s_path);
    window.Get<CFileListOptions>()->sortFieldTag = 9;
    window.Get<CViewerOptions>()->panLock = true; // is saved on request only
    SaveOptionsOfAll();
    EXPECT_EQ(COptions(s_path).Get<CFileListOptions>()->sortFieldTag, 9);
    EXPECT_FALSE(COptions(s_path).Get<CViewerOptions>()->panLock);
}

TEST_F(Options, ADialogHandsOverWhatWasChangedInItAndNothingElse)
{
    COptions window(s_path), dialog(s_path);
    const auto list = window.Get<CFileListOptions>();
    list->showGrid = true;
    list->sortFieldTag = 9;
    dialog.Get<CFileListOptions>()->showXmpFiles = true;
    dialog.Get<CFileListOptions>()->SetItems(ItemView::InfoTips, {{4, 1}});
    dialog.Get<CViewerOptions>()->panLock = true; // the window hasn't asked for this group
    dialog.HandChangesToAll();

    EXPECT_TRUE(list->showGrid && list->showXmpFiles && window.Get<CViewerOptions>()->panLock);
    EXPECT_EQ(list->sortFieldTag, 9);
    EXPECT_TRUE(list->HasItems(ItemView::InfoTips));
    EXPECT_TRUE(COptions(s_path).Get<CFileListOptions>()->showXmpFiles);
    EXPECT_FALSE(COptions(s_path).Get<CFileListOptions>()->showGrid);
}

TEST_F(Options, GroupsAreSharedAndOutliveTheirAggregate)
{
    LockedRefPtr<CFileListOptions> list;
    {
        COptions options(s_path);
        list = options.Get<CFileListOptions>();
        list->fullRowSelect = false;
        EXPECT_FALSE(options.Get<CFileListOptions>()->fullRowSelect);
        EXPECT_TRUE(options.Get<CFileListOptions>(u"RawProcess"_s)->fullRowSelect);
        options.Get<CFileListOptions>(u"RawProcess"_s)->showGrid = true;
        EXPECT_TRUE(options.Get<CBurnBasketOptions>()->GetFileListOptions()->fullRowSelect);
    }
    EXPECT_FALSE(list->fullRowSelect);
    EXPECT_EQ(key.GetDWORD(u"FullRowSelect"_s, 9), 0U);
    EXPECT_EQ(RegKey(RegRoot::User, s_path + u"\\RawProcess"_s).GetDWORD(u"ShowGrid"_s, 9), 1U);
}

TEST_F(Options, RestoringDefaultsReachesGroupsThatNobodyAskedFor)
{
    key.SetDWORD(u"CalendarGroupName"_s, 3);
    key.SetDWORD(u"CalendarViewMode"_s, 1);
    key.SetDWORD(u"AlwaysGenerateRIPs"_s, 1);
    COptions options(s_path);
    options.RestoreDefaults();
    EXPECT_EQ(key.GetDWORD(u"CalendarGroupName"_s, 0), 3U);
    options.SaveAll();
    EXPECT_EQ(key.GetDWORD(u"CalendarGroupName"_s, 0), 8U);
    EXPECT_EQ(key.GetDWORD(u"CalendarViewMode"_s, 0), 1U); // not part of it
    EXPECT_EQ(key.GetDWORD(u"AlwaysGenerateRIPs"_s, 1), 0U);
    EXPECT_EQ(COptions(s_path).Get<CCalendarViewOptions>()->calendarGroupName, 8);
    EXPECT_EQ(COptions(s_path).Get<CDevelopModeOptions>()->alwaysGenerateRIPs, false);
}

TEST_F(Options, ColumnsKeepOrderWidthAndSorting)
{
    {
        COptions options(s_path);
        const auto list = options.Get<CFileListOptions>().Lock();
        list->SetColumns({{4, 1}, {9, 1}, {53, 3}});
        list->SetColumnOrder({2, 0, 1});
        list->columnWidths[1] = 250;
        list->sortFieldTag = 9;
        list->SetItems(ItemView::Thumbs, {{4, 1, 2}, {9, 1, 1}});
    }
    COptions options(s_path);
    const auto list = options.Get<CFileListOptions>().Lock();
    EXPECT_THAT(list->GetColumns(), testing::ElementsAre(ColumnInfo{4, 1}, ColumnInfo{9, 1}, ColumnInfo{53, 3}));
    EXPECT_THAT(list->columnOrder, testing::ElementsAre(2, 0, 1));
    EXPECT_THAT(list->columnWidths, testing::ElementsAre(100, 250, 100));
    EXPECT_EQ(list->GetSortColumnIndex(), 1);
    EXPECT_EQ(list->GetLineCount(ItemView::Thumbs), 3);
    EXPECT_FALSE(list->HasItems(ItemView::Tiles));
}

TEST_F(Options, TheCatalogHistoryHasEachOnceAndTenAtMost)
{
    CGlobalOptions global(s_path);
    EXPECT_TRUE(global.dbFile->endsWith(u"/Orv Systems/Catalogs/250Hemlar/Default.dbin"_s));
    for (int i = 0; i < 12; ++i)
        global.SetDBFile(u"/%1.dbin"_s.arg(i), CGlobalOptions::Store::Later);
    global.SetDBFile(u" /5.dbin "_s, CGlobalOptions::Store::Now);
    EXPECT_EQ(key.GetString(u"DBFile"_s), u"/5.dbin"_s);
    EXPECT_FALSE(key.GetString(u"DBFileHistory"_s));
    global.runOnStartup = true;
    global.Save();

    const CGlobalOptions again(s_path);
    EXPECT_EQ(again.dbFileHistory->join(u' '),
        u"/2.dbin /3.dbin /4.dbin /6.dbin /7.dbin /8.dbin /9.dbin /10.dbin /11.dbin /5.dbin"_s);
    EXPECT_TRUE(again.runOnStartup);
}

TEST_F(Options, WhatTheDesktopsSettingsSayMeanwhileOfTheStartAtLoginStays)
{
    const QString program = u"MirellDesk"_s;
    for (const bool isOn : {true, false}) {
        ASSERT_TRUE(SetStartAtLogin(program, !isOn));
        CGlobalOptions global(s_path);
        ASSERT_TRUE(SetStartAtLogin(program, isOn));
        global.Save();
        EXPECT_EQ(StartsAtLogin(program), isOn);
    }
}

TEST_F(Options, TheCatalogIsFoundInAHomeThatHasAnotherPath)
{
    const QString place = u"Orv Systems/Catalogs/250Hemlar/Trips"_s;
    const QString moved = u"/home/nobody/.local/share/"_s + place + u".dbin"_s;
    key.SetString(u"DBFile"_s, moved);
    key.SetString(u"DataFolder"_s, u"/home/nobody/.local/share/"_s);
    CGlobalOptions early(s_path);
    EXPECT_EQ(early.dbFile.Get(), moved) << "it isn't here either";
    early.Save();
    ASSERT_TRUE(CreateFolders(LocalDataPath(place)));
    EXPECT_EQ(CGlobalOptions(s_path).dbFile.Get(), LocalDataPath(place) + u".dbin"_s);

    // The old home is still there: its catalog is only taken when somebody has chosen it.
    const QTemporaryDir home;
    const QString old = home.path() + u'/' + place;
    ASSERT_TRUE(CreateFolders(old));
    key.SetString(u"DBFile"_s, old + u".dbin"_s);
    key.SetString(u"DataFolder"_s, home.path() + u'/');
    CGlobalOptions global(s_path);
    EXPECT_EQ(global.dbFile.Get(), LocalDataPath(place) + u".dbin"_s);
    global.SetDBFile(old + u".dbin"_s, CGlobalOptions::Store::Now);
    EXPECT_EQ(CGlobalOptions(s_path).dbFile.Get(), old + u".dbin"_s);
    ASSERT_TRUE(DeleteEmptyFolder(LocalDataPath(place)));
}

TEST_F(Options, TheActionsFolderFollowsOtherPrograms)
{
    CActionsOptions actions;
    EXPECT_TRUE(actions.GetActionsPath().endsWith(u"/Orv Systems/Actions/V10"_s));
    std::promise<QString> changed; // a second call would throw
    actions.OnChangedElsewhere([&](const QString& folder) { changed.set_value(folder); });
    actions.SetActionsPath(u"/mine"_s);
    RegKey(RegRoot::User, u"Software\\Orv Systems\\Actions\\V10"_s).SetString(u"ActionsPath"_s, u"/theirs"_s);
    EXPECT_EQ(changed.get_future().get(), u"/theirs"_s);
    EXPECT_EQ(actions.GetActionsPath(), u"/theirs"_s);
}

} // namespace
