#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CatalogItems/AssignmentJob.h"
#include "Products/Mirell/SearchRules/SavedSearch.h"
#include "Products/Mirell/Shell/CSelectionProperties.h"
#include "Products/Mirell/Shell/TellRefusal.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/Trees/CatalogMenus.h"
#include "Products/Mirell/Trees/CBaseCategoryTree.h"

#include <QAbstractItemModelTester>
#include <QCheckBox>
#include <QFile>
#include <QMenu>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

// red, green and blue; Holidays/sea.jpg; Holidays/2019/snow.jpg
class CatalogTrees : public testing::Test {
protected:
    CatalogTrees()
    {
        EXPECT_TRUE(QDir(m_pictures.Path()).mkpath(u"Holidays/2019"_s));
        for (const QString& name : {u"Holidays/sea.jpg"_s, u"Holidays/2019/snow.jpg"_s})
            EXPECT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(name)));
    }

    CatalogTreeItem Make(CatalogKind kind, const QString& name, int64_t parent = 0, int32_t attributes = 0)
    {
        CatalogTreeItem item{kind, 0, name, 0, attributes};
        EXPECT_TRUE(CreateCatalogItem(m_data, item, parent));
        return item;
    }
    CDirRefTable Entries(const QStringList& names)
    {
        CDirRefTable entries;
        for (const QString& name : names)
            entries.Add(m_data.GetEntryForPath(m_pictures.Path(name)));
        return entries;
    }
    QStringList Find(const CatalogQuery& query)
    {
        QStringList names;
        const CatalogResult result = RunCatalogQuery(m_data, query, {}, [&](const CDirRefTable& found) {
            for (const auto& entry : found)
                names.append(entry->GetName().section(u'.', 0, 0));
            return true;
        });
        EXPECT_EQ(result, CatalogResult::Done);
        names.sort();
        return names;
    }
    // "Trips(red, Holidays(sea))": its own pictures, then what stands below it.
    std::string Tell(const CatalogTreeItem& item)
    {
        const CatalogBranches all = ReadBranches(m_data, item.kind);
        const std::function<QString(const CatalogBranch&)> tell = [&](const CatalogBranch& branch) {
            QStringList parts;
            for (const QString& name : {u"red"_s, u"green"_s, u"Holidays/sea"_s, u"Holidays/2019/snow"_s})
                if (HasCatalogItem(m_data, branch.item, Entries({name + u".jpg"_s})))
                    parts.append(name.section(u'/', -1));
            for (const CatalogBranch& below : branch.below)
                parts.append(tell(below));
            return u"%1(%2)"_s.arg(branch.item.name, parts.join(u", "_s));
        };
        const CatalogBranch* branch = FindBranch(all, item.id);
        return branch ? tell(*branch).toStdString() : "gone";
    }

    TestPictures m_pictures;
    QTemporaryDir m_catalog;
    TestWindow m_window{{m_catalog.filePath(u"Catalog"_s)}};
    CDataManager& m_data = m_window.m_dataManager;
    CViewFilter& m_filter = m_window.m_filter;
};

TEST_F(CatalogTrees, AFolderThatGetsACategoryStandsForWhatPeopleChose)
{
    ASSERT_TRUE(QDir().mkdir(m_pictures.Path(u"Holidays/lost+found"_s))); // a disk's own, which isn't looked into
    const std::pair<FolderChoice, const char*> cases[] = {
        {FolderChoice::Skip, "Trips(red)"},
        {FolderChoice::Files, "Trips(red, sea)"},
        {FolderChoice::Item, "Trips(red, Holidays(sea))"},
        {FolderChoice::ItemTree, "Trips(red, Holidays(sea, 2019(snow)))"},
        {FolderChoice::ItemForAll, "Trips(red, Holidays(sea, snow))"},
    };
    for (const auto& [choice, expected] : cases) {
        const CatalogTreeItem trips = Make(CatalogKind::Category, u"Trips"_s);
        EXPECT_TRUE((AssignmentJob{trips, Entries({u"red.jpg"_s, u"Holidays"_s}), choice}.Run(m_data)));
        EXPECT_EQ(Tell(trips), expected);
    }
}

