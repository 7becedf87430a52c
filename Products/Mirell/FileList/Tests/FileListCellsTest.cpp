// Marks, tips, the table of contents and what else belongs around the pictures of the file list.
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Metadata/Fields.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/CThumbnailOptions.h"
#include "Common/ThemeLib/List/CTOCWnd.h"
#include "Common/ThemeLib/Look.h"
#include "Products/Mirell/FileList/CAFLTOCPane.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/FileList/FileListHeader.h"
#include "Products/Mirell/FileList/ThumbnailMarks.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <QCheckBox>
#include <QPixmapCache>
#include <QPushButton>
#include <QScrollBar>

using namespace Qt::StringLiterals;

namespace {

class FileListCells : public testing::Test {
protected:
    void SetUp() override
    {
        m_window.show();
        ASSERT_TRUE(m_window.Browse(m_pictures.Path()));
    }
    void GroupBy(int field, int groups)
    {
        m_window.m_filter.GroupBy(field);
        ASSERT_TRUE(QTest::qWaitFor([&] { return m_list.Layout().GroupCount() == groups; }));
    }

    QTemporaryDir m_catalog;
    TestPictures m_pictures;
    TestWindow m_window{{m_catalog.filePath(u"Catalog"_s)}};
    CFileListController& m_files = m_window.m_fileList;
    CAdvancedFileListCtrl& m_list = m_window.List();
};

TEST_F(FileListCells, MarksTakeClicks)
{
    ASSERT_TRUE(QTest::qWaitFor([&] { return !m_files.IsLoading(); }));
    const CThumbnail cell(m_files);
    const auto find = [&](int row, MarkHit wanted) {
        const QRect rect = m_list.GetRowRect(row);
        for (int y = rect.top(); y < rect.bottom(); y += 3)
            for (int x = rect.left(); x < rect.right(); x += 3)
                if (cell.HitTest(ThumbnailLayout::Grid, rect, {0, row}, {x, y}) == wanted)
                    return QPoint(x, y);
        return QPoint();
    };
    const auto click
        = [&](int row, MarkHit mark) { QTest::mouseClick(m_list.viewport(), Qt::LeftButton, {}, find(row, mark)); };
    m_list.SetSelection({1, 2}, 1);

    click(3, {OverlayKind::Tagged});
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_files.GetEntry(3)->IsTagged(); }));
    EXPECT_EQ(m_window.Selected(), QStringList({"blue.jpg", "green.jpg"})) << "as it was";
    EXPECT_FALSE(m_files.GetEntry(1)->IsTagged());

    click(2, {OverlayKind::Rating, 4});
    EXPECT_TRUE(QTest::qWaitFor(
        [&] { return m_files.GetEntry(1)->GetRating() == 4 && m_files.GetEntry(2)->GetRating() == 4; }));

    EXPECT_TRUE(find(0, {OverlayKind::Rating, 1}).isNull()) << "a folder";
    m_window.GetOptions()->Get<orv::CThumbnailOptions>()->showUnsetOverlay = false;
    EXPECT_TRUE(find(3, {OverlayKind::Rating, 1}).isNull());
    EXPECT_FALSE(find(3, {OverlayKind::Tagged}).isNull()) << "what is set can be taken away";
}

TEST_F(FileListCells, NamesStandBelowTheirPicturesInEachListThatIsShown)
{
    struct Pictures final : IThumbnailInterface {
        explicit Pictures(int width)
            : size(width, 60)
        {
        }
        [[nodiscard]] ThumbnailFacts GetThumbnailFacts(ListLayout::Position) const override
        {
            return {.name = u"a.jpg"_s};
        }
        [[nodiscard]] QImage GetThumbnail(ListLayout::Position) const override { return {}; }
        [[nodiscard]] QSize GetThumbnailSize() const override { return size; }
        QSize size;
    };
    const auto draw = [](const Pictures& pictures) {
        QImage image(160, 110, QImage::Format_RGB32);
        image.fill(Qt::black);
        QPainter painter(&image);
        CThumbnail(pictures).Draw(painter, ThumbnailLayout::Grid, image.rect(), {0, 0}, {});
        return image;
    };
    draw(Pictures(120));
    const QImage smaller = draw(Pictures(80));
    QPixmapCache::clear();
    EXPECT_EQ(smaller, draw(Pictures(80)));
}

