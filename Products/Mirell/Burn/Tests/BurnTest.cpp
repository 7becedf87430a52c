#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Platform/Files.h"
#include "Products/Mirell/Burn/Burning/BurnRun.h"
#include "Products/Mirell/Burn/Burning/CBurnHelper.h"

#include <QProcess>
#include <QScopeGuard>

#include <filesystem>
#include <fstream>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

class BurnTest : public CatalogTest {
protected:
    void Fill()
    {
        Open();
        basket = std::make_unique<CBurnBasket>(*data);
    }
    void Close()
    {
        basket.reset();
        CatalogTest::Close();
    }
    ~BurnTest() override { Close(); }
    [[nodiscard]] std::vector<std::string> Targets(Companions companions = Companions::ComeAlong) const
    {
        std::vector<std::string> targets;
        for (const BurnPlan::File& file : MakeBurnPlan(basket->GetRoot(), companions, {}).files)
            targets.push_back(file.target.toStdString());
        return targets;
    }

    std::unique_ptr<CBurnBasket> basket;
};

TEST_F(BurnTest, TheBasketHasNamesAndFoldersOfItsOwn)
{
    WritePicture("a.jpg");
    WritePicture("below/A.jpg");
    WritePicture("below/c:1.jpg");
    std::ofstream(Pictures("a.jpg.xmp")) << "sidecar";
    Fill();
    basket->Add(0, CDirRefTable({Entry("a.jpg"), Entry("below/A.jpg")})); // one name for systems that ignore case
    EXPECT_TRUE(basket->CanBeBurned());
    basket->Add(0, CDirRefTable({Entry("below")}));
    EXPECT_FALSE(basket->CanBeBurned()) << "the folder would be missing on the disc";
    ASSERT_TRUE(QTest::qWaitFor([&] { return basket->CanBeBurned(); }));
    EXPECT_THAT(Targets(), UnorderedElementsAre("a.jpg", "a.jpg.xmp", "A_2.jpg", "below/A.jpg", "below/c_1.jpg"));
    EXPECT_THAT(Targets(Companions::StayHere), testing::SizeIs(4));

    const int best = basket->MakeFolder(0, u"Best"_s), below = basket->GetRoot().folders[0].id;
    EXPECT_FALSE(basket->Rename(best, u"BELOW"_s));
    basket->MoveFolder(below, best);
    basket->MoveFolder(best, below); // not into itself
    EXPECT_TRUE(basket->RenameFile(0, Entry("a.jpg"), u"First.jpg"_s));
    const QByteArray saved = basket->ToXml();
    basket->Add(0, CDirRefTable({Entry("below")}));
    basket->Empty(); // before the folder has come
    EXPECT_FALSE(basket->FromXml("<a>no basket</a>"));
    basket->Add(0, CDirRefTable({Entry("below")}));
    ASSERT_TRUE(basket->FromXml(saved));
    EXPECT_TRUE(basket->CanBeBurned()) << "a folder of the basket before it still comes";
    EXPECT_THAT(Targets(Companions::StayHere),
        UnorderedElementsAre("First.jpg", "A_2.jpg", "Best/below/A.jpg", "Best/below/c_1.jpg"));
    EXPECT_TRUE(std::filesystem::exists(Pictures("a.jpg")));

    std::filesystem::remove(Pictures("a.jpg"));
    EXPECT_THAT(MakeBurnPlan(basket->GetRoot(), Companions::StayHere, {}).missing, testing::SizeIs(1));
}

TEST_F(BurnTest, AFolderThatCantBeReadIsNamedBeforeADiscIsBurned)
{
    WritePicture("below/a.jpg");
    for (const char* const folder : {"far", "other/far"})
        std::filesystem::create_directories(Pictures(folder));
    Fill();
    const CDirRefTable folders({Entry("below"), Entry("far")});
    ASSERT_TRUE(folders[1]->IsFolder());
    const auto burn = [&](const CDirRefTable& added) {
        basket->Add(0, added);
        EXPECT_TRUE(QTest::qWaitFor([&] { return basket->CanBeBurned(); }));
        return MakeBurnPlan(basket->GetRoot(), Companions::StayHere, {}).missing;
    };
    std::filesystem::remove(Pictures("far")); // its disk isn't connected
    EXPECT_THAT(burn(folders), ElementsAre(orv::FromFileBytes(Pictures("far"))));
    EXPECT_THAT(Targets(), ElementsAre("below/a.jpg"));
    ASSERT_TRUE(basket->FromXml(basket->ToXml()));
    EXPECT_THAT(burn(CDirRefTable({Entry("other/far")})), testing::SizeIs(1)) << "the other one is still missing";
    std::filesystem::create_directories(Pictures("far"));
    const std::vector<BurnFolder>& inBasket = basket->GetRoot().folders;
    EXPECT_TRUE(basket->Rename(std::ranges::find(inBasket, u"far"_s, &BurnFolder::name)->id, u"Later"_s));
    EXPECT_THAT(burn(folders), testing::IsEmpty());
}