TEST_F(CatalogTrees, AFolderThatCantBeReadIsNamed)
{
    ASSERT_TRUE(QDir().mkdir(m_pictures.Path(u"Far"_s)));
    const CDirRefTable folders = Entries({u"Holidays"_s, u"Far"_s});
    ASSERT_TRUE(folders[1]->IsFolder());
    ASSERT_TRUE(QDir().rmdir(m_pictures.Path(u"Far"_s))); // its disk isn't connected
    QStringList unread;
    AssignmentJob job{Make(CatalogKind::Keyword, u"Sea"_s), folders, FolderChoice::Files};
    job.cantRead = [&](const QString& folder) { unread << folder; };
    EXPECT_TRUE(job.Run(m_data));
    EXPECT_EQ(unread, QStringList(m_pictures.Path(u"Far"_s)));
    EXPECT_EQ(Find(MakeItemQuery(job.item)), QStringList{u"sea"_s});
}

TEST_F(CatalogTrees, FoldersOnASetBecomeCollectionsWithNamesOfTheirOwn)
{
    const CatalogTreeItem set = Make(CatalogKind::Collection, u"Books"_s, 0, CollectionAttribute::Set);
    EXPECT_FALSE(set.Takes(Entries({u"Holidays"_s, u"red.jpg"_s})));
    AssignmentJob job{set, Entries({u"Holidays"_s}), FolderChoice::Item};
    ASSERT_TRUE(job.Run(m_data) && job.Run(m_data));
    job.progress = [](int, int) { return false; };
    ASSERT_TRUE(job.Run(m_data));
    EXPECT_EQ(Tell(set), "Books(Holidays(sea), Holidays (2)(sea))");
}

TEST_F(CatalogTrees, LinksStandForTheirPicturesAndNewPicturesDontHaveAKeywordYet)
{
    ASSERT_TRUE(QFile::link(m_pictures.Path(u"green.jpg"_s), m_pictures.Path(u"link.jpg"_s)));
    ASSERT_TRUE(QFile::link(m_pictures.Path(u"none.jpg"_s), m_pictures.Path(u"dead.jpg"_s)));
    AssignmentJob job{Make(CatalogKind::Keyword, u"Sea"_s), Entries({u"link.jpg"_s, u"dead.jpg"_s})};
    job.ResolveEntries();
    ASSERT_TRUE(job.Run(m_data));
    EXPECT_EQ(Find(MakeItemQuery(job.item)), QStringList{u"green"_s});
    EXPECT_EQ(CountCatalogQuery(m_data, MakeItemQuery(job.item)), 1);
    EXPECT_FALSE(HasCatalogItem(m_data, job.item, Entries({u"green.jpg"_s, u"blue.jpg"_s})));
}

TEST_F(CatalogTrees, PicturesGetWhatALeftOutFolderBesideThemRefuses)
{
    AssignmentJob job{{CatalogKind::Rating, 3}, Entries({u"red.jpg"_s, u"Holidays"_s})};
    const DirEntryRefCountPtr red = job.entries[0], folder = job.entries[1];
    ASSERT_TRUE(folder->SetExclusionState(true));
    EXPECT_TRUE(CSelectionProperties(job.entries, &IDirEntry::IsExcluded).TakesCatalogValues());
    EXPECT_FALSE(CSelectionProperties(CDirRefTable({folder}), &IDirEntry::IsExcluded).TakesCatalogValues());

    CRefusals refusals;
    for (const auto& entry : job.ResolveEntries())
        refusals.Add(*entry);
    EXPECT_TRUE(refusals.GetText().endsWith(orv::Str(122025, "The folder is kept out of the catalog.")));
    ASSERT_TRUE(job.Run(m_data));
    EXPECT_EQ(red->GetRating(), 3);
}

TEST_F(CatalogTrees, SidecarsArentCounted)
{
    ASSERT_TRUE(QFile::copy(m_pictures.Path(u"green.jpg"_s), m_pictures.Path(u"green.xmp"_s)));
    AssignmentJob job{Make(CatalogKind::Keyword, u"Sea"_s), Entries({u"green.jpg"_s, u"green.xmp"_s})};
    ASSERT_TRUE(job.Run(m_data));
    EXPECT_EQ(Find(MakeItemQuery(job.item)).size(), 2);
    EXPECT_EQ(CountCatalogQuery(m_data, MakeItemQuery(job.item)), 1);
}