TEST_F(FileListCells, OnlyADamagedPictureLooksDamagedAndNotThatOfAnotherProgram)
{
    const QStringList names{u"broken.jpg"_s, u"drawing.xcf"_s};
    for (const QString& name : names) {
        QFile file(m_pictures.Path(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("?"));
    }
    for (const QString& name : names) {
        const auto facts = [&] { return m_files.GetThumbnailFacts({0, int(m_window.Rows().indexOf(name))}); };
        ASSERT_TRUE(QTest::qWaitFor([&] { return facts().name == name && !facts().isAwaited; }, 20'000));
        EXPECT_EQ(facts().isUnreadable, name == u"broken.jpg");
    }
}

TEST_F(FileListCells, AClickOnANameChoosesAndDoesntRate)
{
    m_files.SetThumbnailWidth(CFileListController::SmallestThumbnail);
    const QRect name = CThumbnail(m_files).GetLabelRect(ThumbnailLayout::Grid, m_list.GetRowRect(2));
    const QPoint secondStar(name.right() - 38, name.center().y());
    const auto click = [&](std::initializer_list<QPoint> way) {
        for (const QPoint point : way) {
            QMouseEvent move(QEvent::MouseMove, point, point, Qt::NoButton, {}, {});
            QCoreApplication::sendEvent(m_list.viewport(), &move);
        }
        QTest::mouseClick(m_list.viewport(), Qt::LeftButton, {}, secondStar);
    };
    click({secondStar});
    EXPECT_EQ(m_window.Selected(), QStringList(u"green.jpg"_s));
    click({{name.right() - 2, secondStar.y()}, secondStar});
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_files.GetEntry(2)->GetRating() == 2; }));
}

TEST_F(FileListCells, TwoColumnsThatAreFittedOneAfterTheOtherBothShowTheirTexts)
{
    const QString longest = u"Long name of a picture in a huge folder.jpg"_s;
    CDirRefTable::Entries entries;
    for (int i = 0; i < 3000; ++i)
        entries.push_back(m_window.m_dataManager.GetEntryForPath(m_pictures.Path(QString::number(i) + longest)));
    const auto groups = std::make_shared<CGroupTable>();
    groups->AddEntries(CDirRefTable(std::move(entries)));
    m_files.SetListing(groups, CFileListController::Keep::Selection);
    m_window.Run(Cmd::ShowDetails);
    QHeaderView& header = *m_list.findChild<QHeaderView*>();
    constexpr int narrow = 60, wide = 500;
    const int name = header.logicalIndex(0), next = header.logicalIndex(1);
    header.resizeSection(name, narrow);
    header.resizeSection(next, wide);
    for (const int column : {name, next})
        Q_EMIT header.sectionHandleDoubleClicked(column);
    const int text = QFontMetrics(Look::Small()).horizontalAdvance(longest);
    EXPECT_TRUE(QTest::qWaitFor([&] { return header.sectionSize(next) < wide && header.sectionSize(name) > text; }));
}

TEST_F(FileListCells, FocusOnAFoldedGroupReturnsToTheSelectionWhenGroupsGo)
{
    GroupBy(MDSF_FILE_TYPE, 2);
    const DirEntryRefCountPtr red = m_window.m_dataManager.GetEntryForPath(m_pictures.Path(u"red.jpg"_s));
    m_files.SelectEntries(CDirRefTable({red}));
    m_list.SetAllExpanded(false);
    GroupBy(-1, 0);
    EXPECT_EQ(m_files.GetFocusedItem(), red);
}

