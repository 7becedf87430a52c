#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Products/Mirell/Media/CMediaModeFolderTreeCtrl.h"
#include "Products/Mirell/Media/CMediaModeGroupCtrl.h"
#include "Products/Mirell/Media/CMediaModeListCtrl.h"
#include "Products/Mirell/Media/MediaFolders.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <QSignalSpy>

using orv::CMediaModeOptions;
using testing::ElementsAre;
using testing::IsEmpty;
using RatingFilter = CMediaModeOptions::RatingFilter;

namespace {

class MediaFilterTest : public CatalogTest {
protected:
    MediaFilterTest()
    {
        for (const char* name : {"a.jpg", "b.jpg", "below/c.jpg"})
            WritePicture(name);
        Open();
        Scan();
        int rating = 1;
        for (const char* name : {"a.jpg", "b.jpg", "below/c.jpg"})
            EXPECT_TRUE(Entry(name)->SetRating(rating++));
    }
    ~MediaFilterTest() override { filter.reset(); }

    auto Settings() { return options.Get<CMediaModeOptions>(); }

    // "2: b.jpg": the group, and what is in it.
    std::vector<std::string> Show(const std::function<void(CMediaModeViewFilter&)>& request)
    {
        if (!filter)
            filter = std::make_unique<CMediaModeViewFilter>(*data, options);
        std::shared_ptr<const MediaListing> listing;
        const auto connection = QObject::connect(
            filter.get(), &CMediaModeViewFilter::Delivered, [&](const auto& delivered) { listing = delivered; });
        request(*filter);
        EXPECT_TRUE(QTest::qWaitFor([&] { return !filter->IsBusy(); }, 20'000));
        QObject::disconnect(connection);
        std::vector<std::string> groups;
        for (int group = 0; listing && group < listing->groups->GetGroupCount(); ++group) {
            std::string names = listing->groups->GetGroupName(group).toStdString();
            for (const DirEntryRefCountPtr& entry : listing->groups->GetGroupEntries(group))
                names += (names.empty() ? "" : " ") + entry->GetName().toStdString();
            groups.push_back(names);
        }
        return groups;
    }

    orv::COptions options;
    std::unique_ptr<CMediaModeViewFilter> filter;
};

constexpr auto s_browse = [](CMediaModeViewFilter& filter) { filter.Browse(); };

TEST_F(MediaFilterTest, ShowsTheRatingsThatAreWanted)
{
    const std::tuple<RatingFilter, int, const char*> cases[]
        = {{RatingFilter::AtLeast, 0, "a.jpg b.jpg c.jpg"}, {RatingFilter::AtLeast, 2, "b.jpg c.jpg"},
            {RatingFilter::AtMost, 2, "a.jpg b.jpg"}, {RatingFilter::Exactly, 2, "b.jpg"}};
    for (const auto& [comparison, rating, names] : cases) {
        Settings()->ratingFilter = comparison;
        Settings()->ratingFilterValue = rating;
        EXPECT_THAT(Show(s_browse), ElementsAre(names));
    }
}

TEST_F(MediaFilterTest, ArrangesWhatItKnowsByFolderGroupAndOrder)
{
    Settings()->sortReverse = true;
    EXPECT_THAT(Show(s_browse), ElementsAre("c.jpg b.jpg a.jpg"));
    const QSignalSpy asked(filter.get(), &CMediaModeViewFilter::CatalogAnswered);
    const int64_t below = Entry("below")->GetCatalogFolderID(false);
    EXPECT_THAT(Show([&](auto& shown) { shown.ShowFolder(below); }), ElementsAre("c.jpg"));
    EXPECT_THAT(Show([](auto& shown) { shown.ShowFolder(CMediaModeViewFilter::NoFolder); }), IsEmpty());

    Settings()->groupingFieldTag = MDSF_DB_RATING;
    Settings()->groupReverse = true;
    EXPECT_THAT(Show([](auto& shown) { shown.ShowFolder(CMediaModeViewFilter::AllFolders); }),
        ElementsAre("Rating 3 c.jpg", "Rating 2 b.jpg", "Rating 1 a.jpg"));
    EXPECT_EQ(asked.count(), 0);
}

TEST_F(MediaFilterTest, ShowsMissingFilesOnlyWhenThatIsWanted)
{
    std::filesystem::remove(Pictures("b.jpg"));
    Scan();
    EXPECT_THAT(Show(s_browse), ElementsAre("a.jpg c.jpg"));
    Settings()->showOrphan = true;
    EXPECT_THAT(Show([](auto& shown) { shown.Arrange(); }), ElementsAre("a.jpg b.jpg c.jpg"));
}

TEST_F(MediaFilterTest, FoldersThatAreGoneLeaveTheTreeUnlessMissingFilesAreWanted)
{
    CMediaModeFolderTreeCtrl tree(*data, options);
    const auto has = [&tree](const char* name) {
        return !tree.model()
                    ->match(tree.model()->index(0, 0), Qt::DisplayRole, QString::fromLatin1(name), 1,
                        Qt::MatchExactly | Qt::MatchRecursive)
                    .isEmpty();
    };
    EXPECT_TRUE(QTest::qWaitFor([&] { return has("below"); }));
    EXPECT_FALSE(MarkLostFolders(*data, {}));
    std::filesystem::remove_all(Pictures("below"));
    EXPECT_TRUE(MarkLostFolders(*data, {}));
    EXPECT_THAT(Show(s_browse), ElementsAre("a.jpg b.jpg"));
    tree.Reload();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !has("below"); }));
    Settings()->showOrphan = true;
    tree.Reload();
    EXPECT_TRUE(QTest::qWaitFor([&] { return has("below"); }));
}

