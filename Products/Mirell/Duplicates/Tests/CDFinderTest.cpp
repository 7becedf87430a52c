#include "Products/Mirell/Duplicates/Engine/CDFinder.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

using testing::ElementsAre, testing::IsEmpty;
using namespace Qt::StringLiterals;

namespace {

const CDFinder::Progress s_go = [](CDFinder::Step, double) { return true; };

struct CDFinderTest : testing::Test {
    CDFinderTest() { finder.options.imagesOnly = false; }

    [[nodiscard]] QString Path(const QString& below) const { return orv::PathCombine(home.path(), below); }
    void Write(const QString& name, const QByteArray& bytes) const
    {
        ASSERT_TRUE(orv::CreateFolders(orv::GetParentPath(Path(name))));
        ASSERT_TRUE(orv::ReplaceFile(Path(name), bytes));
    }
    // Each group as the names below the home folder.
    std::vector<std::string> Find(const QStringList& first = {u""_s}, const QStringList& second = {})
    {
        finder.Clear();
        finder.options.twoLists = !second.isEmpty();
        for (int list = 0; list < 2; ++list)
            for (const QString& item : list == 0 ? first : second)
                EXPECT_TRUE(finder.AddListItems({{Path(item), orv::IsFolder(Path(item))}}, list, s_go));
        EXPECT_TRUE(finder.FindDupes(s_go));
        std::vector<std::string> groups;
        for (const CDupeList& group : finder.GetGroups()) {
            QStringList names;
            for (const int file : group)
                names << finder.GetEntries()[static_cast<size_t>(file)].path.mid(home.path().size() + 1);
            groups.push_back(names.join(u' ').toStdString());
        }
        return groups;
    }

    QTemporaryDir home;
    CDFinder finder;
};

} // namespace

TEST_F(CDFinderTest, ComparesAllBytes)
{
    QByteArray large(3'000'000, 'x');
    for (const char* name : {"a.cr2", "b.cr2", "deep/er/c.cr2", "d.cr2", "f.cr2"})
        Write(QString::fromLatin1(name), large);
    large.back() = 'y'; // the last byte of equal sizes and beginnings
    Write(u"e.cr2"_s, large);
    Write(u"g.cr2"_s, large);
    large.front() = 'z';
    Write(u"h.cr2"_s, large);
    Write(u"empty"_s, {});
    Write(u"none"_s, {});
    Write(u"one"_s, "1");
    EXPECT_THAT(Find(), ElementsAre("empty none", "a.cr2 b.cr2 d.cr2 deep/er/c.cr2 f.cr2", "e.cr2 g.cr2"));
    finder.options.recursive = false;
    EXPECT_THAT(Find(), ElementsAre("empty none", "a.cr2 b.cr2 d.cr2 f.cr2", "e.cr2 g.cr2"));
    int told = 0;
    EXPECT_FALSE(finder.FindDupes([&](CDFinder::Step, double) { return ++told < 4; }));
}

TEST_F(CDFinderTest, OneFileIsNoDuplicateOfItself)
{
    Write(u"a.jpg"_s, "one");
    std::filesystem::create_hard_link(Path(u"a.jpg"_s).toStdString(), Path(u"hard.jpg"_s).toStdString());
    std::filesystem::create_symlink("a.jpg", Path(u"soft.jpg"_s).toStdString());
    std::filesystem::create_directory_symlink(".", Path(u"again"_s).toStdString());
    ASSERT_EQ(mkfifo(Path(u"pipe.jpg"_s).toStdString().c_str(), 0600), 0); // reading it would never end
    Write(GetOriginalsFolderName() + u"/a.jpg"_s, "one");
    Write(GetDevelopedFolderName() + u"/a.jpg.jpg"_s, "one");
    EXPECT_THAT(Find({u""_s, u"a.jpg"_s, u"again"_s}), IsEmpty());
}

TEST_F(CDFinderTest, SidecarsGoWithTheirPictures)
{
    Write(u"a.jpg"_s, "one");
    Write(u"b.jpg"_s, "two");
    Write(u"a.jpg.xmp"_s, "equal");
    Write(u"b.jpg.xmp"_s, "equal");
    Write(u"loose.xmp"_s, "equal");
    Write(u"lost.xmp"_s, "equal");
    EXPECT_THAT(Find(), ElementsAre("loose.xmp lost.xmp"));
    finder.options.imagesOnly = true;
    EXPECT_THAT(Find(), IsEmpty());
}