TEST_F(CatalogTrees, WhoCancelsARemovalIsAskedAgain)
{
    QTimer person;
    person.callOnTimeout([] {
        if (auto* const question = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
            question->findChild<QCheckBox*>()->click(); // "Don't ask again"
            question->reject();
        }
    });
    person.start(10);
    EXPECT_FALSE(ConfirmRemoval(m_window, CatalogKind::Keyword));
    EXPECT_FALSE(ConfirmRemoval(m_window, CatalogKind::Keyword)) << "without a question it means yes";
}

TEST_F(CatalogTrees, MergingKeepsEveryPictureAndEverythingBelow)
{
    for (const CatalogKind kind : {CatalogKind::Category, CatalogKind::Keyword, CatalogKind::Collection}) {
        const CatalogTreeItem pets = Make(kind, u"Pets"_s), animals = Make(kind, u"Animals"_s);
        GiveCatalogItem(m_data, pets, Entries({u"Holidays/sea.jpg"_s}));
        const CatalogTreeItem dog = Make(kind, u"dog"_s, pets.id);
        GiveCatalogItem(m_data, dog, Entries({u"red.jpg"_s}));
        GiveCatalogItem(m_data, Make(kind, u"Cat"_s, pets.id), Entries({u"red.jpg"_s}));
        const CatalogTreeItem otherDog = Make(kind, u"Dog"_s, animals.id);
        GiveCatalogItem(m_data, otherDog, Entries({u"green.jpg"_s}));
        const CatalogBranches all = ReadBranches(m_data, kind);
        EXPECT_THAT(FindMergers(*FindBranch(all, pets.id), *FindBranch(all, animals.id)),
            testing::ElementsAre(std::pair(pets.id, animals.id), std::pair(dog.id, otherDog.id)));
        ASSERT_TRUE(MergeBranches(m_data, *FindBranch(all, pets.id), *FindBranch(all, animals.id)));
        EXPECT_EQ(Tell(animals), "Animals(sea, Cat(red), Dog(red, green))");
        EXPECT_EQ(Tell(pets), "gone");
    }
}

TEST_F(CatalogTrees, OneCollectionIsTheTarget)
{
    const CatalogTreeItem set = Make(CatalogKind::Collection, u"Books"_s, 0, CollectionAttribute::Set);
    Make(CatalogKind::Collection, u"First"_s, set.id, CollectionAttribute::Target);
    const CatalogTreeItem second = Make(CatalogKind::Collection, u"Second"_s, 0, CollectionAttribute::Target);
    ASSERT_TRUE(CopyCatalogItem(m_data, second, set.id));
    std::vector<int64_t> targets;
    for (const CDBCollectionTree& tree : m_data.GetCollectionHelper()->GetCollectionTrees())
        for (const CDBCollectionRec& collection : tree)
            if (collection.ATTRIBS & CollectionAttribute::Target)
                targets.push_back(collection.COL_ID);
    EXPECT_EQ(targets, std::vector{second.id});
}

TEST(ItemNames, FollowOneRule)
{
    for (const char* name : {"Dog", "my.keyword", "end.", ".a.b", "R&D"})
        EXPECT_TRUE(IsValidItemName(QString::fromLatin1(name))) << name;
    for (const char* name : {"", ".", "..", ".hidden", "a/b", "a<b", "a|b", "what?"}) {
        EXPECT_FALSE(IsValidItemName(QString::fromLatin1(name))) << name;
        EXPECT_TRUE(IsValidItemName(ToValidItemName(QString::fromLatin1(name)))) << name;
    }
}

TEST_F(CatalogTrees, KeywordsOfOneNameAreToldApartByWhatTheyBelongTo)
{
    const int64_t house = ObtainTypedKeyword(m_data, u"Dog<Pets<House"_s);
    const auto path = [&](int64_t id) { return m_data.GetKeywordHelper()->GetDisplayPath(id).toStdString(); };
    EXPECT_EQ(path(house), "Dog");
    EXPECT_EQ(ObtainTypedKeyword(m_data, u"dog < pets"_s), house) << "a path needn't reach the top";
    const int64_t toy = ObtainTypedKeyword(m_data, u"Dog<Toys"_s),
                  shop = ObtainTypedKeyword(m_data, u"Dog<Pets<Shop"_s);
    EXPECT_EQ(path(toy), "Dog<Toys");
    EXPECT_EQ(path(shop), "Dog<Pets<Shop");
    ASSERT_TRUE(m_data.GetKeywordHelper()->RenameKeyword(shop, u"Puppy"_s));
    EXPECT_EQ(path(house), "Dog<Pets");
}

