#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Metadata/Fields.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/RegKey.h"
#include "Products/Mirell/CatalogItems/CategoriesMergedUT.h"
#include "Products/Mirell/SearchRules/SavedSearch.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"
#include "Products/Mirell/ViewFilter/FileTypeFilter.h"
#include "Products/Mirell/ViewFilter/FilterCaptions.h"

#include <gmock/gmock.h>

#include <thread>

using namespace Qt::StringLiterals;

namespace {

class ViewFilter : public testing::Test {
protected:
    ViewFilter() { Restart(); }

    void Restart()
    {
        m_window.reset();
        m_window.emplace(DataManagerInit{m_catalog.filePath(u"Catalog"_s)});
        m_window->GetOptions()->Get<orv::CBrowserOptions>()->startInLastDir = true;
        m_window->show();
    }
    CViewFilter& Filter() { return m_window->m_filter; }
    DirEntryRefCountPtr Entry(const QString& name)
    {
        return m_window->m_dataManager.GetEntryForPath(m_pictures.Path(name));
    }
    void Scan(const QString& name)
    {
        ASSERT_TRUE(CBrowseAndScanManager::ScanEntries(m_window->m_dataManager, CDirRefTable({Entry(name)}), {}, {}));
    }
    int64_t GiveKeyword(const QString& keyword, const CDirRefTable::Entries& entries)
    {
        CKeywordHelper& keywords = *m_window->m_dataManager.GetKeywordHelper();
        const int64_t id = keywords.ObtainKeyword({keyword});
        EXPECT_TRUE(keywords.AssignKeywords({id}, CDirRefTable(entries)));
        return id;
    }
    QStringList Search(const QString& text, bool wholeCatalog)
    {
        m_window->GetOptions()->Get<orv::CBrowserOptions>()->simpleSearchDBOnly = wholeCatalog;
        Filter().SearchText(text);
        EXPECT_TRUE(m_window->WaitForListing());
        return m_window->Rows();
    }
    testing::AssertionResult ComesToShow(const QStringList& rows)
    {
        if (QTest::qWaitFor([&] { return !Filter().IsBrowsing() && m_window->Rows() == rows; }, 20'000))
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << "it shows " << m_window->Rows().join(u", ").toStdString();
    }

    TestPictures m_pictures;
    QTemporaryDir m_catalog;
    std::optional<TestWindow> m_window;
};

TEST_F(ViewFilter, SearchFindsWhatOnlyTheDiskHasAndTheSameAfterItsScan)
{
    const QString boat = u"Holidays/Red boat.jpg"_s;
    ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(boat)));
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    EXPECT_EQ(Search(u"boat"_s, true), QStringList());
    for (const bool isScanned : {false, true}) {
        SCOPED_TRACE(isScanned);
        if (isScanned)
            Scan(boat);
        EXPECT_EQ(Search(u"red -boat"_s, false), QStringList({"red.jpg"}));
        EXPECT_EQ(Search(u"boat red"_s, false), QStringList({"Red boat.jpg"}));
        EXPECT_EQ(Search(u"boat|blue"_s, false), QStringList({"blue.jpg", "Red boat.jpg"}));
    }
    EXPECT_EQ(Search(u"boat"_s, true), QStringList({"Red boat.jpg"}));
    ASSERT_TRUE(Entry(u"red.jpg"_s)->SetCaption(u"A boat"_s));
    EXPECT_EQ(Search(u"red -boat"_s, false), QStringList()) << "its name alone would fit";
}

TEST_F(ViewFilter, SearchLooksInTheWholeCatalogOrInWhatIsShown)
{
    const int64_t sea = GiveKeyword(u"Sea"_s, {Entry(u"red.jpg"_s), Entry(u"blue.jpg"_s)});
    Scan(u"green.jpg"_s);
    ASSERT_TRUE(m_window->Browse(m_pictures.Path(u"Holidays"_s)));
    EXPECT_EQ(Search(u"red.|green."_s, true), QStringList({"green.jpg", "red.jpg"}));
    EXPECT_EQ(Search(u"red.|green."_s, false), QStringList());

    CatalogSelection selection;
    selection.keywords = {{sea, u"Sea"_s}};
    Filter().SetCatalogSelection(selection);
    EXPECT_EQ(Search(u"blue"_s, false), QStringList({"blue.jpg"}));
    EXPECT_EQ(Search(u"red.|green."_s, false), QStringList({"red.jpg"})) << "not in the results of the text before";
    const std::vector<FilterPart> parts = SplitFilter(Filter().GetState(), *m_window->GetOptions());
    ASSERT_EQ(parts.size(), 2U);
    Filter().InvokeHistory(parts[0].without);
    EXPECT_TRUE(ComesToShow({"green.jpg", "red.jpg"}));
    Filter().InvokeHistory(parts[1].without);
    EXPECT_TRUE(ComesToShow({"blue.jpg", "red.jpg"}));
}

TEST_F(ViewFilter, WhatBecomesPartOfAnotherKeywordIsShownAsThatOne)
{
    const int64_t sea = GiveKeyword(u"Sea"_s, {Entry(u"red.jpg"_s), Entry(u"blue.jpg"_s)});
    const int64_t water = GiveKeyword(u"Water"_s, {Entry(u"green.jpg"_s)});
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    CatalogSelection selection;
    selection.keywords = {{sea, u"Sea"_s}};
    Filter().SetCatalogSelection(selection);
    ASSERT_TRUE(ComesToShow({"blue.jpg", "red.jpg"}));

    const CategoriesMergedUT merger(CatalogKind::Keyword, {{sea, water}});
    TestWindow().Notify(&merger); // done there
    CKeywordHelper& keywords = *m_window->m_dataManager.GetKeywordHelper();
    ASSERT_TRUE(keywords.MergeKeywords(sea, water) && keywords.DeleteKeyword(sea));
    const orv::UpdateType refresh(orv::Notification::CategoriesRefresh);
    m_window->Notify(&refresh);
    EXPECT_TRUE(ComesToShow({"blue.jpg", "green.jpg", "red.jpg"}));
    EXPECT_EQ(Filter().GetState().catalog.keywords.at(0).name, u"Water"_s);
}

TEST_F(ViewFilter, ADateNarrowsASearchAndEachOfThemCanGo)
{
    m_window->GetOptions()->Get<orv::CCalendarViewOptions>()->calendarTagName = MDSF_FILE_MODIFIED;
    QFile old(m_pictures.Path(u"green.jpg"_s));
    ASSERT_TRUE(old.open(QIODevice::Append));
    ASSERT_TRUE(old.setFileTime(QDateTime({2001, 1, 1}, {}), QFileDevice::FileModificationTime));
    old.close();
    Scan(u"blue.jpg"_s);
    const int64_t sea = GiveKeyword(u"Sea"_s, {Entry(u"red.jpg"_s), Entry(u"green.jpg"_s)});
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    Filter().Search({.keywords = {sea}}, u"At the sea"_s);
    EXPECT_TRUE(ComesToShow({"green.jpg", "red.jpg"}));

    CHistoryItem dated = Filter().GetState();
    const auto newYear = [](int year) { return orv::ToFileTime(QDateTime({year, 1, 1}, {}, Qt::UTC)); };
    dated.calendarRanges = {{newYear(2020), newYear(2200)}};
    Filter().InvokeHistory(dated);
    EXPECT_TRUE(ComesToShow({"red.jpg"}));
    EXPECT_EQ(Search(u"jpg"_s, false), QStringList({"red.jpg"}));
    const std::vector<FilterPart> parts = SplitFilter(Filter().GetState(), *m_window->GetOptions());
    ASSERT_EQ(parts.size(), 3U);
    Filter().InvokeHistory(parts[0].without);
    EXPECT_TRUE(ComesToShow({"green.jpg", "red.jpg"})) << "of any date";
    Filter().InvokeHistory(parts[1].without);
    EXPECT_TRUE(ComesToShow({"blue.jpg", "red.jpg"})) << "whatever their keywords";
    Filter().InvokeHistory(parts[2].without);
    EXPECT_TRUE(ComesToShow({"red.jpg"})) << "whatever their names";
}

TEST_F(ViewFilter, ShowsByRatingWhatThisRunHasNotSeenYet)
{
    ASSERT_TRUE(Entry(u"green.jpg"_s)->SetRating(4));
    Restart();
    m_window->GetOptions()->Get<orv::CFileListOptions>()->viewByRating = 4;
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    EXPECT_EQ(m_window->Rows(), QStringList({"green.jpg"}));
}

TEST_F(ViewFilter, AnOwnOrderKeepsWhatAFilterHidesBesideItsNeighbours)
{
    for (const QString& name : {u"a.jpg"_s, u"b.jpg"_s, u"c.jpg"_s})
        ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(name)));
    for (const QString& name : {u"a.jpg"_s, u"blue.jpg"_s, u"c.jpg"_s})
        ASSERT_TRUE(Entry(name)->SetRating(3));
    for (const QString& name : {u"b.jpg"_s, u"green.jpg"_s, u"red.jpg"_s})
        Scan(name);
    m_window->GetOptions()->Get<orv::CFileListOptions>()->sortReverse = true;
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    Filter().SortBy(CViewFilter::CustomOrder, false);
    EXPECT_TRUE(ComesToShow({"a.jpg", "b.jpg", "blue.jpg", "c.jpg", "green.jpg", "Holidays", "red.jpg"}));

    m_window->m_fileList.ViewBy(ViewBy::Rated);
    EXPECT_TRUE(ComesToShow({"a.jpg", "blue.jpg", "c.jpg"}));
    Filter().MoveEntries(CDirRefTable({Entry(u"c.jpg"_s)}), 1);
    Filter().MoveEntries(CDirRefTable({Entry(u"a.jpg"_s)}), 3);
    EXPECT_EQ(m_window->Rows(), QStringList({"c.jpg", "blue.jpg", "a.jpg"}));
    m_window->m_fileList.ViewBy(ViewBy::Everything); // while the places are written
    const QStringList all{"b.jpg", "c.jpg", "blue.jpg", "green.jpg", "Holidays", "red.jpg", "a.jpg"};
    EXPECT_TRUE(ComesToShow(all));
    Restart();
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    EXPECT_TRUE(ComesToShow(all));
    Filter().SortBy(MDSF_FILE_NAME, false);
    Filter().ResetCustomOrder();
    Filter().SortBy(CViewFilter::CustomOrder, false);
    EXPECT_TRUE(ComesToShow({"a.jpg", "b.jpg", "blue.jpg", "c.jpg", "green.jpg", "Holidays", "red.jpg"}));
}

