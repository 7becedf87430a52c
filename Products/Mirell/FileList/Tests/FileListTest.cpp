#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/CGenericOptions.h"
#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"
#include "Products/Mirell/FileList/CCollectedFileList.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <QContextMenuEvent>
#include <QDragMoveEvent>
#include <QMenu>
#include <QMimeData>

#include <gmock/gmock.h>

namespace {

class FileList : public testing::Test {
protected:
    void SetUp() override
    {
        m_window.show();
        ASSERT_TRUE(m_window.Browse(m_pictures.Path()));
    }

    TestPictures m_pictures;
    TestWindow m_window;
};

TEST_F(FileList, ShowsFoldersFirstAndRealThumbnails)
{
    EXPECT_EQ(m_window.Rows(), QStringList({"Holidays", "blue.jpg", "green.jpg", "red.jpg"}));

    ASSERT_TRUE(QTest::qWaitFor([this] { return !m_window.m_fileList.IsLoading(); }));
    const QImage picture = m_window.List().viewport()->grab().toImage();
    const QColor middle = picture.pixelColor(m_window.List().GetRowRect(3).center() - QPoint(0, 10));
    EXPECT_GT(middle.red(), 240);
    EXPECT_LT(middle.green(), 20);
}

TEST_F(FileList, EnterShowsAllFoldersThatAreSelected)
{
    ASSERT_TRUE(QDir().mkdir(m_pictures.Path(QStringLiteral("Weddings"))));
    ASSERT_TRUE(
        QFile::copy(m_pictures.Path(QStringLiteral("red.jpg")), m_pictures.Path(QStringLiteral("Weddings/rings.jpg"))));
    ASSERT_TRUE(QTest::qWaitFor([this] { return m_window.Rows().value(1) == "Weddings"; }));
    m_window.List().SetSelection({0, 1}, 1);
    QTest::keyClick(&m_window.List(), Qt::Key_Return);
    EXPECT_TRUE(QTest::qWaitFor([this] { return m_window.Rows() == QStringList{"rings.jpg"}; }));
}

TEST_F(FileList, PreviewLearnsOfAnotherEntryOnTheSameRow)
{
    DirEntryRefCountPtr shown = m_window.m_fileList.GetEntry(0);
    QObject::connect(&m_window.m_fileList, &CFileListController::FocusedEntryChanged, &m_window,
        [&](const DirEntryRefCountPtr& entry) { shown = entry; });
    ASSERT_TRUE(m_window.Browse(QFileInfo(m_pictures.Path()).path()));
    EXPECT_EQ(shown, m_window.m_fileList.GetEntry(0));
    ASSERT_TRUE(m_window.Browse(m_pictures.Path(QStringLiteral("Holidays"))));
    EXPECT_FALSE(shown) << "nothing is there";
}

TEST_F(FileList, DeletedFilesStayAwayWhenTheListIsSorted)
{
    m_window.List().SetSelection({2}, 2);
    ASSERT_TRUE(QFile::remove(m_pictures.Path(QStringLiteral("green.jpg"))));
    const QStringList left{"Holidays", "blue.jpg", "red.jpg"};
    ASSERT_TRUE(QTest::qWaitFor([&] { return m_window.Rows() == left; })) << "the folder is watched";
    EXPECT_EQ(m_window.Selected(), QStringList()) << "the next Delete would take one that nobody has chosen";
    m_window.Run(Cmd::SortDescending);
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_window.Rows() == QStringList({"Holidays", "red.jpg", "blue.jpg"}); }));

    m_window.GetOptions()->Get<orv::CFileListOptions>()->autoRefresh = false;
    m_window.List().SetSelection({1}, 1);
    ASSERT_TRUE(QFile::remove(m_pictures.Path(QStringLiteral("red.jpg"))));
    m_window.m_fileList.Refresh();
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_window.Rows() == QStringList({"Holidays", "blue.jpg"}); }));
    EXPECT_EQ(m_window.Selected(), QStringList()) << "nor after a folder that isn't watched was read again";
}