TEST_F(CDFinderTest, TwoListsAreHeldAgainstEachOther)
{
    for (const char* name : {"card/1.jpg", "card/2.jpg", "card/new/3.jpg", "card/new/4.jpg", "old/5.jpg"})
        Write(QString::fromLatin1(name), "equal");
    Write(u"card/x.jpg"_s, "card alone");
    Write(u"card/y.jpg"_s, "card alone");
    EXPECT_THAT(
        Find({u"card"_s}, {u"old"_s}), ElementsAre("card/1.jpg card/2.jpg card/new/3.jpg card/new/4.jpg old/5.jpg"));
    // The deeper folder has its files.
    Find({u"card"_s}, {u"card/new"_s});
    for (const CDFinderEntry& entry : finder.GetEntries())
        EXPECT_EQ(entry.list, int(entry.path.contains(u"new"_s))) << entry.path.toStdString();
}

TEST_F(CDFinderTest, NamesMayBeTheSame)
{
    Write(u"a/IMG_1.JPG"_s, "one");
    Write(u"b/img_1.jpg"_s, "two");
    Write(orv::FromFileBytes("b/\xff%_\n.jpg"), "three");
    Write(orv::FromFileBytes("c/\xff%_\n.jpg"), "four");
    finder.options.type = CDFinder::DupeType::Names;
    EXPECT_EQ(Find().size(), 2);
    EXPECT_FALSE(finder.HasCopyThatStays(finder.GetGroups()[0][0])) << "two pictures of one name are two pictures";
    EXPECT_TRUE(orv::DeleteFolderTree(home.path())); // QTemporaryDir leaves such names behind
}

TEST_F(CDFinderTest, UnreadableFilesAreListedAndNeverPaired)
{
    for (const auto& [name, rights] :
        {std::pair(u"a.jpg"_s, 0), {u"b.jpg"_s, 0}, {u"c.jpg"_s, 0444}, {u"d.jpg"_s, 0444}}) {
        Write(name, "equal");
        chmod(Path(name).toStdString().c_str(), static_cast<mode_t>(rights));
    }
    chmod(home.path().toStdString().c_str(), 0755);
    const uid_t nobody = 65534, before = geteuid();
    ASSERT_EQ(before == 0 ? seteuid(nobody) : 0, 0); // root reads everything
    EXPECT_THAT(Find(), ElementsAre("c.jpg d.jpg"));
    ASSERT_EQ(seteuid(before), 0);
    EXPECT_EQ(finder.GetUnreadable().size(), 2);
}

TEST_F(CDFinderTest, TheLastCopyIsKnown)
{
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg"})
        Write(QString::fromLatin1(name), "equal");
    Find();
    std::vector<CDFinderEntry>& files = finder.GetEntries();
    files[0].isMarked = true;
    EXPECT_TRUE(finder.HasCopyThatStays(0));
    files[1].isMarked = true;
    EXPECT_TRUE(finder.HasCopyThatStays(0));
    Write(u"c.jpg"_s, "EQUAL"); // somebody has worked on it since
    EXPECT_FALSE(finder.HasCopyThatStays(0));
    ASSERT_TRUE(orv::DeleteFile(Path(u"c.jpg"_s)));
    EXPECT_FALSE(finder.HasCopyThatStays(0));
    std::filesystem::create_symlink("a.jpg", Path(u"c.jpg"_s).toStdString());
    EXPECT_FALSE(finder.HasCopyThatStays(0));
}

TEST_F(CDFinderTest, SettingsComeBack)
{
    finder.options = {.type = CDFinder::DupeType::Names, .imagesOnly = false, .twoLists = true, .recursive2 = false};
    finder.secondList = {{u"/a b/c"_s, true}, {u"/d*"_s, false}};
    finder.SaveSettings();
    CDFinder next;
    next.LoadSettings();
    EXPECT_EQ(next.secondList, finder.secondList);
    EXPECT_EQ(next.options.type, CDFinder::DupeType::Names);
    EXPECT_TRUE(
        next.options.twoLists && next.options.recursive && !next.options.recursive2 && !next.options.imagesOnly);
}
