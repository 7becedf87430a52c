// What people decide about duplicates, over a real catalog.
#include "Products/Mirell/Duplicates/Engine/DuplicateActions.h"

#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Backup/Tests/BackupFixture.h"

namespace {

struct DuplicateActions : BackupFixture {
    DuplicateActions()
    {
        for (const char* name : {"a.jpg", "below/b.jpg", "c.jpg"})
            WritePicture(name);
        WriteText("c.jpg.xmp", "sidecar");
        Open();
        Scan();
        const CDFinder::Progress go = [](CDFinder::Step, double) { return true; };
        EXPECT_TRUE(finder.AddListItems({{orv::FromFileBytes(Pictures("")), true}}, 0, go));
        EXPECT_TRUE(finder.FindDupes(go));
        EXPECT_EQ(finder.GetGroups().size(), 1);
    }

    CDFinderEntry& File(const char* name)
    {
        const auto found = std::ranges::find_if(finder.GetEntries(),
            [&](const CDFinderEntry& entry) { return entry.path.endsWith(u'/' + QString::fromLatin1(name)); });
        EXPECT_NE(found, finder.GetEntries().end()) << name;
        return *found;
    }
    DuplicateReport Run(FileOpAnswer aboutLastCopy = FileOpAnswer::Cancel)
    {
        return RunDuplicateActions(finder, *data,
            {.progress = [](int, int) { return true; },
                .decide =
                    [](const FileOpContext& context, FileOpKind) {
                        ADD_FAILURE() << "asked: " << context.error.toStdString();
                        return FileOpAnswer::Cancel;
                    },
                .askAboutLastCopy =
                    [&, aboutLastCopy](const QString&) {
                        ++asked;
                        return aboutLastCopy;
                    }});
    }
    [[nodiscard]] bool IsThere(const char* name) const { return std::filesystem::exists(Pictures(name)); }

    CDFinder finder;
    int asked = 0;
};

} // namespace

TEST_F(DuplicateActions, FilesGoWithWhatBelongsToThem)
{
    File("c.jpg").isMarked = true;
    File("a.jpg").newName = u"kept.jpg"_s;
    const DuplicateReport report = Run();
    EXPECT_EQ(report.deleted, 1);
    EXPECT_EQ(report.renamed, 1);
    EXPECT_EQ(report.left, QStringList());
    EXPECT_EQ(asked, 0);
    EXPECT_FALSE(IsThere("c.jpg") || IsThere("c.jpg.xmp") || IsThere("a.jpg"));
    EXPECT_TRUE(IsThere("kept.jpg") && IsThere("below/b.jpg"));
    EXPECT_EQ(Run().deleted, 0) << "done is done";
}

TEST_F(DuplicateActions, TheLastCopyStaysUnlessThePersonInsists)
{
    for (CDFinderEntry& entry : finder.GetEntries())
        entry.isMarked = true;
    const DuplicateReport kept = Run(FileOpAnswer::Skip);
    EXPECT_EQ(kept.deleted, 0);
    EXPECT_EQ(kept.left.size(), 3);
    EXPECT_TRUE(Run(FileOpAnswer::Cancel).wasCancelled);
    EXPECT_TRUE(IsThere("a.jpg") && IsThere("below/b.jpg") && IsThere("c.jpg"));

    File("a.jpg").isMarked = false;
    WriteText("a.jpg", "changed since");
    File("c.jpg").isMarked = false;
    EXPECT_EQ(Run(FileOpAnswer::Continue).deleted, 1); // b.jpg: c.jpg is still its copy
    EXPECT_TRUE(IsThere("a.jpg") && IsThere("c.jpg") && !IsThere("below/b.jpg"));
}

TEST_F(DuplicateActions, ANameThatIsTakenIsNotOverwritten)
{
    WriteText("taken.jpg", "mine");
    File("a.jpg").newName = u"taken.jpg"_s;
    const DuplicateReport report = Run();
    EXPECT_EQ(report.renamed, 1);
    EXPECT_EQ(report.left.size(), 1) << "the person is told of the other name";
    EXPECT_EQ(orv::ReadWholeFile(orv::FromFileBytes(Pictures("taken.jpg"))).value_or(QByteArray()), "mine");
    EXPECT_FALSE(IsThere("a.jpg"));
}