TEST_F(BurnTest, NothingPrivateStaysWhenItsFolderIsClosed)
{
    WritePicture("a.jpg");
    Fill();
    const QString folder = CPrivateFolderRoot::GetDataFolder() + u"/1"_s;
    data->GetEntryFactory().SetPrivatePath(folder);
    const DirEntryRefCountPtr secret = data->GetEntryForPath(folder + u"/0.zip/Trip/secret.jpg"_s);
    const int best = basket->MakeFolder(0, u"Best"_s);
    basket->Add(basket->MakeFolder(0, u"Trip"_s), CDirRefTable({secret}));
    basket->Add(0, CDirRefTable({Entry("a.jpg"), secret}));
    data->GetEntryFactory().SetPrivatePath({});
    ForEachNewsListener([&](IBrowserNews& listener) {
        listener.OnDirEntriesDeleted(CDirRefTable({Entry("a.jpg"), secret}));
    });
    EXPECT_THAT(Targets(), ElementsAre("a.jpg"));
    ASSERT_THAT(basket->GetRoot().folders, testing::SizeIs(1));
    EXPECT_EQ(basket->GetRoot().folders[0].id, best);
}

TEST_F(BurnTest, EachPictureBringsItsOwnSidecar)
{
    for (const char* name : {"x.jpg", "below/x.png", "below/x.tif", "y.cr3", "below/y.cr2"})
        WritePicture(name);
    for (const char* name : {"x.xmp", "below/x.xmp", "below/y.xmp"})
        std::ofstream(Pictures(name)) << name;
    Fill();
    basket->Add(0, CDirRefTable({Entry("x.jpg"), Entry("below/x.png"), Entry("below/x.tif")}));
    EXPECT_THAT(Targets(), UnorderedElementsAre("x.png", "x.tif", "x.xmp", "x_2.jpg", "x_2.xmp"));
    basket->Empty();
    basket->Add(0, CDirRefTable({Entry("y.cr3"), Entry("below/y.cr2")})); // the first has none
    EXPECT_THAT(Targets(), UnorderedElementsAre("y.cr2", "y.xmp", "y_2.cr3"));
}

TEST_F(BurnTest, AnImageTakesTwoSessions)
{
    if (!CBurnHelper::IsInstalled())
        GTEST_SKIP() << "orv-burn isn't built";
    WritePicture("a.jpg");
    WritePicture("below/Ä #%1 b.jpg");
    std::filesystem::permissions(Pictures("a.jpg"), std::filesystem::perms::owner_read);
    Fill();
    BurnTarget target{.image = home.path() + u"/disc.iso"_s,
        .label = u"Trip"_s,
        .leavesOpen = true,
        .withCatalog = false,
        .workFolder = home.path() + u"/work"_s};
    const auto burn = [&](const std::string& name) {
        basket->Empty();
        basket->Add(0, CDirRefTable({Entry(name)}));
        const BurnReport report = RunBurn(*data, MakeBurnPlan(basket->GetRoot(), Companions::ComeAlong, {}), target,
            [](BurnStep, double) { return true; });
        EXPECT_TRUE(report.isDone) << report.failure.toStdString();
    };
    burn("a.jpg");
    target.addsSession = true;
    burn("below/Ä #%1 b.jpg");
    burn("a.jpg"); // which is there
    WritePicture("below/a.jpg", 90);
    std::ofstream(Pictures("below/a.jpg.xmp")) << "sidecar";
    burn("below/a.jpg");

    QProcess list;
    list.start(u"bsdtar"_s, {u"-tf"_s, target.image});
    ASSERT_TRUE(list.waitForFinished());
    const QList<QByteArray> names = list.readAllStandardOutput().split('\n');
    EXPECT_TRUE(names.contains("a.jpg")) << names.join('|').toStdString();
    EXPECT_TRUE(names.contains("Ä #%1 b.jpg")) << names.join('|').toStdString();
    EXPECT_TRUE(names.contains("a_2.jpg") && names.contains("a_2.jpg.xmp")) << names.join('|').toStdString();
    EXPECT_FALSE(names.contains("a_3.jpg"));
    list.start(u"bsdtar"_s, {u"-tvf"_s, target.image, u"a.jpg"_s});
    ASSERT_TRUE(list.waitForFinished());
    EXPECT_TRUE(list.readAllStandardOutput().startsWith("-r--r--r--")); // on a disc for others
}

