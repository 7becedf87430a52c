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
    DuplicateReport Run(FileOpAnswer aboutLoss = FileOpAnswer::Cancel)
    {
        return RunDuplicateActions(finder, *data,
            {.progress = [](int, int) { return true; },
                .decide =
                    [](const FileOpContext& context, FileOpKind) {
                        ADD_FAILURE() << "asked: " << context.error.toStdString();
                        return FileOpAnswer::Cancel;
                    },
                .askAboutLoss =
                    [&, aboutLoss](const QString&, DuplicateLoss loss) {
                        asked.push_back(loss);
                        return aboutLoss;
                    }});
    }
    [[nodiscard]] bool IsThere(const char* name) const { return std::filesystem::exists(Pictures(name)); }

    CDFinder finder;
    std::vector<DuplicateLoss> asked;
};

} // namespace

TEST_F(DuplicateActions, FilesGoWithWhatBelongsToThem)
{
    File("c.jpg").isMarked = true;
    File("a.jpg").newName = u"kept.jpg"_s;
    const DuplicateReport report = Run(FileOpAnswer::Continue);
    EXPECT_EQ(report.deleted, 1);
    EXPECT_EQ(report.renamed, 1);
    EXPECT_EQ(report.left, QStringList());
    EXPECT_EQ(asked, std::vector{DuplicateLoss::Work}) << "no other has a sidecar";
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
    EXPECT_EQ(report.otherNames.size(), 1);
    EXPECT_EQ(orv::ReadWholeFile(orv::FromFileBytes(Pictures("taken.jpg"))).value_or(QByteArray()), "mine");
    EXPECT_FALSE(IsThere("a.jpg"));
}

TEST_F(DuplicateActions, WorkThatOnlyOneCopyHasIsNotLostUnasked)
{
    EXPECT_TRUE(Entry("a.jpg")->SetRating(4));
    EXPECT_TRUE(Entry("below/b.jpg")->SetRating(4));
    File("a.jpg").isMarked = true;
    EXPECT_EQ(Run().deleted, 1) << "b.jpg has as many stars";
    EXPECT_TRUE(asked.empty());
    File("b.jpg").isMarked = true;
    const DuplicateReport report = Run(FileOpAnswer::Skip);
    EXPECT_EQ(asked, std::vector{DuplicateLoss::Work});
    EXPECT_EQ(report.left.size(), 1);
    EXPECT_TRUE(IsThere("below/b.jpg") && IsThere("c.jpg"));
}

TEST_F(DuplicateActions, AFolderThatTookTheNameStays)
{
    File("a.jpg").isMarked = true;
    std::filesystem::remove(Pictures("a.jpg"));
    WriteText("a.jpg/precious.jpg", "one");
    EXPECT_EQ(Run(FileOpAnswer::Continue).left.size(), 1);
    EXPECT_TRUE(IsThere("a.jpg/precious.jpg"));
}

TEST_F(DuplicateActions, ANoteThatTwoPicturesShareIsWorkOfBoth)
{
    WriteText("a.wav", "spoken");
    WriteText("a.png", "has the same note");
    File("a.jpg").isMarked = true;
    EXPECT_EQ(Run(FileOpAnswer::Skip).deleted, 0);
    EXPECT_EQ(asked, std::vector{DuplicateLoss::Work});
}