TEST_F(FileList, InAnotherOrderOnlyWhatWasChosenIsFollowed)
{
    CFileListController& list = m_window.m_fileList;
    const CDirRefTable all = list.GetEntries();
    const auto show = [&](CDirRefTable::Entries entries) {
        const auto groups = std::make_shared<CGroupTable>();
        groups->AddEntries(CDirRefTable(std::move(entries)));
        list.SetListing(groups, CFileListController::Keep::Selection);
    };
    show({all[3], all[2], all[1], all[0]});
    EXPECT_EQ(list.GetFocusedItem(), all[3]) << "the first entries of a huge folder come in any order";

    list.SelectEntries(CDirRefTable({all[3], all[1]}));
    show({all[0], all[1], all[2], all[3]});
    EXPECT_TRUE(std::ranges::equal(list.GetSelection(), CDirRefTable({all[1], all[3]})));
    EXPECT_EQ(list.GetFocusedItem(), all[3]);
}

TEST_F(FileList, WhatIsBegunGoesOnWhileOthersChangeTheFolder)
{
    CFileListController& list = m_window.m_fileList;
    const CDirRefTable all = list.GetEntries(); // Holidays, blue, green, red
    const auto show = [&](CDirRefTable::Entries entries) {
        const auto groups = std::make_shared<CGroupTable>();
        groups->AddEntries(CDirRefTable(std::move(entries)));
        list.SetListing(groups, CFileListController::Keep::Selection);
    };
    m_window.List().SetSelection({1}, 1);
    QTest::keyClick(&m_window.List(), Qt::Key_Right, Qt::ShiftModifier);
    show({all[1], all[2], all[3]});
    QTest::keyClick(&m_window.List(), Qt::Key_Right, Qt::ShiftModifier);
    EXPECT_EQ(m_window.Selected(), QStringList({"blue.jpg", "green.jpg", "red.jpg"}));

    QTest::keyClicks(&m_window.List(), "g");
    show({all[0], all[1], all[2], all[3]});
    QTest::keyClicks(&m_window.List(), "r");
    EXPECT_EQ(m_window.Selected(), QStringList({"green.jpg"})) << "not the red one";
}

TEST_F(FileList, APictureWithSeveralKeywordsCountsOnce)
{
    CFileListController& list = m_window.m_fileList;
    const auto groups = std::make_shared<CGroupTable>(MDSF_DB_KEYWORDS);
    groups->AddEntries(list.GetEntries());
    const DirEntryRefCountPtr picture = groups->GetItem(1, 0);
    groups->InsertEntryAt(0, 1, picture);
    list.SetListing(groups, CFileListController::Keep::Nothing);
    list.SelectEntries(CDirRefTable({picture}));
    const std::vector<int> rows = m_window.List().GetSelectedRows();
    ASSERT_EQ(rows.size(), 2);
    EXPECT_EQ(list.GetSelectedCount(), 1);
    m_window.List().SelectOnly(rows[1]);
    EXPECT_EQ(list.GetMeantRow(), rows[1]) << "where one is, not where it stands first";
    m_window.List().SelectOnly(rows[0]);
    list.SelectAdjacentItem(1);
    EXPECT_EQ(m_window.Selected(), QStringList({"green.jpg"}));
}

TEST_F(FileList, WhoDeletesOneAfterTheOtherStaysWithTheirKeyword)
{
    CFileListController& list = m_window.m_fileList;
    const CDirRefTable all = list.GetEntries(); // Holidays, blue, green, red
    const auto groups = std::make_shared<CGroupTable>(MDSF_DB_KEYWORDS);
    groups->AddEntries(all);
    groups->InsertEntryAt(0, 1, all[1]);
    groups->InsertEntryAt(0, 2, all[2]);
    list.SetListing(groups, CFileListController::Keep::Nothing);
    m_window.List().SelectOnly(6);
    list.SelectEntries(CDirRefTable({all[1]}));
    EXPECT_EQ(m_window.List().GetFocusRow(), 5) << "the second blue one";
    groups->RemoveEntries(CDirRefTable({all[1]}));
    list.ListingChanged();
    EXPECT_EQ(m_window.Selected(), QStringList({"green.jpg"}));
    EXPECT_EQ(m_window.List().GetFocusRow(), 4) << "the second one";
}

TEST_F(FileList, ChosenPicturesGoWithTheirWindow)
{
    auto window = std::make_unique<QWidget>();
    const QPointer list = new CCollectedFileList(m_window, window.get());
    window.reset();
    EXPECT_FALSE(list) << "its thumbnails may still be on their way";
}