TEST_F(FileListCells, HighlightsOneKindOfMarkAfterTheOther)
{
    constexpr struct {
        int command;
        bool developed, edited, snapshots;
    } steps[] = {
        {Cmd::NextMarkColours, true, true, true},
        {Cmd::HighlightNextMark, true, false, false},
        {Cmd::HighlightNextMark, false, true, false},
        {Cmd::HighlightPreviousMark, true, false, false},
        {Cmd::HighlightPreviousMark, false, false, true},
        {Cmd::PreviousMarkColours, true, true, true}, // as before the presets
        {Cmd::NextMarkColours, false, false, false},
    };
    for (const auto& step : steps) {
        m_window.Run(step.command);
        const ThumbnailMarks marks = m_files.GetThumbnailLook().highlighted;
        EXPECT_EQ(std::tuple(marks.Has(OverlayKind::Developed), marks.Has(OverlayKind::Edited),
                      marks.Has(OverlayKind::Snapshots)),
            std::tuple(step.developed, step.edited, step.snapshots))
            << &step - steps;
    }
}

TEST_F(FileListCells, PictureWithTwoKeywordsIsSelectedInBothGroups)
{
    CKeywordHelper& keywords = *m_window.m_dataManager.GetKeywordHelper();
    const CDirRefTable red({m_files.GetEntry(3)}), both({m_files.GetEntry(1), red[0]});
    CDBKeywordRec boat, sea;
    ASSERT_TRUE(keywords.AddKeyword(0, u"Boat"_s, boat) && keywords.AddKeyword(0, u"Sea"_s, sea));
    ASSERT_TRUE(keywords.AssignKeywords({boat.KW_ID}, red) && keywords.AssignKeywords({sea.KW_ID}, both));
    GroupBy(MDSF_DB_KEYWORDS, 4);

    m_files.SelectByKeywords({boat.KW_ID, sea.KW_ID}, CFileListController::Match::All);
    ASSERT_TRUE(QTest::qWaitFor([&] { return m_window.Selected() == QStringList(u"red.jpg"_s); }));
    EXPECT_EQ(m_list.GetSelectedCount(), 2);
    const int inSecondGroup = m_list.GetSelectedRows().back();
    m_list.SetFocusRow(inSecondGroup);
    m_files.ListingChanged();
    EXPECT_EQ(m_list.GetFocusRow(), inSecondGroup) << "one looks at it there";
    m_files.SelectByKeywords({boat.KW_ID, sea.KW_ID}, CFileListController::Match::Any);
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_files.GetSelection().GetCount() == 2; }));
}

TEST_F(FileListCells, WhoDeletesAPictureStaysWithItsKeywordAlsoWhenSmallGroupsGoWithIt)
{
    CKeywordHelper& keywords = *m_window.m_dataManager.GetKeywordHelper();
    const CDirRefTable blue({m_files.GetEntry(1)}), green({m_files.GetEntry(2)});
    const std::pair<QString, CDirRefTable> groups[]
        = {{u"Boat"_s, blue}, {u"Sea"_s, blue}, {u"Ship"_s, blue}, {u"Town"_s, green}, {u"Tree"_s, green}};
    for (const auto& [name, pictures] : groups) {
        CDBKeywordRec keyword;
        ASSERT_TRUE(keywords.AddKeyword(0, name, keyword) && keywords.AssignKeywords({keyword.KW_ID}, pictures));
    }
    GroupBy(MDSF_DB_KEYWORDS, 7);
    m_list.SelectOnly(int(m_window.Rows().lastIndexOf(u"blue.jpg"_s)));
    m_window.m_filter.OnDirEntriesDeleted(blue);
    ASSERT_TRUE(QTest::qWaitFor([&] { return m_window.Selected() == QStringList(u"green.jpg"_s); }));
    EXPECT_EQ(m_window.Rows().value(m_list.GetFocusRow() - 1), u"Town") << "which came next";
}