TEST(MediaList, AnEnlargedPictureLeadsBackToTheSamePlace)
{
    TestWindow window;
    CMediaModeViewFilter filter(window.m_dataManager, *window.GetOptions());
    CMediaModeListController controller(window, filter);
    const std::unique_ptr<QWidget> owner(controller.CreateListCtrl(nullptr));
    CMediaModeListCtrl& list = *controller.GetList();
    list.resize(800, 600);
    list.show();
    MediaListing listing{.groups = std::make_shared<CGroupTable>()};
    for (int i = 0; i < 300; ++i) {
        listing.groups->AddEntry(window.m_dataManager.GetEntryForPath(u"/pictures/%1.jpg"_s.arg(i)));
        listing.shapes.push_back(i % 3 == 0 ? 0.5F : 1.5F);
    }
    controller.Show(listing, IFileList::Keep::Nothing);
    QCoreApplication::processEvents(); // the scroll bar takes its place
    EXPECT_EQ(list.GetRowRect(0).height(), 120);
    EXPECT_LT(list.GetRowRect(0).width(), list.GetRowRect(1).width());

    list.PlaceRowAt(150, {});
    const auto [first, last] = list.GetVisibleRows();
    const int middle = (first + last) / 2;
    const QPoint place = list.GetRowRect(middle).center();
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, place);
    QTest::mouseDClick(list.viewport(), Qt::LeftButton, {}, place);
    EXPECT_EQ(list.GetRowRect(middle), list.viewport()->rect());
    QTest::keyClick(&list, Qt::Key_Right);
    EXPECT_TRUE(QTest::qWaitFor([&] { return list.GetRowRect(middle + 1) == list.viewport()->rect(); }));
    QTest::keyClick(&list, Qt::Key_Escape);
    EXPECT_EQ(list.GetVisibleRows(), std::pair(first, last));
    EXPECT_EQ(list.GetFocusRow(), middle + 1);
}

TEST(Timeline, NoBarIsEmpty)
{
    EXPECT_DOUBLE_EQ(CMediaModeGroupCtrl::GetShare(300, 300), 1);
    EXPECT_DOUBLE_EQ(CMediaModeGroupCtrl::GetShare(150, 300), 0.5);
    EXPECT_GT(CMediaModeGroupCtrl::GetShare(1, 100'000), 0.01);
}

TEST_F(MediaFilterTest, FoldersInALongPathDifferInTheTimeline)
{
    CGroupTable folders(MDSF_FILE_LOCATION);
    for (const std::string folder : {"Autumn", "Spring", "Summer"}) {
        std::filesystem::create_directory(Pictures(folder));
        WritePicture(folder + "/a.jpg");
        folders.AddEntry(Entry(folder + "/a.jpg"));
    }
    CMediaModeGroupCtrl timeline;
    timeline.resize(160, 200);
    timeline.show();
    timeline.SetListing(folders);
    ASSERT_EQ(timeline.RowCount(), 3);
    const auto row = [&](int index) { return timeline.viewport()->grab(timeline.GetRowRect(index)).toImage(); };
    EXPECT_NE(row(1), row(2)); // the first has the focus
}

} // namespace