TEST_F(ViewFilter, GoingUpSelectsTheFolderThatOneCameFromAlsoInAnotherOrder)
{
    Scan(u"red.jpg"_s); // now the catalog knows its folder
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    Filter().SortBy(MDSF_FILE_NAME, true);
    ASSERT_TRUE(m_window->WaitForListing());
    ASSERT_TRUE(m_window->Browse(m_pictures.Path(u"Holidays"_s)));
    Filter().SortBy(MDSF_FILE_NAME, false);
    Filter().GoUp();
    EXPECT_TRUE(ComesToShow({"Holidays", "red.jpg", "green.jpg", "blue.jpg"}));
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_window->Selected() == QStringList({"Holidays"}); }));
}

TEST_F(ViewFilter, NothingStaysSelectedFromThePlaceBeforeWhenTheNextIsAskedForTwice)
{
    const DirEntryRefCountPtr red = Entry(u"red.jpg"_s);
    const int64_t sea = GiveKeyword(u"Sea"_s, {red});
    CatalogSelection selection;
    selection.keywords = {{sea, u"Sea"_s}};
    for (const auto& again : {&CViewFilter::FilterAgain, &CViewFilter::Refresh}) {
        ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
        m_window->m_fileList.SelectEntries(CDirRefTable({red}));
        Filter().SetCatalogSelection(selection);
        (Filter().*again)();
        EXPECT_TRUE(ComesToShow({"red.jpg"}));
        EXPECT_EQ(m_window->Selected(), QStringList());
    }
}