TEST_F(FileListCells, ASlowSecondClickRenamesAPictureWithTwoKeywords)
{
    CKeywordHelper& keywords = *m_window.m_dataManager.GetKeywordHelper();
    const CDirRefTable red({m_files.GetEntry(3)});
    for (const QString& name : {u"Boat"_s, u"Sea"_s}) {
        CDBKeywordRec keyword;
        ASSERT_TRUE(keywords.AddKeyword(0, name, keyword) && keywords.AssignKeywords({keyword.KW_ID}, red));
    }
    GroupBy(MDSF_DB_KEYWORDS, 4);
    const int row = int(m_window.Rows().indexOf(u"red.jpg"_s));
    const auto click = [&] {
        const QRect cell = m_list.GetRowRect(row);
        QTest::mouseClick(m_list.viewport(), Qt::LeftButton, {}, QPoint(cell.center().x(), cell.bottom() - 14));
    };
    click();
    ASSERT_EQ(m_list.GetSelectedCount(), 2);
    click();
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_list.GetEditedRow() == row; }));
}

TEST_F(FileListCells, TheScanDoesNotWaitForThumbnailsThatNobodySees)
{
    ASSERT_TRUE(QTest::qWaitFor([&] { return !m_files.IsLoading(); }));
    m_files.RedrawEntries(m_files.GetEntries(), IFileList::Picture::Changed);
    m_window.Run(Cmd::ShowDetails);
    EXPECT_FALSE(m_files.IsLoading());
}

TEST_F(FileListCells, AColumnOfKeywordsFollowsTheCatalog)
{
    m_window.Run(Cmd::ShowDetails);
    m_files.SetColumns({{MDSF_FILE_NAME}, {MDSF_DB_KEYWORDS}});
    CKeywordHelper& keywords = *m_window.m_dataManager.GetKeywordHelper();
    const CDirRefTable red({m_files.GetEntry(3)});
    const auto shows = [&](const QString& text) {
        m_files.RedrawEntries(red);
        return QTest::qWaitFor([&] { return m_files.GetItemFieldText(*red[0], MDSF_DB_KEYWORDS) == text; });
    };
    CDBKeywordRec boat;
    ASSERT_TRUE(keywords.AddKeyword(0, u"Boat"_s, boat) && keywords.AssignKeywords({boat.KW_ID}, red));
    EXPECT_TRUE(shows(u"Boat"_s));
    ASSERT_TRUE(keywords.RemoveKeyword(boat.KW_ID, red));
    EXPECT_TRUE(shows({}));
}

TEST_F(FileListCells, SelectsByRule)
{
    const DirEntryRefCountPtr blue = m_files.GetEntry(1);
    ASSERT_TRUE(blue->SetCaption(u"Sea"_s));
    const std::pair<std::function<void()>, QStringList> rules[] = {
        {[&] { m_files.SelectSameType(*blue); }, {"blue.jpg", "green.jpg", "red.jpg"}},
        {[&] { m_files.SelectByProperty(MDSF_DB_CAPTION, u"Sea"_s); }, {"blue.jpg"}},
        {[&] { m_files.SelectItemsInFolder(blue->GetParent()); }, m_window.Rows()},
        {[&] { m_files.SelectItemsInFolder(m_files.GetEntry(0)); }, {}},
    };
    for (const auto& [select, selected] : rules) {
        select();
        EXPECT_EQ(m_window.Selected(), selected);
    }
}

TEST_F(FileListCells, TableOfContentsComesWithTheGroupsAndLeadsToThem)
{
    m_window.resize(1000, 300);
    GroupBy(MDSF_FILE_NAME, 4);
    CAFLTOCPane* pane = nullptr;
    ASSERT_TRUE(
        QTest::qWaitFor([&] { return (pane = m_window.findChild<CAFLTOCPane*>()) && m_list.x() == pane->width(); }));
    auto* const contents = pane->findChild<CTOCWnd*>();
    const int last = m_list.Layout().RowOf({3, -1});
    ASSERT_LT(m_list.GetVisibleRows().second, last);
    QTest::mouseClick(
        contents->viewport(), Qt::LeftButton, {}, contents->visualRect(contents->model()->index(3, 0)).center());
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_list.GetVisibleRows().second > last; }));

    m_window.Run(Cmd::TableOfContents);
    GroupBy(MDSF_FILE_TYPE, 2);
    QCoreApplication::processEvents();
    EXPECT_FALSE(pane->isVisible()) << "somebody didn't want it";
}

