#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/CImageCache.h"
#include "Common/Catalog/Browse/CMasterList.h"
#include "Common/Catalog/Browse/CScanPause.h"
#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/Catalog/Folders/CFilteredDirRefTable.h"
#include "Common/Catalog/Model/CGroupTable.h"
#include "Common/Metadata/Fields.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Tests/SilentDisk.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/Utils/QtValues.h"

#include <QDir>
#include <QImage>
#include <QTemporaryDir>
#include <QTest>

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

class BrowseTest : public testing::Test {
protected:
    // A window that shows one folder.
    struct Window
        : QObject
        , orv::MessageTarget {
        Window()
        {
            OnMsg<BrowseCompletedMsg>([this](auto& message) { completed = message.job; });
            OnMsg<FolderChangedMsg>([this](auto& message) { changes.push_back(message.changes); });
            OnMsg<EntriesScannedMsg>([this](auto& message) { scanned.AppendTable(message.entries); });
        }
        ~Window() override { port.Close(); }

        orv::UiPort port{this};
        std::shared_ptr<CFolderEnumJob> completed;
        std::vector<FolderChanges> changes;
        CDirRefTable scanned;
    };

    ~BrowseTest() override
    {
        std::filesystem::remove_all(folder.path().toStdString());
    } // with names that Qt can't delete

    [[nodiscard]] std::string Bytes(const std::string& name) const { return folder.path().toStdString() + '/' + name; }
    void Write(const std::string& name, size_t size = 1) const { std::ofstream(Bytes(name)) << std::string(size, 'x'); }

    std::shared_ptr<CFolderEnumJob> Browse(const CBrowseParam& param)
    {
        const auto job = manager.Browse(param, {window, window.port});
        EXPECT_TRUE(QTest::qWaitFor([&] { return window.completed == job; }));
        return job;
    }
    [[nodiscard]] CBrowseParam ShowFolder()
    {
        CBrowseParam param;
        param.entries.Add(data.GetEntryForPath(folder.path()));
        return param;
    }
    static QStringList Names(const CDirRefTable& entries)
    {
        QStringList names;
        for (const DirEntryRefCountPtr& entry : entries)
            names << entry->GetDisplayName();
        return names;
    }

    QTemporaryDir folder;
    CDataManager data{{}};
    Window window;
    CBrowseAndScanManager manager{data};
};