TEST_F(ViewFilter, ASavedSearchLooksForNewFilesOnceAlsoWhenItIsAskedForAgainMeanwhile)
{
    const TestPictures others;
    const auto save = [&](const QString& name, const QString& mask, const TestPictures& pictures) {
        return SaveSavedSearch(name,
            {.fileMask = mask, .isLimited = true, .folders = {pictures.Path()}, .catalogOnly = false},
            m_window->m_dataManager.GetMetadataHandler());
    };
    ASSERT_TRUE(save(u"Reds"_s, u"red*"_s, m_pictures) && save(u"Blues"_s, u"blue*"_s, others));
    ASSERT_TRUE(m_window->Browse(m_pictures.Path(u"Holidays"_s)));
    struct : QObject {
        bool eventFilter(QObject* object, QEvent* event) override
        {
            if (event->type() == QEvent::Show && object->inherits("CSearchPreScanDlg") && ++count == 1)
                filter->FilterAgain();
            return false;
        }
        CViewFilter* filter = nullptr;
        int count = 0;
    } windows;
    windows.filter = &Filter();
    qApp->installEventFilter(&windows);
    Filter().SetCatalogSelection({.savedSearches = {u"Reds"_s, u"Blues"_s}});
    EXPECT_TRUE(ComesToShow({"blue.jpg", "red.jpg"}));
    Filter().Refresh();
    EXPECT_TRUE(ComesToShow({"blue.jpg", "red.jpg"}));
    EXPECT_EQ(windows.count, 2) << "one for each";
    Filter().SetCatalogSelection({.savedSearches = {u"Reds"_s}});
    EXPECT_TRUE(ComesToShow({"red.jpg"}));
    EXPECT_EQ(windows.count, 3) << "asked for anew";
}

