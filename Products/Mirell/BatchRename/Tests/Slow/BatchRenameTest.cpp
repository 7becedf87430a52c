// Files with their companions and records, renamed, cancelled and killed.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Products/Mirell/BatchRename/CBatchFileRenameController.h"
#include "Products/Mirell/BatchRename/Run/CRenameRun.h"
#include "Products/Mirell/Places/CFavoritesTree.h"
#include "Products/Mirell/SearchRules/SavedSearch.h"
#include "Products/Mirell/Start/EndSignals.h"

#include <QDialog>
#include <QDirIterator>
#include <QTest>
#include <QTimer>

#include <cerrno>
#include <limits>
#include <random>

using namespace Qt::StringLiterals;
using Params = CBatchFileRenameParams;

namespace {

class Host final : public IBatchHost {
public:
    void OnProgress(int done, int, const QString&) override
    {
        if (done >= cancelsAt && !std::exchange(isCancelled, true))
            onCancel();
    }
    void OnNoted() override { isNoted = true; }
    [[nodiscard]] bool IsCancelled() const override { return isCancelled; }
    [[nodiscard]] BatchAnswer Ask(const QString&, const BatchQuestion&) override { return ++asked, answer; }
    BatchAnswer answer = BatchAnswer::Yes;
    int asked = 0, cancelsAt = std::numeric_limits<int>::max();
    bool isNoted = false, isCancelled = false;
    std::function<void()> onCancel = [] {};
};

struct BatchRenameTest : testing::Test {
    QTemporaryDir folder, catalog;
    CDataManager data{{catalog.filePath(u"Default"_s)}};
    Host host;