TEST_F(FileList, KeysStayWhereTheyAreAmongFoldedGroups)
{
    CFileListController& list = m_window.m_fileList;
    CAdvancedFileListCtrl& view = m_window.List();
    const CDirRefTable all = list.GetEntries(); // a folder and three pictures, each in a group of its own
    const auto show = [&](CDirRefTable::Entries entries) {
        const auto groups = std::make_shared<CGroupTable>(MDSF_FILE_NAME);
        groups->AddEntries(CDirRefTable(std::move(entries)));
        list.SetListing(groups, CFileListController::Keep::Selection);
    };
    show({all[0], all[1], all[2], all[3]});
    view.SetAllExpanded(false);
    view.SetFocusRow(view.RowCount() - 2);
    const QString title = view.GetRowText(view.GetFocusRow());
    show({all[0], all[2], all[3]});
    EXPECT_EQ(view.GetRowText(view.GetFocusRow()), title) << "others have deleted one before";

    const auto deleteSelected = [&] {
        const CDirRefTable deleted = list.GetSelection();
        CDirRefTable::Entries left;
        for (const DirEntryRefCountPtr& entry : list.GetEntries())
            if (std::ranges::count(deleted, entry) == 0)
                left.push_back(entry);
        show(std::move(left));
    };
    view.Unfold(1);
    view.SetSelection({1}, 1);
    deleteSelected();
    EXPECT_EQ(list.GetSelectedCount(), 0) << "the next Delete would take one that nobody sees";

    show({all[0], all[1], all[2], all[3]});
    view.SetAllExpanded(true);
    view.SetExpanded(2, false);
    view.SetSelection({1, 3}, 3);
    deleteSelected();
    EXPECT_EQ(list.GetSelectedCount(), 0) << "nor one behind a folded group";
    EXPECT_EQ(view.GetFocusRow(), 0);

    show({all[0], all[1]});
    view.SetAllExpanded(true);
    view.SetSelection({3}, 3);
    deleteSelected();
    EXPECT_EQ(list.GetSelectedCount(), 0) << "nor a folder after the last picture";
}

TEST_F(FileList, TheDesktopsMenuComesAlsoFromAGroupsTitle)
{
    const auto groups = std::make_shared<CGroupTable>(MDSF_FILE_NAME);
    groups->AddEntries(m_window.m_fileList.GetEntries());
    m_window.m_fileList.SetListing(groups, CFileListController::Keep::Selection);
    m_window.GetOptions()->Get<orv::CGenericOptions>()->showShellContextAsDefault = true;
    CAdvancedFileListCtrl& view = m_window.List();
    view.SetAllExpanded(true);
    view.SetSelection({view.RowCount() - 3, view.RowCount() - 1}, view.RowCount() - 2);
    ASSERT_FALSE(m_window.m_fileList.GetFocusedItem());
    QContextMenuEvent key(QContextMenuEvent::Keyboard, {});
    QCoreApplication::sendEvent(view.viewport(), &key);
    const auto* const menu = view.findChild<QMenu*>();
    ASSERT_TRUE(menu);
    EXPECT_TRUE(menu->defaultAction()) << "opens the first picture with its program";
}

TEST_F(FileList, WhatOneIsAtStaysInView)
{
    CFileListController& list = m_window.m_fileList;
    CAdvancedFileListCtrl& view = m_window.List();
    CDirRefTable::Entries entries;
    for (int i = 0; i < 500; ++i)
        entries.push_back(m_window.GetDataManager()->GetEntryForPath(m_pictures.Path(QStringLiteral("%1.jpg").arg(i))));
    const auto show = [&] {
        const auto groups = std::make_shared<CGroupTable>();
        groups->AddEntries(CDirRefTable(entries));
        list.SetListing(groups, CFileListController::Keep::Selection);
    };
    show();
    list.SelectWhenListed(CDirRefTable({entries.back()}));
    std::swap(entries.back(), entries[250]);
    show();
    EXPECT_TRUE(view.viewport()->rect().contains(view.GetRowRect(250).center())) << "a new file that finds its place";

    std::vector<int> deleted(300);
    std::iota(deleted.begin(), deleted.end(), 50);
    view.SetSelection(deleted, deleted.back());
    view.ScrollRowIntoView(deleted.back());
    entries.erase(entries.begin() + deleted.front(), entries.begin() + deleted.back() + 1);
    show();
    EXPECT_EQ(view.GetFocusRow(), deleted.front());
    EXPECT_TRUE(view.viewport()->rect().contains(view.GetRowRect(deleted.front())))
        << "the one after many deleted ones";

    const auto isInView = [&](const DirEntryRefCountPtr& entry) {
        const int row = int(std::ranges::find(entries, entry) - entries.begin());
        return view.viewport()->rect().intersects(view.GetRowRect(row));
    };
    const auto deleteBefore = [&] { // as while thousands are moved to the trash
        for (int i = 0; i < 20; ++i) {
            entries.erase(entries.begin());
            show();
        }
    };
    view.SetSelection({view.RowCount() - 1}, view.RowCount() - 1);
    view.ScrollRowIntoView(view.GetFocusRow());
    deleteBefore();
    EXPECT_TRUE(isInView(entries.back())) << "the list was on its way there";

    view.SetSelection({}, 0);
    const auto [first, last] = view.GetVisibleRows();
    const DirEntryRefCountPtr seen = entries[size_t(std::midpoint(first, last))];
    deleteBefore();
    EXPECT_TRUE(isInView(seen)) << "what one looks at";

    view.SetSelection({}, view.RowCount() - 1);
    const int left = view.GetVisibleRows().second;
    const DirEntryRefCountPtr next = entries[size_t(left)];
    entries.erase(entries.begin(), entries.begin() + left);
    show();
    EXPECT_TRUE(isInView(next)) << "the next one that others have left";
}