TEST_F(FileListCells, OnlyAFoldedGroupHasATip)
{
    m_window.GetOptions()->Get<orv::CFileListOptions>()->showInfoTips = true;
    GroupBy(MDSF_FILE_TYPE, 2);
    const int group = m_list.Layout().ItemCount(0) == 3 ? 0 : 1, header = m_list.Layout().RowOf({group, -1});
    EXPECT_TRUE(m_files.GetInfoTip(header).pictures.empty());
    m_list.SetExpanded(group, false);
    EXPECT_EQ(m_files.VisibleEntries()().GetCount(), 1) << "nothing is read for what a folded group hides";
    const InfoTip tip = m_files.GetInfoTip(header);
    EXPECT_EQ(tip.pictures.size(), 3U);
    EXPECT_EQ(tip.count, u"(3 items)");
}

TEST_F(FileListCells, ColumnsFitTheirTexts)
{
    m_window.Run(Cmd::ShowDetails);
    const int before = m_files.GetColumns()[0].width;
    m_window.Run(Cmd::FitColumns);
    ASSERT_TRUE(QTest::qWaitFor([&] { return m_files.GetColumns()[0].width < before; }));
    const int fitted = m_files.GetColumns()[0].width;
    m_window.Run(Cmd::ShowThumbnailDetails);
    EXPECT_EQ(m_files.GetColumns()[0].width, before + m_files.GetThumbnailSize().width()) << "widths of its own";
    m_files.SetThumbnailWidth(200);
    EXPECT_EQ(m_files.GetColumns()[0].width, before + 200);
    m_window.Run(Cmd::ShowDetails);
    EXPECT_EQ(m_files.GetColumns()[0].width, fitted);
}

TEST_F(FileListCells, AfterADeletionTheNextPictureIsChosen)
{
    const auto remove = [&](const std::vector<int>& rows) {
        m_list.SetSelection(rows, rows.back());
        m_window.m_filter.OnDirEntriesDeleted(CDirRefTable(m_files.GetSelection()));
    };
    remove({0, 1}); // not the one that now has the row of the focus
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_window.Selected() == QStringList(u"green.jpg"_s); }));
    remove({1});
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_window.Selected() == QStringList(u"green.jpg"_s); }));
}

TEST_F(FileListCells, FolderShowsWhatCameIntoIt)
{
    ASSERT_TRUE(QTest::qWaitFor([&] { return !m_files.IsLoading(); }));
    ASSERT_TRUE(m_files.GetThumbnail({0, 0}).isNull());
    const QString copy = m_pictures.Path(u"Holidays/red.jpg"_s);
    ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), copy));
    m_window.m_filter.OnDirEntriesAdded(CDirRefTable({m_window.m_dataManager.GetEntryForPath(copy)}));
    EXPECT_TRUE(QTest::qWaitFor([&] { return !m_files.GetThumbnail({0, 0}).isNull(); }));
}

TEST_F(FileListCells, TellsOnceOfEachCardAndIncludesThemWhenAsked)
{
    int questions = 0;
    QString answer = u"Keep them out"_s;
    QTimer person;
    person.callOnTimeout([&] {
        if (const QWidget* question = QApplication::activeModalWidget())
            for (QPushButton* button : question->findChildren<QPushButton*>())
                if (button->text() == answer)
                    ++questions, button->click();
    });
    person.start(10);
    CExcludedDriveWarning warning(m_window);
    const auto open = [&](const QString& card) {
        orv::Volume volume;
        volume.discId = card;
        volume.type = orv::VolumeType::Removable;
        warning.Warn(volume, u"DCIM"_s);
    };
    const auto options = m_window.GetOptions()->Get<orv::CFileListOptions>();
    open(u"A"_s);
    open(u"A"_s);
    EXPECT_EQ(questions, 1);
    EXPECT_TRUE(options->alwaysExcludeRemovableDrives);

    answer = u"Include them"_s;
    open(u"B"_s);
    open(u"C"_s);
    EXPECT_EQ(questions, 2);
    EXPECT_FALSE(options->alwaysExcludeRemovableDrives);
    EXPECT_TRUE(options->alwaysExcludeCDDrives);
}

} // namespace