TEST_F(BurnTest, WhatIsStoppedLeavesNothingBehind)
{
    if (!CBurnHelper::IsInstalled())
        GTEST_SKIP() << "orv-burn isn't built";
    WritePicture("a.jpg");
    Fill();
    basket->Add(0, CDirRefTable({Entry("a.jpg")}));
    BurnTarget target{.image = home.path() + u"/disc.iso"_s,
        .leavesOpen = true,
        .withCatalog = false,
        .workFolder = home.path() + u"/work"_s};
    const auto burnUntil = [&](BurnStep last) {
        return RunBurn(*data, MakeBurnPlan(basket->GetRoot(), Companions::ComeAlong, {}), target,
            [last](BurnStep step, double) { return step != last; });
    };
    const BurnReport report = burnUntil(BurnStep::Write);
    EXPECT_TRUE(report.wasCancelled) << report.failure.toStdString();
    EXPECT_THAT(QDir(home.path()).entryList({u"*iso*"_s}, QDir::Files | QDir::Hidden), ElementsAre());

    // Nor does a session in an image that had others, though its files are listed already.
    target.verifies = false;
    ASSERT_TRUE(burnUntil(BurnStep::Verify).isDone);
    const QByteArray before = orv::ReadWholeFile(target.image).value_or(QByteArray());
    target.addsSession = target.verifies = true;
    WritePicture("b.jpg");
    basket->Add(0, CDirRefTable({Entry("b.jpg")}));
    EXPECT_TRUE(burnUntil(BurnStep::Verify).wasCancelled);
    EXPECT_TRUE(orv::ReadWholeFile(target.image) == before);
}

TEST_F(BurnTest, TheDiscIsntBlamedForTheFolderWhereItIsPrepared)
{
    Fill();
    WritePicture("a.jpg");
    const BurnTarget target{.drive = u"/dev/sr0"_s, .workFolder = QString::fromStdString(Pictures("a.jpg/work"))};
    const BurnReport report = RunBurn(*data, {}, target, [](BurnStep, double) { return true; });
    EXPECT_THAT(report.failure.toStdString(), testing::HasSubstr("a.jpg/work"));
}

TEST_F(BurnTest, NoStarsAreMissingOnADiscBecauseTheCatalogIsBusy)
{
    WritePicture("a.jpg");
    Fill();
    basket->Add(0, CDirRefTable({Entry("a.jpg")}));
    CConnectionManager::Get().Retire(data->GetCatalogPath());
    const BurnReport report = RunBurn(*data, MakeBurnPlan(basket->GetRoot(), Companions::ComeAlong, {}),
        {.image = home.path() + u"/disc.iso"_s, .withCatalog = true, .workFolder = home.path()},
        [](BurnStep, double) { return true; });
    EXPECT_FALSE(report.isDone);
    EXPECT_EQ(report.failure, u"The catalog can't be read at the moment."_s);
}

TEST_F(BurnTest, ASessionIsListedOnceTheDiskHasIt)
{
    const auto run = [this](const std::string& command) {
        return std::system(("cd '" + home.path().toStdString() + "' && (" + command + ") 2>/dev/null").c_str()) == 0;
    };
    const auto unmount = qScopeGuard([&] { run("umount -l disk; umount -l small"); });
    // This disk takes what is written, and has no room for it later.
    if (!CBurnHelper::IsInstalled()
        || !run("mkdir disk small && mount -t tmpfs -o size=4m none small && truncate -s 64m small/disk"
                "&& mke2fs -q small/disk && mount -o loop small/disk disk"))
        GTEST_SKIP() << "orv-burn isn't built, or this user may not mount";
    const QString image = home.path() + u"/disk/disc.iso"_s;
    const auto add = [&](const QString& name, size_t size) {
        std::ofstream(Pictures(name.toStdString())) << std::string(size, 'x');
        CBurnHelper helper;
        for (const QStringList& command : std::vector<QStringList>{{u"target"_s, u"stdio:"_s + image},
                 {u"leave-open"_s}, {u"file"_s, QString::fromStdString(Pictures(name.toStdString())), u'/' + name}})
            EXPECT_TRUE(helper.Run(command));
        return helper.Run({u"write"_s});
    };
    ASSERT_TRUE(add(u"a.jpg"_s, 1000));
    EXPECT_EQ(add(u"c.jpg"_s, 70'000'000).error().code, ENOSPC);
    const QByteArray before = orv::ReadWholeFile(image).value_or(QByteArray()).first(100'000);
    EXPECT_FALSE(add(u"b.jpg"_s, 20'000'000)); // whoever is killed now has the old list
    EXPECT_TRUE(orv::ReadWholeFile(image).value_or(QByteArray()).startsWith(before));
}

} // namespace