TEST_F(ViewFilter, SortsNewPicturesByWhatTheScanTells)
{
    QImage narrow(100, 200, QImage::Format_RGB32);
    narrow.fill(Qt::white);
    ASSERT_TRUE(narrow.save(m_pictures.Path(u"white.jpg"_s)));
    m_window->GetOptions()->Get<orv::CFileListOptions>()->sortFieldTag = MDSF_IMAGE_WIDTH;
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    EXPECT_TRUE(ComesToShow({"Holidays", "white.jpg", "blue.jpg", "green.jpg", "red.jpg"}));
}

TEST_F(ViewFilter, ShowsNoneAsUnratedWhoseFileBringsStarsAlong)
{
    ASSERT_TRUE(Entry(u"red.jpg"_s)->SetRating(5, StoreMode::FileAndCatalog));
    ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(u"From the laptop.jpg"_s)));
    m_window->GetOptions()->Get<orv::CFileListOptions>()->viewByRating = 0;
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    EXPECT_TRUE(ComesToShow({"blue.jpg", "green.jpg"}));
}

TEST_F(ViewFilter, ShowsNewPicturesWhoseFilesBringTheWantedStars)
{
    ASSERT_TRUE(Entry(u"red.jpg"_s)->SetRating(5, StoreMode::FileAndCatalog));
    ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(u"From the laptop.jpg"_s)));
    m_window->GetOptions()->Get<orv::CFileListOptions>()->viewByRating = 5;
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    EXPECT_TRUE(ComesToShow({"From the laptop.jpg", "red.jpg"}));
    ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(u"later.jpg"_s)));
    EXPECT_TRUE(ComesToShow({"From the laptop.jpg", "later.jpg", "red.jpg"}));
}