TEST_F(CatalogTrees, KeywordsInFilesAreNamesOrPathsFromTheTop)
{
    const CatalogTreeItem places = Make(CatalogKind::Keyword, u"Places"_s);
    const int64_t paris = ObtainKeyword(m_data, u"places|Europe|Paris"_s);
    EXPECT_EQ(ObtainKeyword(m_data, u"Paris"_s), paris);
    EXPECT_NE(ObtainKeyword(m_data, u"Europe|Paris"_s), paris);
    EXPECT_EQ(ObtainKeyword(m_data, u"|"_s), 0);
    ObtainKeywords(m_data, {u"Places||A/B"_s, u"Places|a_b|C?"_s});
    EXPECT_EQ(Tell(places), "Places(A_B(C_()), Europe(Paris()))");
}

TEST_F(CatalogTrees, AMenuReachesEachOfManyKeywordsAndTicksWhatAllPicturesHave)
{
    constexpr int count = 500;
    const CDirRefTable pictures = Entries({u"red.jpg"_s, u"green.jpg"_s});
    QStringList names;
    for (int i = 0; i < count; ++i)
        names.append(u"Word %1"_s.arg(i));
    auto ids = ObtainKeywords(m_data, names);
    GiveCatalogItem(m_data, {CatalogKind::Keyword, ids[names[7]]}, pictures);
    GiveCatalogItem(m_data, {CatalogKind::Keyword, ids[names[8]]}, Entries({u"red.jpg"_s}));

    QMenu menu;
    FillAssignmentMenu(menu, m_window, CatalogKind::Keyword, pictures);
    ASSERT_TRUE(QTest::qWaitFor([&] { return menu.actions().size() > 1; }));
    QList<QAction*> entries;
    const std::function<void(QMenu&)> open = [&](QMenu& level) {
        Q_EMIT level.aboutToShow();
        EXPECT_LT(level.actions().size(), 30);
        for (QAction* action : level.actions())
            action->menu() ? open(*action->menu()) : entries.append(action);
    };
    open(menu);
    entries.removeFirst(); // "Find…"
    ASSERT_EQ(entries.size(), count);
    for (int i = 0; i < count; ++i) {
        EXPECT_EQ(entries[i]->text(), names[i]);
        EXPECT_EQ(entries[i]->isChecked(), i == 7);
    }
}

TEST(CatalogTreeModel, RowsKeepTheirPlaceInTheViewWhateverTheNewOrder)
{
    CBaseCategoryTree tree;
    const QAbstractItemModelTester tester(&tree, QAbstractItemModelTester::FailureReportingMode::Fatal);
    const auto show = [&](const std::vector<int64_t>& ids) {
        CatalogBranches branches;
        for (const int64_t id : ids)
            branches.push_back({{CatalogKind::Keyword, id}});
        tree.Show(branches);
    };
    std::vector<int64_t> order{1, 2, 3, 4, 5};
    do {
        show({1, 2, 3, 4});
        const QPersistentModelIndex first = tree.index(0, 0);
        show(order);
        for (size_t row = 0; row < order.size(); ++row)
            ASSERT_EQ(tree.GetItem(tree.index(static_cast<int>(row), 0)).id, order[row]);
        ASSERT_EQ(tree.GetItem(first).id, 1);
    } while (std::ranges::next_permutation(order).found);
}

// The view filter

TEST_F(CatalogTrees, TheWindowFollowsWhatIsRenamedAndDeleted)
{
    ASSERT_TRUE(m_window.Browse(m_pictures.Path()));
    const CatalogTreeItem sea = Make(CatalogKind::Keyword, u"Sea"_s), sun = Make(CatalogKind::Keyword, u"Sun"_s);
    CatalogSelection selection;
    selection.keywords = {{sea.id, sea.name}, {sun.id, sun.name}};
    m_filter.SetCatalogSelection(selection);
    const auto comesToShow = [&](const QString& description) {
        m_window.Notify(orv::Notification::CategoriesRefresh);
        return QTest::qWaitFor([&] { return m_filter.GetDescription() == description; });
    };
    ASSERT_TRUE(DeleteCatalogItem(m_data, sun));
    EXPECT_TRUE(comesToShow(u"Sea"_s));
    ASSERT_TRUE(RenameCatalogItem(m_data, sea, u"Ocean"_s));
    EXPECT_TRUE(comesToShow(u"Ocean"_s));
    ASSERT_TRUE(DeleteCatalogItem(m_data, sea));
    EXPECT_TRUE(comesToShow(QDir(m_pictures.Path()).dirName()));
}