TEST_F(FileList, WhatAFilterHidComesBack)
{
    m_window.m_fileList.ViewBy(ViewBy::Rated);
    ASSERT_TRUE(QTest::qWaitFor([this] { return m_window.List().RowCount() == 0; }));
    m_window.m_filter.Refresh();
    ASSERT_TRUE(m_window.WaitForListing());
    EXPECT_EQ(m_window.List().RowCount(), 0);
    m_window.m_fileList.ViewBy(ViewBy::Everything);
    EXPECT_TRUE(QTest::qWaitFor([this] { return m_window.List().RowCount() == 4; }));
}

TEST_F(FileList, NothingIsSelectedInThePlaceOfWhatANewFilterHides)
{
    CFileListController& list = m_window.m_fileList;
    const CDirRefTable all = list.GetEntries();
    const auto groups = std::make_shared<CGroupTable>();
    groups->AddEntries(CDirRefTable({all[2], all[3]}));
    list.SelectEntries(CDirRefTable({all[1]}));
    list.OnFilterChosen();
    list.ApplyGroupedListing(groups, CFileListController::Keep::Selection);
    EXPECT_EQ(m_window.Selected(), QStringList());
    QTest::keyClick(&m_window.List(), Qt::Key_Right);
    EXPECT_EQ(list.GetSelection().GetAt(0), all[2]) << "the keys don't pass it over";

    list.ApplyGroupedListing(groups, CFileListController::Keep::Nothing);
    QTest::keyClick(&m_window.List(), Qt::Key_Right);
    EXPECT_EQ(list.GetSelection().GetAt(0), all[2]) << "nor the first one of another folder";
}

TEST_F(FileList, NothingFallsIntoAFolderThatComesUnderTheRestingPointer)
{
    QMimeData data;
    data.setUrls({ToUrl(m_pictures.Path(QStringLiteral("red.jpg")))});
    const QPoint point = m_window.List().GetRowRect(0).center();
    const auto drop = [&] {
        QDropEvent event(point, Qt::MoveAction, &data, Qt::LeftButton, Qt::ShiftModifier);
        QApplication::sendEvent(m_window.List().viewport(), &event);
        return event.isAccepted();
    };
    const auto rest = [&] {
        QDragEnterEvent enter(point, Qt::MoveAction, &data, Qt::LeftButton, Qt::ShiftModifier);
        QApplication::sendEvent(m_window.List().viewport(), &enter);
        QDragMoveEvent move(point, Qt::MoveAction, &data, Qt::LeftButton, Qt::ShiftModifier);
        QApplication::sendEvent(m_window.List().viewport(), &move);
    };
    rest(); // on "Holidays"
    ASSERT_TRUE(QDir(m_pictures.Path()).mkdir(QStringLiteral("Autumn")));
    ASSERT_TRUE(QTest::qWaitFor([&] { return m_window.Rows().front() == u"Autumn"; }));
    EXPECT_FALSE(drop());
    rest();
    EXPECT_TRUE(drop());
    EXPECT_TRUE(QTest::qWaitFor([&] { return QFile::exists(m_pictures.Path(QStringLiteral("Autumn/red.jpg"))); }));
}