TEST_F(BrowseTest, ListsAFolderInTheOrderThatPeopleExpect)
{
    for (const char* name : {"img10.jpg", "IMG2.jpg", "Zebra.png", "ähre.png", ".hidden.jpg", "img1.jpg", "Łódź.png"})
        Write(name);
    QDir(folder.path()).mkdir(u"sub"_s);

    const auto job = Browse(ShowFolder());
    EXPECT_THAT(Names(job->GetEntries()),
        ElementsAre(
            u"sub"_s, u"ähre.png"_s, u"img1.jpg"_s, u"IMG2.jpg"_s, u"img10.jpg"_s, u"Łódź.png"_s, u"Zebra.png"_s));
    EXPECT_EQ(job->GetFault(), QString());

    CBrowseParam bySize = ShowFolder();
    Write("img1.jpg", 500'000);
    bySize.reloadFolders = true;
    bySize.viewData.sort = {.field = MDSF_FILE_SIZE, .descending = true};
    bySize.viewData.groupProperty = MDSF_FILE_SIZE;
    const auto groups = Browse(bySize)->GetGroups();
    ASSERT_EQ(groups->GetGroupCount(), 3); // folders, small ones, the large one
    EXPECT_THAT(Names(groups->GetGroupEntries(2)), ElementsAre(u"img1.jpg"_s));

    CBrowseParam byName = ShowFolder();
    Write("🌊 Lake.jpg");
    byName.reloadFolders = true;
    byName.viewData.groupProperty = MDSF_FILE_NAME;
    QStringList letters;
    const auto named = Browse(byName)->GetGroups();
    for (int i = 0; i < named->GetGroupCount(); ++i)
        letters << named->GetGroupName(i);
    EXPECT_THAT(letters, testing::IsSupersetOf({u"Z"_s, u"🌊"_s}));
}

TEST_F(BrowseTest, FiltersLargeListingsInTheirOrder)
{
    CDirRefTable all, pictures;
    for (int i = 0; i < 5'000; ++i) {
        all.Add(data.GetEntryForPath(folder.filePath(u"%1.%2"_s.arg(i).arg(i % 3 ? u"jpg"_s : u"txt"_s))));
        if (i % 3)
            pictures.Add(all[i]);
    }
    EXPECT_TRUE(std::ranges::equal(all.Filter([](const IDirEntry& entry) { return entry.IsImage(); }), pictures));
    EXPECT_TRUE(CDirRefTable().Filter([](const IDirEntry&) { return true; }).IsEmpty());
}

TEST(SortEntries, DatesStandInTheOrderOfTime)
{
    class Dated final : public IDirEntry {
    public:
        explicit Dated(QDate date)
            : m_added(orv::ToFileTime(QDateTime(date, QTime(12, 0))))
        {
        }
        bool GetMetadata(int, MetadataValue& value, LoadMode) const override
        {
            static const CMetadataFieldDefn definition(GetFieldInfo(MDSF_DB_DATEADDED));
            value = MetadataValue(&definition, m_added);
            return true;
        }

    private:
        const orv::FileTime m_added;
    };
    const DirEntryRefCountPtr first(new Dated({2021, 3, 14})), second(new Dated({2023, 1, 2}));
    CDirRefTable table;
    table.Add(second);
    table.Add(first);
    table.SortEntries({.field = MDSF_DB_DATEADDED});
    EXPECT_TRUE(std::ranges::equal(table, std::vector{first, second}));
}

TEST(SortEntries, PicturesStandByTheirDepthThenTheirPixelsThenTheirWidth)
{
    class Picture final : public IDirEntry {
    public:
        Picture(int depth, int width, int height)
            : m_depth(depth)
            , m_width(width)
            , m_height(height)
        {
        }
        std::optional<int> GetBitDepth(LoadMode) const override { return m_depth; }
        std::optional<int> GetWidth(LoadMode) const override { return m_width; }
        std::optional<int> GetHeight(LoadMode) const override { return m_height; }

    private:
        const int m_depth, m_width, m_height;
    };
    const std::vector<DirEntryRefCountPtr> sorted{DirEntryRefCountPtr(new Picture(8, 6000, 4000)),
        DirEntryRefCountPtr(new Picture(24, 300, 200)), DirEntryRefCountPtr(new Picture(24, 4000, 6000)),
        DirEntryRefCountPtr(new Picture(24, 6000, 4000)), DirEntryRefCountPtr(new Picture(48, 30, 20))};
    CDirRefTable table;
    for (const int i : {3, 4, 0, 2, 1})
        table.Add(sorted[size_t(i)]);
    table.SortEntries({.field = MDSF_IMAGE_PROPERTIES});
    EXPECT_TRUE(std::ranges::equal(table, sorted));
    table.SortEntries({.field = MDSF_IMAGE_PROPERTIES, .descending = true});
    EXPECT_TRUE(std::ranges::equal(table, std::vector(sorted.rbegin(), sorted.rend())));
}

TEST_F(BrowseTest, WhatHasAFlagStandsFirstOrLast)
{
    CDirRefTable table;
    for (const QString& name : {u"a.jpg"_s, u".hidden.jpg"_s})
        table.Add(data.GetEntryForPath(folder.filePath(name)));
    table.SortEntries({.field = MDSF_FILE_HIDDEN});
    EXPECT_THAT(Names(table), ElementsAre(u".hidden.jpg"_s, u"a.jpg"_s));
    table.SortEntries({.field = MDSF_FILE_HIDDEN, .descending = true});
    EXPECT_THAT(Names(table), ElementsAre(u"a.jpg"_s, u".hidden.jpg"_s));
}

TEST_F(BrowseTest, CopiesOfAListingGoTheirOwnWays)
{
    const auto table = [&](const QString& names) {
        CDirRefTable entries;
        for (const QChar name : names)
            entries.Add(data.GetEntryForPath(folder.filePath(name)));
        return entries;
    };
    const std::pair<std::function<void(CDirRefTable&)>, const char*> cases[] = {
        {[](auto& copy) { copy.AppendTable(copy); }, "cabcab"},
        {[&](auto& copy) { copy.MergeNew(table(u"cdbdae"_s)); }, "cabde"},
        {[&](auto& copy) { copy.IntersectWith(table(u"bdc"_s)); }, "cb"},
        {[&](auto& copy) { copy.RemoveEntries(table(u"ad"_s)); }, "cb"},
        {[](auto& copy) { copy.Move(0, 2); }, "abc"},
        {[](auto& copy) { copy.SetAt(0, copy[2]); }, "bab"},
        {[](auto& copy) { copy.SortEntries({}); }, "abc"},
    };
    const CDirRefTable original = table(u"cab"_s);
    for (const auto& [change, expected] : cases) {
        CDirRefTable copy = original;
        change(copy);
        EXPECT_EQ(Names(copy).join(u"").toStdString(), expected);
        EXPECT_EQ(Names(original).join(u"").toStdString(), "cab") << expected;
    }
}

TEST_F(BrowseTest, AFilteredTableTestsOnlyWhatItDoesNotKnow)
{
    QImage picture(4, 4, QImage::Format_RGB32);
    for (const char* name : {"a.jpg", "b.png"})
        ASSERT_TRUE(picture.save(QString::fromStdString(Bytes(name))));
    Write("broken.jpg");
    Write("notes.txt");
    QDir(folder.path()).mkdir(u"folder.jpg"_s);
    std::atomic<int> tests = 0;
    CFilteredDirRefTable table(
        FilterImage | FilterKnownFormat, FilterBy::Extension, [&](const IDirEntry&, bool passes) {
            ++tests;
            return passes;
        });
    table.AddTable(Browse(ShowFolder())->GetEntries());
    EXPECT_THAT(Names(table.GetTable()), ElementsAre(u"a.jpg"_s, u"b.png"_s, u"broken.jpg"_s));
    EXPECT_EQ(table.Refine(FilterImage, FilterBy::Extension), 0);
    EXPECT_EQ(tests, 5);

    CDirRefTable byName, byContents;
    table.FilterInto(byName, FilterSinglePage, FilterBy::Extension);
    table.FilterInto(byContents, FilterSinglePage, FilterBy::Contents);
    EXPECT_THAT(Names(byName), ElementsAre(u"a.jpg"_s, u"broken.jpg"_s));
    EXPECT_THAT(Names(byContents), ElementsAre(u"a.jpg"_s, u"b.png"_s));

    table.AddEntry(data.GetEntryForPath(folder.filePath(u"notes.txt"_s)), CFilteredDirRefTable::Test::No);
    EXPECT_EQ(table.Refine(FilterImage, FilterBy::Extension), 1);
}

TEST_F(BrowseTest, FindsFilesWithAnyNameAgain)
{
    const std::vector<std::string> names{
        "a.jpg", "A.jpg", "bad\xff.jpg", "blank .jpg ", "back\\slash.jpg", "a:b>c.jpg", std::string(251, 'n') + ".jpg"};
    for (const std::string& name : names)
        Write(name);
    const CDirRefTable entries = Browse(ShowFolder())->GetEntries();
    ASSERT_EQ(entries.GetCount(), static_cast<int>(names.size()));
    for (const DirEntryRefCountPtr& entry : entries) {
        SCOPED_TRACE(entry->GetDisplayName().toStdString());
        EXPECT_TRUE(entry->Exists(true));
        EXPECT_EQ(entry->GetFileSize(LoadMode::File), 1);
        EXPECT_EQ(data.GetEntryForPath(entry->GetPath()), entry); // one item is one entry
        EXPECT_THAT(names, testing::Contains(orv::ToFileBytes(entry->GetName())));
    }
}

TEST_F(BrowseTest, TellsWhatIsMissingAndShowsTheRest)
{
    Write("here.jpg");
    CBrowseParam param = ShowFolder();
    param.entries.Add(data.GetEntryForPath(folder.path() + u"/gone"_s));
    const auto job = Browse(param);
    EXPECT_THAT(Names(job->GetEntries()), ElementsAre(u"here.jpg"_s));
    EXPECT_THAT(job->GetFault().toStdString(), testing::HasSubstr("gone"));
}

TEST_F(BrowseTest, EndsInLoopsOfLinks)
{
    QDir(folder.path()).mkpath(u"a/b"_s);
    Write("a/b/deep.jpg");
    ASSERT_TRUE(QFile::link(folder.path(), folder.path() + u"/a/b/up"_s));
    CBrowseParam param = ShowFolder();
    param.withSubfolders = true;
    EXPECT_THAT(
        Names(Browse(param)->GetEntries()), testing::UnorderedElementsAre(u"a"_s, u"b"_s, u"deep.jpg"_s, u"up"_s));
}

TEST_F(BrowseTest, DoesntWaitForDrivesToWhichLinksLead)
{
    SilentDisk drive;
    if (!drive.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    const std::string path = drive.Bytes().toStdString();
    Write("a.jpg");
    std::filesystem::create_symlink(path + "/b.jpg", Bytes("b.jpg"));
    std::filesystem::create_symlink(path + "/trip", Bytes("trip"));
    std::filesystem::create_symlink("a.jpg", Bytes("c.jpg"));
    EXPECT_THAT(Names(Browse(ShowFolder())->GetEntries()), ElementsAre(u"a.jpg"_s, u"c.jpg"_s));
    EXPECT_TRUE(window.changes.empty());
    drive.Release();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !window.changes.empty(); }, 10'000));
    EXPECT_EQ(Names(window.changes[0].added).size(), 2) << "they are there, though they lead nowhere now";
}

TEST_F(BrowseTest, ListsAndScansWhatLiesBesideASilentShare)
{
    SilentDisk share;
    if (!share.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    Write("a.jpg");
    const std::string place = Bytes("Share");
    std::filesystem::create_directory(place);
    ASSERT_EQ(mount(share.Bytes().constData(), place.c_str(), nullptr, MS_BIND, nullptr), 0);
    CBrowseParam bySize = ShowFolder();
    bySize.viewData.sort = {.field = MDSF_FILE_SIZE};
    const auto job = Browse(bySize);
    EXPECT_THAT(Names(job->GetEntries()), ElementsAre(u"Share"_s, u"a.jpg"_s));
    manager.Scan(job, {});
    EXPECT_TRUE(QTest::qWaitFor([&] { return job->GetState() == CFolderEnumJob::State::Finished; }));
    share.Release();
    umount2(place.c_str(), MNT_DETACH);
}

TEST_F(BrowseTest, HearsWhatOthersDoInTheFolder)
{
    Write("old.jpg");
    Write("moved.jpg");
    const CDirRefTable before = Browse(ShowFolder())->GetEntries();
    std::atomic<bool> isToldTwice = false;
    CFolderWatch tree(
        data, [&](const FolderChanges& changes) { isToldTwice = isToldTwice || !changes.renamed.IsEmpty(); });
    tree.Watch(ShowFolder().entries);
    Write("new.jpg");
    std::filesystem::remove(Bytes("old.jpg"));
    std::filesystem::rename(Bytes("moved.jpg"), Bytes("renamed.jpg"));

    CDirRefTable added, removed, renamed;
    ASSERT_TRUE(QTest::qWaitFor([&] {
        for (const FolderChanges& change : std::exchange(window.changes, {})) {
            added.AppendTable(change.added);
            removed.AppendTable(change.removed);
            renamed.AppendTable(change.renamed);
        }
        return !added.IsEmpty() && !removed.IsEmpty() && !renamed.IsEmpty();
    }));
    EXPECT_THAT(Names(added), ElementsAre(u"new.jpg"_s));
    EXPECT_THAT(Names(removed), ElementsAre(u"old.jpg"_s));
    EXPECT_THAT(Names(renamed), ElementsAre(u"renamed.jpg"_s));
    EXPECT_GE(before.Find(renamed[0]), 0); // still the same entry: selections and ratings stay with it
    EXPECT_TRUE(QTest::qWaitFor([&] { return isToldTwice.load(); })); // whichever of the two heard of it first
    EXPECT_THAT(Names(Browse(ShowFolder())->GetEntries()), ElementsAre(u"new.jpg"_s, u"renamed.jpg"_s));
}

TEST_F(BrowseTest, LeavesAWatchThatASilentDiskHolds)
{
    const QByteArray place = folder.path().toUtf8();
    for (const bool isExchange : {false, true}) {
        SilentDisk drive;
        if (!drive.IsMounted())
            GTEST_SKIP() << "this user may not mount";
        std::atomic<bool> isTold = false;
        auto watch = std::make_unique<CFolderWatch>(data, [&](const FolderChanges&) { isTold = true; });
        watch->Watch(ShowFolder().entries);
        Write("b.jpg");
        ASSERT_TRUE(QTest::qWaitFor([&] { return isTold.exchange(false); }));
        if (isExchange)
            renameat2(AT_FDCWD, Bytes("a.jpg").c_str(), AT_FDCWD, Bytes("b.jpg").c_str(), RENAME_EXCHANGE);
        else
            Write("a.jpg");
        ASSERT_EQ(mount(drive.Bytes().constData(), place.constData(), nullptr, MS_BIND, nullptr), 0);
        QTest::qWait(300); // it gathers what happens, and asks for the file
        watch.reset();
        EXPECT_FALSE(isTold);
        drive.Release();
        umount2(place.constData(), MNT_DETACH);
        QTest::qWait(100);
        EXPECT_FALSE(isTold);
    }
}

TEST_F(BrowseTest, LeavesAWatchWhenASilentShareComesIntoTheFolder)
{
    SilentDisk share;
    if (!share.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    auto watch = std::make_unique<CFolderWatch>(data, [](const FolderChanges&) {});
    watch->Watch(ShowFolder().entries);
    const std::string place = Bytes("Share");
    std::filesystem::create_directory(place);
    ASSERT_EQ(mount(share.Bytes().constData(), place.c_str(), nullptr, MS_BIND, nullptr), 0);
    QTest::qWait(300); // it gathers what happens, and asks for the place
    watch.reset();
    share.Release();
    umount2(place.c_str(), MNT_DETACH);
}

TEST_F(BrowseTest, SaysThatASilentDiskHoldsAWatchInItsCallback)
{
    SilentDisk drive;
    if (!drive.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    const QByteArray place = folder.path().toUtf8();
    std::atomic<bool> isTold = false;
    CFolderWatch watch(data, [&](const FolderChanges& changes) {
        mount(drive.Bytes().constData(), place.constData(), nullptr, MS_BIND, nullptr);
        isTold = true;
        changes.added[0]->Exists(true);
    });
    watch.Watch(ShowFolder().entries);
    Write("a.jpg");
    ASSERT_TRUE(QTest::qWaitFor([&] { return isTold.load(); }));
    EXPECT_TRUE(watch.IsHeldAtEnd());
    drive.Release();
    umount2(place.constData(), MNT_DETACH);
}

TEST_F(BrowseTest, KeepsWhatIsJustBeingRenamed)
{
    Write("old.jpg");
    const DirEntryRefCountPtr entry = Browse(ShowFolder())->GetEntries()[0];
    const QString newPath = folder.filePath(u"renamed.jpg"_s);
    std::optional<CScanPause> renaming(std::in_place, CScanPause::Paths{entry->GetPath(), newPath});
    std::filesystem::rename(Bytes("old.jpg"), Bytes("renamed.jpg"));
    Write("other.jpg");
    bool isDropped = false, isDoubled = false;
    const auto isTold = [&](const QString& name) {
        bool isFound = false;
        for (const FolderChanges& change : std::exchange(window.changes, {})) {
            isDropped |= change.removed.Find(entry) >= 0;
            for (const CDirRefTable* entries : {&change.added, &change.changed})
                for (const DirEntryRefCountPtr& told : *entries) {
                    isFound |= told->GetName() == name;
                    isDoubled |= told->GetName() == u"renamed.jpg" && told != entry;
                }
        }
        return isFound;
    };
    ASSERT_TRUE(QTest::qWaitFor([&] { return isTold(u"other.jpg"_s); })); // before its entry has followed
    data.EntryRenamed(entry, newPath);
    renaming.reset();
    ASSERT_TRUE(QTest::qWaitFor([&] { return isTold(u"renamed.jpg"_s); }, 10'000)) << "also when nothing else happens";
    EXPECT_FALSE(isDropped) << "a list would forget that it is selected";
    EXPECT_FALSE(isDoubled) << "a list would show it twice";
}

TEST_F(BrowseTest, MissesNothingThatHappensWhileAFolderIsListed)
{
    Write("early.jpg");
    Write("late.jpg");
    std::atomic<bool> isTold = false;
    CMasterList list(data, [&](const FolderChanges& changes) { isTold = isTold || !changes.removed.IsEmpty(); });
    int reading = 0;
    const auto change = [&](const CDirRefTable&) { // after the first entries, then after the whole
        const std::string name = ++reading == 1 ? "early.jpg" : "late.jpg";
        Write("new " + name);
        std::filesystem::remove(Bytes(name));
        return false;
    };
    CFolderEnumJob job;
    CDirRefTable listing;
    ASSERT_TRUE(list.List(ShowFolder(), job, change, listing));
    ASSERT_TRUE(QTest::qWaitFor([&] { return isTold.load(); }));
    EXPECT_TRUE(QTest::qWaitFor([&] { // the kept listing: the disk isn't asked again
        CDirRefTable kept;
        return list.List(ShowFolder(), job, {}, kept) && kept.SortEntries({})
            && Names(kept) == QStringList{u"new early.jpg"_s, u"new late.jpg"_s};
    }));
}

// Those that were read already come again under their new names, or never do.
TEST_F(BrowseTest, ListsFilesOnceThatOthersRenameMeanwhile)
{
    constexpr int Count = 1500;
    for (int i = 0; i < Count; ++i)
        Write(std::to_string(i) + ".jpg");
    CMasterList list(data, [](const FolderChanges&) {});
    int reading = 0;
    const auto rename = [&](const CDirRefTable& found) {
        if (++reading != 2) // the first is only shown
            return false;
        for (const DirEntryRefCountPtr& entry : found)
            std::filesystem::rename(entry->GetPath().toStdString(), Bytes("new " + entry->GetName().toStdString()));
        EXPECT_TRUE(QTest::qWaitFor([&] {
            return std::ranges::all_of(found, [](const auto& entry) { return entry->GetName().startsWith(u"new"); });
        }));
        return false;
    };
    CFolderEnumJob job;
    CDirRefTable listing;
    ASSERT_TRUE(list.List(ShowFolder(), job, rename, listing));
    EXPECT_TRUE(QTest::qWaitFor([&] {
        CDirRefTable kept;
        return list.List(ShowFolder(), job, {}, kept) && kept.GetCount() == Count
            && CDirRefTable().MergeNew(kept).GetCount() == Count;
    }));
}

TEST_F(BrowseTest, NewFilesAreStillReadAfterTheScanWasCancelled)
{
    Write("old.jpg");
    const auto job = Browse(ShowFolder());
    job->CancelScan();
    manager.Scan(job, {});
    Write("new.jpg");
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window.scanned.IsEmpty(); }));
    EXPECT_THAT(Names(window.scanned), ElementsAre(u"new.jpg"_s));
}

TEST_F(BrowseTest, ReadsWhatLiesInChosenFoldersWhateverIsShownMeanwhile)
{
    std::filesystem::create_directories(Bytes("May/Trip"));
    std::filesystem::create_directory_symlink("May/Trip", Bytes("Last"));
    Write("May/lake.jpg");
    Write("May/Trip/sea.jpg");
    const CDirRefTable chosen = Browse(ShowFolder())->GetEntries();
    const auto job = manager.StartScan(chosen, {}, {window, window.port});
    manager.BrowseAndScan({ShowFolder()}, {}, {}); // as a search does that reads its folders first
    Browse(ShowFolder());
    EXPECT_TRUE(QTest::qWaitFor([&] { return job->GetState() == CFolderEnumJob::State::Finished; }));
    QCoreApplication::processEvents();
    EXPECT_THAT(
        Names(window.scanned), UnorderedElementsAre(u"May"_s, u"Last"_s, u"Trip"_s, u"lake.jpg"_s, u"sea.jpg"_s));
}

TEST_F(BrowseTest, AnotherBrowseEndsTheOneBefore)
{
    for (int i = 0; i < 3000; ++i)
        Write(std::to_string(i) + ".jpg");
    const auto first = manager.Browse(ShowFolder(), {window, window.port});
    const auto second = Browse(ShowFolder());
    EXPECT_TRUE(first->IsCancelled());
    EXPECT_EQ(second->GetEntries().GetCount(), 3000);
}

TEST_F(BrowseTest, ThumbnailsShowTheColoursThatTheProfileMeans)
{
    const QByteArray wide = orv::ReadWholeFile(orv::GetColorProfilePath(u"AdobeRGB1998.icc"_s)).value_or(QByteArray());
    ASSERT_FALSE(wide.isEmpty());
    QImage green(64, 64, QImage::Format_RGB888);
    green.fill(QColor(120, 200, 120));
    const QString path = folder.filePath(u"a.jpg"_s);
    const auto metadata
        = std::make_shared<CMetadataList>(std::vector<orv::MetaBlock>{{orv::kIcc, {wide.begin(), wide.end()}}});
    ASSERT_EQ(orv::SaveDIB(orv::FromQImage(green), orv::FormatId("JPG"), path, {}, metadata), 0);

    const QImage thumbnail = MakeThumbnail(*data.GetEntryForPath(path), {32, 32}, {});
    ASSERT_FALSE(thumbnail.isNull());
    EXPECT_LT(qRed(thumbnail.pixel(16, 16)), 90); // a stronger green than sRGB's with these numbers
}

TEST_F(BrowseTest, MakesThumbnailsForWhatIsWanted)
{
    QImage picture(400, 200, QImage::Format_RGB32);
    picture.fill(Qt::red);
    ASSERT_TRUE(picture.save(folder.path() + u"/wide.jpg"_s));
    Write("broken.jpg");
    const CDirRefTable entries = Browse(ShowFolder())->GetEntries();

    CImageCache cache({window, window.port}, 1); // what is wanted stays, however small the budget
    cache.Want(entries, {100, 100});
    ASSERT_TRUE(QTest::qWaitFor(
        [&] {
            return cache.Lookup(entries[0], {100, 100}) && cache.Lookup(entries[1], {100, 100});
        },
        30'000));
    EXPECT_TRUE(cache.Lookup(entries[0], {100, 100})->image.isNull());
    EXPECT_EQ(cache.Lookup(entries[1], {100, 100})->image.size(), QSize(100, 50));
    EXPECT_GT(cache.Lookup(entries[1], {100, 100})->image.pixelColor(50, 25).red(), 240);

    // The old one shows until the new one is there.
    picture.fill(Qt::blue);
    ASSERT_TRUE(picture.save(folder.path() + u"/wide.jpg"_s));
    cache.RemoveEntry(entries[1]);
    EXPECT_FALSE(cache.Lookup(entries[1], {100, 100})->isFinal);
    EXPECT_FALSE(cache.Lookup(entries[1], {100, 100})->image.isNull());
    cache.Want(entries, {100, 100});
    ASSERT_TRUE(QTest::qWaitFor([&] { return cache.Lookup(entries[1], {100, 100})->isFinal; }, 30'000));
    EXPECT_GT(cache.Lookup(entries[1], {100, 100})->image.pixelColor(50, 25).blue(), 240);
    cache.RemoveBelow(folder.path() + u"/wide"_s);
    EXPECT_TRUE(cache.Lookup(entries[1], {100, 100})->isFinal);
    cache.RemoveBelow(folder.path());
    EXPECT_FALSE(cache.Lookup(entries[1], {100, 100})->isFinal);
}

} // namespace