TEST_F(CatalogTrees, ADeletedFolderLeavesTheWindowAndItsHistory)
{
    ASSERT_TRUE(m_window.Browse(m_pictures.Path()));
    m_filter.SetFolders(Entries({u"Holidays"_s}));
    CatalogSelection rated;
    rated.ratings = {5};
    m_filter.SetCatalogSelection(rated);
    m_filter.SetFolders(Entries({u"Holidays/2019"_s}));
    ASSERT_TRUE(m_window.WaitForListing());
    const CDirRefTable deleted = Entries({u"Holidays"_s});
    ASSERT_TRUE(QDir(deleted[0]->GetPath()).removeRecursively());
    ASSERT_FALSE(deleted[0]->Exists(true));
    m_filter.OnDirEntriesDeleted(deleted);
    EXPECT_EQ(m_filter.GetSingleFolder()->GetPath(), m_pictures.Path());
    m_filter.GoBack();
    EXPECT_EQ(m_filter.GetState().catalog, rated);
    m_filter.GoBack();
    EXPECT_FALSE(m_filter.CanGoBack());
}

TEST_F(CatalogTrees, AFolderRemembersHowItWasSorted)
{
    const auto isStored = [&](const QString& name, FolderSortOrder sort) {
        return QTest::qWaitFor([&] {
            const FolderSortOrder stored = Entries({name})[0]->GetFolderSortOrder();
            return stored.column == sort.column && stored.reversed == sort.reversed;
        });
    };
    ASSERT_TRUE(m_window.Browse(m_pictures.Path(u"Holidays"_s)));
    ASSERT_TRUE(isStored(u"Holidays"_s, {MDSF_FILE_NAME, false}));
    m_filter.SetFolders(Entries({QString()}));
    m_filter.SortBy(MDSF_FILE_SIZE, true);
    ASSERT_TRUE(isStored({}, {MDSF_FILE_SIZE, true}));
    m_filter.GoBack();
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_filter.GetSort().field == MDSF_FILE_NAME; }));
    m_filter.GoForward();
    EXPECT_TRUE(QTest::qWaitFor([&] { return m_filter.GetSort().field == MDSF_FILE_SIZE; }));
    EXPECT_TRUE(m_filter.GetSort().descending);
    m_filter.SortBy(MDSF_FILE_NAME, false); // the settings outlive the test
}

TEST_F(CatalogTrees, SavedSearchesJoinEachOtherAndAreNarrowedByTheRest)
{
    const CatalogTreeItem sea = Make(CatalogKind::Keyword, u"Sea"_s);
    GiveCatalogItem(m_data, sea, Entries({u"red.jpg"_s, u"blue.jpg"_s}));
    GiveCatalogItem(m_data, Make(CatalogKind::Keyword, u"Sun"_s), Entries({u"green.jpg"_s}));
    CatalogQuery query;
    for (const QString& mask : {u"*re*"_s, u"g*"_s})
        query.singleSearches.push_back(MakeCatalogQuery({.fileMask = mask, .textOptions = 0}, m_data));
    EXPECT_EQ(Find(query), QStringList({u"green"_s, u"red"_s}));
    query.allSingleSearches = true;
    EXPECT_EQ(Find(query), QStringList{u"green"_s});
    query.allSingleSearches = false;
    query.keywords = {sea.id};
    EXPECT_EQ(Find(query), QStringList{u"red"_s});

    const SavedSearch inALostCategory{.textOptions = 0, .isLimited = true, .categories = {u"Gone"_s}},
        inOneOfTheFolder{.textOptions = 0,
            .isLimited = true,
            .categories = {u"Gone"_s},
            .folders = {Entries({QString()})[0]->GetPath()}},
        nowhere{.textOptions = 0, .isLimited = true},
        inAPrivateFolder{.textOptions = 0, .isLimited = true, .categories = {u"Port"_s}, .hasLostFolders = true};
    GiveCatalogItem(m_data, Make(CatalogKind::Category, u"Port"_s), Entries({u"red.jpg"_s}));
    for (const SavedSearch& search : {inALostCategory, inOneOfTheFolder, nowhere, inAPrivateFolder})
        EXPECT_EQ(Find(MakeCatalogQuery(search, m_data)), QStringList());
}

} // namespace