TEST_F(FileList, OwnOrderFollowsTheDraggedPictures)
{
    m_window.Run(Cmd::SortByHand);
    const QStringList names{"blue.jpg", "green.jpg", "Holidays", "red.jpg"}; // until somebody has moved one
    ASSERT_TRUE(QTest::qWaitFor([&] { return m_window.Rows() == names; }));

    m_window.List().SetSelection({0, 3}, 0);
    m_window.m_fileList.MoveSelectionTo(2);
    EXPECT_EQ(m_window.Rows(), QStringList({"green.jpg", "blue.jpg", "red.jpg", "Holidays"}));
    EXPECT_EQ(m_window.Selected(), QStringList({"blue.jpg", "red.jpg"}));
    m_window.m_fileList.MoveSelectionTo(4);
    EXPECT_EQ(m_window.Rows(), QStringList({"green.jpg", "Holidays", "blue.jpg", "red.jpg"}));

    m_window.m_filter.ResetCustomOrder();
    const QStringList sorted{"Holidays", "blue.jpg", "green.jpg", "red.jpg"};
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_window.Rows() == sorted; }));
}

TEST_F(FileList, TipBringsALargerPictureAndGoesWithTheWheel)
{
    {
        const auto options = m_window.GetOptions()->Get<orv::CFileListOptions>().Lock();
        options->showInfoTips = true;
        options->showTipThumbs = true;
        options->showTextInfoTips = true;
    }
    auto* const tip = m_window.List().findChild<CThumbnailInfoTips*>();
    const auto rest = [&](int row) {
        const QPoint point = m_window.List().GetRowRect(row).center();
        QHelpEvent event(QEvent::ToolTip, point, m_window.List().viewport()->mapToGlobal(point));
        QApplication::sendEvent(m_window.List().viewport(), &event);
    };
    rest(3);
    EXPECT_TRUE(tip->isVisible()) << "the facts don't wait for the picture";
    const auto isRed = [&] { return tip->grab().toImage().pixelColor(tip->width() / 2, 100).red() > 240; };
    EXPECT_TRUE(QTest::qWaitFor(isRed));

    QWheelEvent wheel({}, {}, {}, {0, -120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(m_window.List().viewport(), &wheel);
    EXPECT_FALSE(tip->isVisible());
}

TEST(FileListWithCatalog, WhatLandsOnASelectedPictureIsGivenToAllOfThem)
{
    const QTemporaryDir folder;
    const TestPictures pictures;
    TestWindow window({folder.filePath(QStringLiteral("Catalog"))});
    window.show();
    ASSERT_TRUE(window.Browse(pictures.Path()));
    const auto ratings = [&] {
        std::vector<int> result;
        for (int row = 1; row < 4; ++row)
            result.push_back(window.m_fileList.GetEntry(row)->GetRating());
        return result;
    };
    const auto drop = [&](int stars, int row) {
        const std::unique_ptr<QMimeData> data(MakeCatalogMimeData({CatalogKind::Rating, stars}));
        const auto action = window.m_fileList.ChooseDropAction(*data, row, Qt::CopyAction, Qt::NoModifier);
        if (action == Qt::CopyAction)
            window.m_fileList.Drop(*data, row, action);
        return action == Qt::CopyAction;
    };
    window.List().SetSelection({1, 3}, 1);
    EXPECT_TRUE(drop(4, 3));
    EXPECT_TRUE(QTest::qWaitFor([&] { return ratings() == std::vector{4, 0, 4}; }));
    EXPECT_TRUE(drop(2, 2));
    EXPECT_TRUE(QTest::qWaitFor([&] { return ratings() == std::vector{4, 2, 4}; }));
    const std::unique_ptr<QMimeData> stars(MakeCatalogMimeData({CatalogKind::Rating, 5}));
    EXPECT_TRUE(window.m_fileList.TakesDrop(*stars, 0)) << "a folder, for the files in it";
    EXPECT_FALSE(drop(5, -1)) << "beside the pictures";
}

TEST(ThumbnailInfoTips, StayOnTheScreen)
{
    const QRect screen(100, 0, 1000, 800);
    const QSize size(300, 400);
    EXPECT_EQ(CThumbnailInfoTips::ChoosePlace(size, {200, 100}, screen), QRect({200, 116}, size));
    EXPECT_EQ(CThumbnailInfoTips::ChoosePlace(size, {1050, 700}, screen), QRect({800, 300}, size)) << "above";
    EXPECT_TRUE(screen.contains(CThumbnailInfoTips::ChoosePlace({300, 600}, {200, 400}, screen)));
}

} // namespace