TEST_F(ViewFilter, ThePictureAtHandStaysWhenItGetsStarsUnderNotRated)
{
    m_window->GetOptions()->Get<orv::CFileListOptions>()->viewByRating = 0;
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    const auto rateWhileAnotherComes = [&](const QString& name, const QString& other) {
        m_window->m_fileList.SelectWhenListed(CDirRefTable({Entry(name)}));
        ASSERT_TRUE(Entry(name)->SetRating(3));
        ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(other)));
    };
    rateWhileAnotherComes(u"blue.jpg"_s, u"a.jpg"_s);
    EXPECT_TRUE(ComesToShow({"a.jpg", "blue.jpg", "green.jpg", "red.jpg"}));
    rateWhileAnotherComes(u"green.jpg"_s, u"b.jpg"_s);
    EXPECT_TRUE(ComesToShow({"a.jpg", "b.jpg", "green.jpg", "red.jpg"}));
    EXPECT_EQ(m_window->Selected(), QStringList({"green.jpg"}));
}

TEST_F(ViewFilter, WhoeverSelectsAllThatIsNotTaggedGetsNoneThatWasTaggedSince)
{
    m_window->m_fileList.ViewBy(ViewBy::NotTagged);
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    ASSERT_TRUE(ComesToShow({"blue.jpg", "green.jpg", "red.jpg"}));
    ASSERT_TRUE(Entry(u"blue.jpg"_s)->SetTagged(true));
    m_window->m_fileList.GetListCtrl()->SelectAll();
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_window->Selected() == QStringList({"green.jpg", "red.jpg"}); }));
    EXPECT_TRUE(ComesToShow({"blue.jpg", "green.jpg", "red.jpg"})); // one may have more to say about it
}

TEST_F(ViewFilter, LosesNoNewsThatComeWhileItArranges)
{
    m_window->GetOptions()->Get<orv::CFileListOptions>()->autoRefresh = false;
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    for (const QString& name : {u"a.jpg"_s, u"z.jpg"_s}) {
        ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(name)));
        Filter().OnDirEntriesAdded(CDirRefTable({Entry(name)}));
    }
    Filter().OnDirEntriesDeleted(CDirRefTable({Entry(u"green.jpg"_s)}));
    EXPECT_TRUE(ComesToShow({"Holidays", "a.jpg", "blue.jpg", "red.jpg", "z.jpg"}));
}