    // Each file holds its own first name.
    void Make(const QStringList& names)
    {
        for (const QString& name : names) {
            ASSERT_TRUE(QDir(folder.path()).mkpath(QFileInfo(name).path()));
            QFile file(folder.filePath(name));
            ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(name.toUtf8()) > 0);
        }
    }
    [[nodiscard]] std::map<QString, QString> Found() const // names and contents
    {
        std::map<QString, QString> found;
        for (QDirIterator each(folder.path(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
             each.hasNext();) {
            QFile file(each.next());
            EXPECT_TRUE(file.open(QIODevice::ReadOnly));
            found[QDir(folder.path()).relativeFilePath(file.fileName())] = QString::fromUtf8(file.readAll());
        }
        return found;
    }
    BatchReport Rename(const QStringList& names, const Params& params)
    {
        CDirRefTable files;
        for (const QString& name : names)
            files.Add(data.GetEntryForPath(folder.filePath(name)));
        return CBatchFileRenameController(files, {}).Run(data, params, host);
    }
    static Params Template(const QString& pattern, int first = 1)
    {
        Params params;
        params.GetTemplate().pattern = pattern;
        params.GetTemplate().fixedValue = first;
        return params;
    }
    RenameStep Step(const QString& from, const QString& to) { return {folder.filePath(from), folder.filePath(to)}; }
};

using Names = std::map<QString, QString>;

} // namespace

TEST_F(BatchRenameTest, PicturesShiftWithAllThatIsTheirs)
{
    Make({u"1.CR2"_s, u"1.xmp"_s, u"1.jpg"_s, u"2.CR2"_s, u"2.CR2.xmp"_s, u"3.jpg"_s, u"[Originals]/1.jpg"_s,
        u"[Originals]/3.jpg"_s});
    const BatchReport report = Rename({u"1.CR2"_s, u"1.jpg"_s, u"2.CR2"_s, u"3.jpg"_s}, Template(u"#"_s, 2));
    EXPECT_FALSE(report.HasProblems());
    EXPECT_EQ(Found(),
        (Names{{u"2.CR2"_s, u"1.CR2"_s}, {u"2.xmp"_s, u"1.xmp"_s}, {u"2.jpg"_s, u"1.jpg"_s}, {u"3.CR2"_s, u"2.CR2"_s},
            {u"3.CR2.xmp"_s, u"2.CR2.xmp"_s}, {u"4.jpg"_s, u"3.jpg"_s},
            {u"[Originals]/2.jpg"_s, u"[Originals]/1.jpg"_s}, {u"[Originals]/4.jpg"_s, u"[Originals]/3.jpg"_s}}));
    EXPECT_EQ(host.asked, 0);
}

TEST_F(BatchRenameTest, TakenNamesGetNumbersOrStay)
{
    Make({u"a.jpg"_s, u"b.jpg"_s, u"b.CR2"_s, u"c.jpg"_s, u"x_1.JPG"_s});
    Params params = Template(u"x"_s);
    params.resolveNamingConflicts = Params::ResolveType::Auto;
    EXPECT_FALSE(Rename({u"a.jpg"_s, u"b.jpg"_s, u"b.CR2"_s, u"c.jpg"_s}, params).HasProblems());
    EXPECT_EQ(Found(),
        (Names{{u"x.jpg"_s, u"a.jpg"_s}, {u"x_2.jpg"_s, u"b.jpg"_s}, {u"x_2.CR2"_s, u"b.CR2"_s},
            {u"x_3.jpg"_s, u"c.jpg"_s}, {u"x_1.JPG"_s, u"x_1.JPG"_s}}));

    // Who keeps its name keeps it from a file that was to get it, and so on.
    Make({u"5.jpg"_s, u"6.jpg"_s, u"7.jpg"_s, u"8.jpg"_s});
    host.answer = BatchAnswer::NoToAll;
    const BatchReport skipped = Rename({u"5.jpg"_s, u"6.jpg"_s, u"7.jpg"_s}, Template(u"#"_s, 6));
    EXPECT_EQ(skipped.Count(BatchLogLine::Result::Skipped), 3);
    EXPECT_EQ(Found()[u"5.jpg"_s], u"5.jpg");
    EXPECT_EQ(host.asked, 1);
}

TEST_F(BatchRenameTest, WhatCannotBeANameIsNamedInTheLog)
{
    Make({u"a.jpg"_s, u"b.jpg"_s});
    Params params;
    params.rules = {{Params::TemplateRule()}, {Params::SearchReplaceRule{u"a"_s, u"x:y"_s}},
        {Params::SearchReplaceRule{u"b.jpg"_s, u"b.png"_s, false, true}}};
    params.warnExtensionChanges = Params::ResolveType::Skip;
    const BatchReport report = Rename({u"a.jpg"_s, u"b.jpg"_s}, params);
    ASSERT_EQ(report.log.size(), 2);
    EXPECT_EQ(report.log[0].result, BatchLogLine::Result::Failed);
    EXPECT_EQ(report.log[1].result, BatchLogLine::Result::Skipped);
    EXPECT_EQ(Found(), (Names{{u"a.jpg"_s, u"a.jpg"_s}, {u"b.jpg"_s, u"b.jpg"_s}}));
}

TEST_F(BatchRenameTest, ASharedSidecarIsCopiedWhenItsPicturesPart)
{
    Make({u"x.CRW"_s, u"x.dng"_s, u"x.xmp"_s});
    EXPECT_FALSE(Rename({u"x.CRW"_s}, Template(u"y"_s)).HasProblems());
    EXPECT_EQ(Found(),
        (Names{
            {u"y.CRW"_s, u"x.CRW"_s}, {u"x.dng"_s, u"x.dng"_s}, {u"x.xmp"_s, u"x.xmp"_s}, {u"y.xmp"_s, u"x.xmp"_s}}));
}

TEST_F(BatchRenameTest, LinksFollowWhatTheyLeadTo)
{
    Make({u"in/1.jpg"_s, u"in/2.jpg"_s, u"in/deep/3.jpg"_s});
    const auto at = [this](const QString& name) { return folder.filePath(name); };
    ASSERT_TRUE(orv::CreateLink(u"1.jpg"_s, at(u"in/beside"_s)) && orv::CreateLink(at(u"in/2.jpg"_s), at(u"in/whole"_s))
        && orv::CreateLink(u"deep/3.jpg"_s, at(u"in/below"_s)) && orv::CreateLink(u"in/1.jpg"_s, at(u"above"_s))
        && orv::CreateLink(u"nowhere"_s, at(u"in/broken"_s)));
    // The two pictures exchange their names, then both folders get new ones.
    EXPECT_TRUE(
        CRenameRun(data).Run(MakeRenamePlan({{Step(u"in/1.jpg"_s, u"in/2.jpg"_s), Step(u"in/2.jpg"_s, u"in/1.jpg"_s)},
            {}, {Step(u"in"_s, u"new"_s), Step(u"in/deep"_s, u"in/deeper"_s)}})));
    const auto read = [&](const QString& name) { return orv::ReadWholeFile(at(name)).value_or("broken"); };
    EXPECT_EQ(read(u"new/beside"_s), "in/1.jpg");
    EXPECT_EQ(read(u"new/whole"_s), "in/2.jpg");
    EXPECT_EQ(read(u"new/below"_s), "in/deep/3.jpg");
    EXPECT_EQ(read(u"above"_s), "in/1.jpg");
    EXPECT_EQ(QFile::symLinkTarget(at(u"new/broken"_s)), at(u"new/nowhere"_s));
}

TEST_F(BatchRenameTest, FavouritesAndSavedSearchesFollowFoldersThatExchangeTheirNames)
{
    Make({u"a/1.jpg"_s, u"b/2.jpg"_s});
    const QString a = folder.filePath(u"a"_s), b = folder.filePath(u"b"_s),
                  favourites = orv::LocalDataPath(u"Orv Systems/Favorites/"_s);
    for (const QString& one : {a, b})
        ASSERT_TRUE(CFavoritesTree::AddFavorite(*data.GetEntryForPath(one)));
    const QString picture = CFavoritesTree::MakeGroup(u"Best"_s).value_or(QString()) + u"/1.jpg"_s;
    ASSERT_TRUE(orv::CreateLink(a + u"/1.jpg"_s, picture));
    ASSERT_TRUE(SaveSavedSearch(u"Sea"_s, {.isLimited = true, .folders = {a + u"/deep"_s, b}}, nullptr));
    EXPECT_TRUE(CRenameRun(data).Run(MakeRenamePlan({{}, {}, {Step(u"a"_s, u"b"_s), Step(u"b"_s, u"a"_s)}})));
    EXPECT_EQ(orv::ReadWholeFile(favourites + u"b/1.jpg"_s).value_or("none"), "a/1.jpg");
    EXPECT_EQ(orv::ReadWholeFile(favourites + u"a/2.jpg"_s).value_or("none"), "b/2.jpg");
    EXPECT_EQ(orv::ReadWholeFile(picture).value_or("none"), "a/1.jpg");
    EXPECT_EQ(LoadSavedSearch(u"Sea"_s, nullptr)->folders, QStringList({b + u"/deep"_s, a}));
}

// A plan with a chain, two rings, a copy and folders, stopped after each of its steps.
TEST_F(BatchRenameTest, AKilledRunIsFinishedAndACancelledOneTakenBack)
{
    const QStringList names{u"a/1.jpg"_s, u"a/2.jpg"_s, u"a/3.jpg"_s, u"a/p.jpg"_s, u"a/q.jpg"_s, u"a/u.jpg"_s,
        u"a/v.jpg"_s, u"a/w.jpg"_s, u"b/1.jpg"_s};
    const RenameMoves moves{
        {Step(u"a/1.jpg"_s, u"a/2.jpg"_s), Step(u"a/2.jpg"_s, u"a/3.jpg"_s), Step(u"a/3.jpg"_s, u"a/4.jpg"_s),
            Step(u"a/p.jpg"_s, u"a/q.jpg"_s), Step(u"a/q.jpg"_s, u"a/p.jpg"_s), Step(u"a/u.jpg"_s, u"a/v.jpg"_s),
            Step(u"a/v.jpg"_s, u"a/w.jpg"_s), Step(u"a/w.jpg"_s, u"a/u.jpg"_s)},
        {Step(u"a/4.jpg"_s, u"a/copy.jpg"_s)}, {Step(u"a"_s, u"b"_s), Step(u"b"_s, u"c"_s)}};
    const Names expected{{u"b/2.jpg"_s, u"a/1.jpg"_s}, {u"b/3.jpg"_s, u"a/2.jpg"_s}, {u"b/4.jpg"_s, u"a/3.jpg"_s},
        {u"b/copy.jpg"_s, u"a/3.jpg"_s}, {u"b/q.jpg"_s, u"a/p.jpg"_s}, {u"b/p.jpg"_s, u"a/q.jpg"_s},
        {u"b/v.jpg"_s, u"a/u.jpg"_s}, {u"b/w.jpg"_s, u"a/v.jpg"_s}, {u"b/u.jpg"_s, u"a/w.jpg"_s},
        {u"c/1.jpg"_s, u"b/1.jpg"_s}};
    Make(names);
    const Names before = Found();
    const RenamePlan plan = MakeRenamePlan(moves);
    ASSERT_EQ(plan.CountSteps(), 13);

    struct Killed { };
    for (int stop = 0; stop < plan.CountSteps(); ++stop) {
        // Cancelled: all is as it was.
        EXPECT_EQ(CRenameRun(data).Run(plan, [&](int done) { return done < stop; }).error().code, ECANCELED);
        ASSERT_EQ(Found(), before) << stop;
        EXPECT_FALSE(CRenameRun(data).HasUnfinished());

        // Killed: the next start finishes it.
        const auto kill = [&](int done) { return done < stop ? true : throw Killed(); };
        EXPECT_THROW(static_cast<void>(CRenameRun(data).Run(plan, kill)), Killed);
        const auto resumed = CRenameRun(data).Resume();
        ASSERT_TRUE(resumed && resumed->leftOut.isEmpty()) << stop;
        ASSERT_EQ(Found(), expected) << stop;
        EXPECT_FALSE(CRenameRun(data).HasUnfinished());
        ASSERT_TRUE(QDir(folder.path()).removeRecursively());
        Make(names);
    }
}

TEST_F(BatchRenameTest, WhatIsCutOffBeforeItHasAllNamesIsNamedAsUndone)
{
    Make({u"1.jpg"_s});
    host.cancelsAt = 0;
    EXPECT_TRUE(Rename({u"1.jpg"_s}, Template(u"x#"_s)).wasCancelled);
    EXPECT_FALSE(host.isNoted);
}

TEST_F(BatchRenameTest, WhatTheSessionsEndCutsOffIsFinishedAndNotNamedAsUndone)
{
    const QStringList names{u"1.jpg"_s, u"2.jpg"_s};
    Make(names);
    bool hasEnded = false;
    host.cancelsAt = 1;
    host.onCancel = [&] {
        QDialog window; // that shows how far it is
        QTimer::singleShot(0, [&] { DismissDialogsThen([&] { hasEnded = true; }); });
        window.exec();
    };
    EXPECT_TRUE(Rename(names, Template(u"x#"_s)).wasCancelled);
    EXPECT_TRUE(host.isNoted);
    ASSERT_TRUE(QTest::qWaitFor([&] { return hasEnded; }));
    EXPECT_TRUE(CRenameRun(data).Resume());
    EXPECT_EQ(Found(), (Names{{u"x1.jpg"_s, u"1.jpg"_s}, {u"x2.jpg"_s, u"2.jpg"_s}}));
}

TEST_F(BatchRenameTest, ARunWithoutACatalogIsFinishedAlsoWhenThereIsOneAgain)
{
    Make({u"1.jpg"_s});
    CDataManager without{{}};
    struct Killed { };
    const RenamePlan plan = MakeRenamePlan({{Step(u"1.jpg"_s, u"x1.jpg"_s)}, {}, {}});
    EXPECT_THROW(static_cast<void>(CRenameRun(without).Run(plan, [](int) -> bool { throw Killed(); })), Killed);
    EXPECT_TRUE(CRenameRun(data).Resume());
    EXPECT_EQ(Found(), (Names{{u"x1.jpg"_s, u"1.jpg"_s}}));
}

TEST_F(BatchRenameTest, ARunWaitsUntilItsFolderCanBeWritten)
{
    Make({u"in/1.jpg"_s, u"in/1.jpg.xmp"_s});
    struct Killed { };
    const auto kill = [](int done) { return done < 1 ? true : throw Killed(); };
    const RenamePlan plan
        = MakeRenamePlan({{Step(u"in/1.jpg"_s, u"in/x1.jpg"_s), Step(u"in/1.jpg.xmp"_s, u"in/x1.jpg.xmp"_s)}, {}, {}});
    EXPECT_THROW(static_cast<void>(CRenameRun(data).Run(plan, kill)), Killed);
    ASSERT_TRUE(QDir(folder.path()).rename(u"in"_s, u"away"_s));
    Make({u"in"_s}); // nobody can write into this one, whatever the rights
    EXPECT_FALSE(CRenameRun(data).Resume());
    ASSERT_TRUE(QFile::remove(folder.filePath(u"in"_s)) && QDir(folder.path()).rename(u"away"_s, u"in"_s));
    EXPECT_TRUE(CRenameRun(data).Resume());
    EXPECT_EQ(Found(), (Names{{u"in/x1.jpg"_s, u"in/1.jpg"_s}, {u"in/x1.jpg.xmp"_s, u"in/1.jpg.xmp"_s}}));
}

// Others have taken two of the old names, and the second one isn't given back.
TEST_F(BatchRenameTest, OneFileThatCannotGoBackHoldsUpNoOther)
{
    Make({u"1.jpg"_s, u"2.jpg"_s, u"3.jpg"_s, u"4.jpg"_s});
    RenameMoves moves;
    for (const int n : {1, 2, 3, 4})
        moves.files.push_back(Step(u"%1.jpg"_s.arg(n), u"x%1.jpg"_s.arg(n)));
    const auto cancel = [&](int done) {
        if (done == 3)
            Make({u"3.jpg"_s});
        return done < 3;
    };
    ASSERT_FALSE(CRenameRun(data).Run(MakeRenamePlan(moves), cancel));
    ASSERT_TRUE(QFile::remove(folder.filePath(u"3.jpg"_s)));
    Make({u"2.jpg"_s});
    const auto resumed = CRenameRun(data).Resume();
    ASSERT_TRUE(resumed && resumed->wasTakenBack);
    EXPECT_EQ(resumed->leftOut, QStringList(folder.filePath(u"x2.jpg"_s)));
    const Names expected{{u"1.jpg"_s, u"1.jpg"_s}, {u"2.jpg"_s, u"2.jpg"_s}, {u"3.jpg"_s, u"3.jpg"_s},
        {u"4.jpg"_s, u"4.jpg"_s}, {u"x2.jpg"_s, u"2.jpg"_s}};
    EXPECT_EQ(Found(), expected);
}

// Another file has an old name by then. Nothing is left for the next start, which would undo what people name since.
TEST_F(BatchRenameTest, ACancelledRunTakesBackAtOnceWhatItCan)
{
    struct Disturbed final : IBatchHost {
        void OnProgress(int done, int, const QString&) override
        {
            if (done == 3)
                disturb();
        }
        [[nodiscard]] bool IsCancelled() const override { return isCancelled; }
        std::function<void()> disturb;
        bool isCancelled = false;
    } person;
    person.disturb = [&] {
        QTest::qSleep(20); // the disk's clock is coarse
        Make({u"2.jpg"_s});
        person.isCancelled = true;
    };
    Make({u"1.jpg"_s, u"2.jpg"_s, u"3.jpg"_s, u"4.jpg"_s});
    CDirRefTable files;
    for (const int n : {1, 2, 3, 4})
        files.Add(data.GetEntryForPath(folder.filePath(u"%1.jpg"_s.arg(n))));
    const BatchReport report = CBatchFileRenameController(files, {}).Run(data, Template(u"x#"_s), person);
    EXPECT_EQ(Found(),
        (Names{{u"1.jpg"_s, u"1.jpg"_s}, {u"2.jpg"_s, u"2.jpg"_s}, {u"3.jpg"_s, u"3.jpg"_s}, {u"4.jpg"_s, u"4.jpg"_s},
            {u"x2.jpg"_s, u"2.jpg"_s}}));
    EXPECT_FALSE(CRenameRun(data).HasUnfinished());
    ASSERT_EQ(report.Count(BatchLogLine::Result::Notice), 1);
    EXPECT_EQ(report.log[1].output, folder.filePath(u"x2.jpg"_s));
}

// Others take a name while the program is dead: the new one of a picture, or the old one of a run that is taken back.
TEST_F(BatchRenameTest, APictureThatIsLeftOutKeepsWhatIsItsOwn)
{
    const QStringList files{u"1.jpg"_s, u"1.jpg.xmp"_s, u"2.jpg"_s, u"2.jpg.xmp"_s};
    RenameMoves moves;
    for (const QString& name : files)
        moves.files.push_back(Step(name, u'x' + name));
    moves.files.push_back(Step(u"[Originals]/2.jpg"_s, u"[Originals]/x2.jpg"_s));
    moves.files.push_back(Step(u"3.jpg"_s, u"x3.jpg"_s));
    const auto make = [&] { Make(files + QStringList{u"[Originals]/2.jpg"_s, u"3.jpg"_s}); };

    make();
    struct Killed { };
    const auto kill = [](int done) { return done < 2 ? true : throw Killed(); };
    EXPECT_THROW(static_cast<void>(CRenameRun(data).Run(MakeRenamePlan(moves), kill)), Killed);
    Make({u"x2.jpg"_s});
    EXPECT_EQ(CRenameRun(data).Resume().value().leftOut, QStringList(folder.filePath(u"2.jpg"_s)));
    EXPECT_EQ(Found(),
        (Names{{u"x1.jpg"_s, u"1.jpg"_s}, {u"x1.jpg.xmp"_s, u"1.jpg.xmp"_s}, {u"2.jpg"_s, u"2.jpg"_s},
            {u"2.jpg.xmp"_s, u"2.jpg.xmp"_s}, {u"[Originals]/2.jpg"_s, u"[Originals]/2.jpg"_s},
            {u"x3.jpg"_s, u"3.jpg"_s}, {u"x2.jpg"_s, u"x2.jpg"_s}}));

    ASSERT_TRUE(QDir(folder.path()).removeRecursively());
    make();
    const auto cancel = [&](int done) {
        if (done == 5)
            Make({u"2.jpg"_s}); // another file of this name
        return done < 5;
    };
    EXPECT_FALSE(CRenameRun(data).Run(MakeRenamePlan(moves), cancel));
    EXPECT_EQ(CRenameRun(data).Resume().value().leftOut, QStringList(folder.filePath(u"x2.jpg"_s)));
    EXPECT_EQ(Found(),
        (Names{{u"1.jpg"_s, u"1.jpg"_s}, {u"1.jpg.xmp"_s, u"1.jpg.xmp"_s}, {u"x2.jpg"_s, u"2.jpg"_s},
            {u"x2.jpg.xmp"_s, u"2.jpg.xmp"_s}, {u"[Originals]/x2.jpg"_s, u"[Originals]/2.jpg"_s},
            {u"3.jpg"_s, u"3.jpg"_s}, {u"2.jpg"_s, u"2.jpg"_s}}));
}

// The card is copied again while the program is dead.
TEST_F(BatchRenameTest, AnotherFileWithAnOldNameGetsNothing)
{
    Make({u"1.jpg"_s, u"1.jpg.xmp"_s});
    struct Killed { };
    const auto kill = [](int done) { return done < 1 ? true : throw Killed(); };
    const RenamePlan plan
        = MakeRenamePlan({{Step(u"1.jpg"_s, u"x1.jpg"_s), Step(u"1.jpg.xmp"_s, u"x1.jpg.xmp"_s)}, {}, {}});
    EXPECT_THROW(static_cast<void>(CRenameRun(data).Run(plan, kill)), Killed);
    QTest::qSleep(20); // the disk's clock is coarse
    Make({u"1.jpg"_s});
    EXPECT_TRUE(CRenameRun(data).Resume().value().leftOut.isEmpty());
    EXPECT_EQ(Found(), (Names{{u"x1.jpg"_s, u"1.jpg"_s}, {u"x1.jpg.xmp"_s, u"1.jpg.xmp"_s}, {u"1.jpg"_s, u"1.jpg"_s}}));
}

// Whatever the rules are: each picture still has its own companions, and no file is lost.
TEST_F(BatchRenameTest, NoPictureIsPartedFromWhatIsItsOwn)
{
    std::mt19937 random(7);
    const auto pick = [&](const QStringList& from) { return from[qsizetype(random() % size_t(from.size()))]; };
    const auto read = [](const QString& path) { return QString::fromUtf8(*orv::ReadWholeFile(path)); };
    const auto belongings = [&] { // by what the pictures say
        std::map<QString, std::set<QString>> found;
        for (const auto& [name, contents] : Found())
            if (!name.contains(u'[') && !name.endsWith(u".xmp"))
                for (const RelatedPath& file : FindRelatedPaths(folder.filePath(name)))
                    found[contents].insert(read(file.path));
        return found;
    };
    for (int round = 0; round < 150; ++round) {
        QStringList pictures, files;
        for (int i = 0; i < 12; ++i) {
            const QString base = pick({u"1"_s, u"2"_s, u"3"_s, u"4"_s, u"x"_s, u"x_1"_s}),
                          name = base + pick({u".jpg"_s, u".CR2"_s, u".dng"_s, u".png"_s});
            if (pictures.contains(name))
                continue;
            pictures << name;
            if (random() % 2)
                files << u"[Originals]/"_s + name;
            if (random() % 3 == 0)
                files << name + u".xmp"_s;
            else if (random() % 2 && (name.endsWith(u"CR2") || name.endsWith(u"dng"))
                && !files.contains(base + u".xmp"_s))
                files << base + u".xmp"_s;
        }
        Make(pictures + files);
        const auto before = belongings();
        Params params = Template(pick({u"#"_s, u"x"_s, u"*"_s, u"x_#"_s, u"*_1"_s, u"3"_s}), int(random() % 4));
        const QString sought = pick({u"2"_s, u"jpg"_s, u"x_"_s});
        params.rules.push_back(
            {Params::SearchReplaceRule{sought, pick({u"1"_s, u"png"_s, {}}), true, sought == u"jpg"}});
        params.resolveNamingConflicts = Params::ResolveType(1 + random() % 2);
        params.warnExtensionChanges = Params::ResolveType(1 + random() % 2);
        QStringList chosen = pictures;
        chosen.removeIf([&](const QString&) { return random() % 4 == 0; });
        std::ranges::shuffle(chosen, random);

        const BatchReport report = Rename(chosen, params);
        EXPECT_TRUE(report.stoppedBy.isEmpty()) << qPrintable(report.stoppedBy);
        ASSERT_EQ(belongings(), before) << "round " << round;
        QStringList contents;
        for (const auto& [name, content] : Found())
            contents << content;
        for (const QString& name : pictures + files)
            ASSERT_TRUE(contents.contains(name)) << "round " << round << ": " << qPrintable(name);
        for (const BatchLogLine& line : report.log)
            if (!line.output.isEmpty())
                ASSERT_EQ(folder.filePath(read(line.output)), line.source);
        ASSERT_TRUE(QDir(folder.path()).removeRecursively());
    }
}