// Who clicks another picture right behind a command that takes a moment means the one that he sees there.
TEST_F(ViewFilter, StaysAsItIsWhileClicksWaitAndThenShowsWhatOthersHaveDone)
{
    const QString green = m_pictures.Path(u"green.jpg"_s), added = m_pictures.Path(u"a.jpg"_s);
    const QStringList before{"Holidays", "blue.jpg", "green.jpg", "red.jpg"};
    const QStringList after{"Holidays", "a.jpg", "blue.jpg", "red.jpg"};
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    for (const auto& [from, to, old, now] : {std::tuple(green, added, before, after), {added, green, after, before}}) {
        ASSERT_TRUE(ComesToShow(old));
        const auto work = [&](MP_Callbacks&) {
            const bool isMoved = QFile::copy(from, to) && QFile::remove(from);
            std::this_thread::sleep_for(std::chrono::seconds(1));
            return isMoved;
        };
        CMirellMarqueeProgressDialog::Run(&*m_window, {.title = u"Work"_s, .work = work, .showDelayMs = 60'000});
        EXPECT_EQ(m_window->Rows(), old);
        EXPECT_TRUE(ComesToShow(now));
    }
}

TEST_F(ViewFilter, AStoppedSearchDoesNotShowTheFolderAsItsResult)
{
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    Filter().SearchText(u"red"_s);
    Filter().CancelBrowse();
    EXPECT_EQ(m_window->Rows(), QStringList());
}

TEST_F(ViewFilter, TheNextStartShowsWhatIsLeftOfTheSelection)
{
    ASSERT_TRUE(Entry(u"red.jpg"_s)->SetRating(2));
    CatalogSelection selection;
    selection.keywords = {{GiveKeyword(u"Sea"_s, {Entry(u"red.jpg"_s), Entry(u"blue.jpg"_s)}), u"Sea"_s}, {999, {}}};
    selection.ratings = {2, 3};
    selection.labels = {QString(), u"Grün"_s};
    selection.special = SpecialUncategorized;
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    Filter().SetCatalogSelection(selection);
    Restart();
    const orv::RegKey key(orv::RegRoot::User, m_window->GetOptions()->GetKeyPath());
    EXPECT_EQ(key.GetDWORD(u"CatBrowsingType"_s, 0), 0xC6U);
    EXPECT_EQ(key.QueryValue(u"ViewFilterSavedLabels"_s), QByteArray::fromHex("00000000 05000000 4772c3bc6e"));
    Filter().OpenStartFolder();
    selection.keywords.pop_back();
    EXPECT_TRUE(QTest::qWaitFor([&] { return Filter().GetState().catalog == selection; }));
    EXPECT_EQ(Filter().GetState().catalog.keywords.at(0).name, u"Sea"_s);
    EXPECT_TRUE(ComesToShow({"red.jpg"}));

    Filter().SetFolders(CDirRefTable({Entry(u"Holidays"_s), Entry({})}));
    Filter().SearchText(u"red"_s);
    Restart();
    ASSERT_TRUE(QDir(m_pictures.Path()).rmdir(u"Holidays"_s));
    Filter().OpenStartFolder();
    EXPECT_TRUE(QTest::qWaitFor([&] { return Filter().GetSingleFolder() == Entry({}); }));
    EXPECT_TRUE(ComesToShow({"blue.jpg", "green.jpg", "red.jpg"}));
}

TEST_F(ViewFilter, TheNextStartShowsThePersonCollectionSearchOrTimeOnWhichOneEnded)
{
    using Request = CDatabaseRequestManager;
    Scan(u"red.jpg"_s);
    CDataManager& data = m_window->m_dataManager;
    CDBPersonRec ann{.NAME = u"Ann"_s};
    ASSERT_TRUE(data.GetDatabase()->Do(Request::AddPerson, ann));
    std::vector<CDBManualFaceRec> drawn(1);
    drawn[0].ASSET_ID = Entry(u"red.jpg"_s)->GetAssetID(LoadMode::Catalog);
    drawn[0].ISMANUAL = true;
    drawn[0].personID = ann.PERSON_ID;
    std::vector<CDBDetectedFaceRec> found;
    CDBIDVector unused;
    ASSERT_TRUE(data.GetDatabase()->Do(Request::ReplaceFacesForAsset, drawn[0].ASSET_ID, drawn, found, unused));
    CDBCollectionRec best{.NAME = u"Best"_s};
    ASSERT_TRUE(data.GetCollectionHelper()->CreateCollection(0, best));
    ASSERT_TRUE(data.GetCollectionHelper()->AssignEntries(best.COL_ID, CDirRefTable({Entry(u"red.jpg"_s)})));
    ASSERT_TRUE(SaveSavedSearch(u"Reds"_s, {.fileMask = u"red*"_s}, data.GetMetadataHandler()));
    const auto day = [](int number) { return orv::ToFileTime(QDateTime({2026, 6, number}, QTime(), Qt::UTC)); };

    const CHistoryItem selections[]
        = {{.mode = ViewFilterMode::Catalog, .catalog = {.people = {{ann.PERSON_ID.value, ann.NAME}}}},
            {.mode = ViewFilterMode::Collections, .collections = {{best.COL_ID, best.NAME}}},
            {.mode = ViewFilterMode::Catalog, .catalog = {.savedSearches = {u"Reds"_s}}},
            {.mode = ViewFilterMode::Calendar, .calendarRanges = {{day(1), day(2)}}}};
    for (const CHistoryItem& selection : selections) {
        Filter().OpenStartFolder(Entry({}));
        Filter().InvokeHistory(selection);
        const QString name = Filter().GetDescription();
        SCOPED_TRACE(name.toStdString());
        Restart();
        Filter().OpenStartFolder();
        EXPECT_TRUE(ComesToShow(selection.calendarRanges.empty() ? QStringList("red.jpg") : QStringList()));
        EXPECT_TRUE(QTest::qWaitFor([&] { return Filter().GetDescription() == name; }));
    }
}

TEST_F(ViewFilter, CombinesWhatIsSelectedAndKnowsItAfterARestart)
{
    ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(u"Holidays/boat.jpg"_s)));
    CatalogSelection sea;
    sea.keywords = {{GiveKeyword(u"Sea"_s, {Entry(u"red.jpg"_s), Entry(u"Holidays/boat.jpg"_s)}), u"Sea"_s}};
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    Filter().SetCombined(true);
    Filter().SetCatalogSelection(sea);
    EXPECT_TRUE(ComesToShow({"boat.jpg", "red.jpg"})) << "also from the folders below";
    Filter().SetFolders(CDirRefTable({Entry(u"Holidays"_s)}));
    EXPECT_TRUE(ComesToShow({"boat.jpg"}));
    Filter().GoBack();
    EXPECT_TRUE(ComesToShow({"boat.jpg", "red.jpg"}));
    Filter().GoForward();
    EXPECT_EQ(Search(u"red"_s, false), QStringList()) << "a text narrows it further";
    Filter().GoBack();

    const int folders = static_cast<int>(ViewFilterMode::Folders);
    Filter().SetCounting(folders, false);
    EXPECT_TRUE(ComesToShow({"boat.jpg", "red.jpg"}));
    Restart();
    Filter().OpenStartFolder();
    EXPECT_TRUE(ComesToShow({"boat.jpg", "red.jpg"}));
    Filter().SetCounting(folders, true);
    EXPECT_TRUE(ComesToShow({"boat.jpg"}));
    std::vector<FilterPart> parts;
    const auto isNamed = [&] { // the catalog tells it a moment after the start
        parts = SplitFilter(Filter().GetState(), *m_window->GetOptions());
        return parts.size() == 2 && parts[1].text == u"Sea"_s;
    };
    ASSERT_TRUE(QTest::qWaitFor(isNamed));
    Filter().InvokeHistory(parts[0].without);
    EXPECT_TRUE(ComesToShow({"boat.jpg", "red.jpg"}));
    Filter().InvokeHistory(parts[1].without);
    EXPECT_TRUE(ComesToShow({"boat.jpg"}));
    Filter().SetCombined(false);
    EXPECT_EQ(Filter().GetSingleFolder(), Entry(u"Holidays"_s));
}

TEST_F(ViewFilter, FindsPicturesByWhatTheCameraWrote)
{
    CDataManager& data = m_window->m_dataManager;
    Scan(u"red.jpg"_s);
    Scan(u"blue.jpg"_s);
    ASSERT_TRUE(m_window->Browse(m_pictures.Path()));
    for (const auto& [field, text] :
        {std::pair(MDSF_EXIF_MODEL, u"Box"_s), std::pair(MDSF_EXIF_ISOSPEEDRATINGS, u"400"_s),
            std::pair(MDSF_EXIF_FNUMBER, u"28/10"_s), std::pair(MDSF_EXIF_EXPOSURETIME, u"1/60"_s)}) {
        SCOPED_TRACE(text.toStdString());
        MetadataValue value;
        ASSERT_TRUE(value.SetFromText(&data.GetFieldDefinition(field), text));
        ASSERT_TRUE(Entry(u"red.jpg"_s)->SetMetadata(field, value));
        QStringList values;
        EXPECT_TRUE(data.GetDatabase()->Do(CDatabaseRequestManager::GetAutoCategoryItems,
            data.GetMetadataHandler()->GetCatalogFieldID(field), values));
        EXPECT_EQ(values, QStringList({text}));
        CatalogSelection selection;
        selection.properties = {{field, text, text}};
        Filter().SetCatalogSelection(selection);
        EXPECT_TRUE(ComesToShow({"red.jpg"}));
    }
}

} // namespace
