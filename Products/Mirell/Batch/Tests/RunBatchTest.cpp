#include "Products/Mirell/Batch/Pipeline/RunBatch.h"

#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/PImage/Scaling.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/FileOperations/Unfinished/CUnfinishedChanges.h"

#include <QJsonDocument>

#include <thread>

using namespace orv;
using namespace std::chrono_literals;
using LogResult = BatchLogLine::Result;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

class RunBatchTest
    : public CatalogTest
    , public IBatchHost {
protected:
    BatchAnswer Ask(const QString&, const BatchQuestion&) override { return ++m_questions, m_answer; }
    [[nodiscard]] bool IsCancelled() const override { return m_isCancelled; }

    [[nodiscard]] CDirRefTable Entries(std::initializer_list<std::string> names) const
    {
        CDirRefTable entries;
        for (const std::string& name : names)
            entries.Add(Entry(name));
        return entries;
    }

    // Beside each picture, in another format.
    static BatchJob Convert(
        CDirRefTable pictures, uint32_t format = FormatId("JPG"), OverWriteMode existing = OWM_RENAME)
    {
        BatchJob job{.pictures = std::move(pictures), .existing = existing};
        job.plan = [format](const BatchSource& source) {
            BatchOutput output{.path = PathCombine(GetParentPath(source.path), GetBatchBaseName(source.path)) + u'.'
                    + PlugInManager::GetInstance().GetExtensionForFormat(format),
                .format = format};
            return std::vector{output};
        };
        return job;
    }

    static QStringList Names(const BatchReport& report)
    {
        QStringList names;
        for (const QString& path : report.written)
            names.append(GetFileNamePart(path));
        return names;
    }

    BatchAnswer m_answer = BatchAnswer::No;
    std::atomic<int> m_questions = 0;
    std::atomic<bool> m_isCancelled = false;
};

TEST_F(RunBatchTest, NoFileTakesTheNameOfAnother)
{
    for (const char* name : {"a.png", "a.tif", "a.jpg", "Day 1.5.png", "stays.jpg"})
        WritePicture(name);
    Open();
    const QByteArray chosen = *ReadWholeFile(Entry("a.jpg")->GetPath());
    for (const int threads : {1, 8}) {
        BatchJob job = Convert(Entries({"a.png", "a.tif", "a.jpg", "Day 1.5.png", "a.png"}));
        job.threads = threads;
        job.existing = threads == 1 ? OWM_REPLACE : OWM_RENAME;
        if (threads == 8) // what the first run wrote
            std::filesystem::remove(Pictures("Day 1.5.jpg"));
        const BatchReport report = RunBatch(*data, job, *this);
        EXPECT_EQ(report.Count(LogResult::Done), 4);
        if (threads == 1)
            EXPECT_EQ(Names(report), QStringList({u"a_2.jpg"_s, u"a_3.jpg"_s, u"a.jpg"_s, u"Day 1.5.jpg"_s}));
        else
            EXPECT_EQ(Names(report), QStringList({u"a_4.jpg"_s, u"a_5.jpg"_s, u"a_6.jpg"_s, u"Day 1.5.jpg"_s}));
    }
    for (const auto& [one, eight] : {std::pair{"a_2.jpg", "a_4.jpg"}, {"a_3.jpg", "a_5.jpg"}})
        EXPECT_EQ(*ReadWholeFile(Entry(one)->GetPath()), *ReadWholeFile(Entry(eight)->GetPath()));
    EXPECT_EQ(*ReadWholeFile(COriginalsController::GetOriginalPath(Entry("a.jpg")->GetPath())), chosen);
    EXPECT_EQ(m_questions, 0);
}

TEST_F(RunBatchTest, LetterCaseMakesNoOtherFile)
{
    WritePicture("b.png");
    WritePicture("b.JPG"); // "b.jpg" beside it would be lost on a card
    Open();
    EXPECT_EQ(Names(RunBatch(*data, Convert(Entries({"b.png"})), *this)), QStringList(u"b_2.jpg"_s));

    BatchJob job = Convert(Entries({"b.JPG", "b.png"})); // into a folder that has neither
    job.plan = [](const BatchSource& source) {
        const QString name = source.index == 0 ? u"new/b.JPG"_s : u"new/b.jpg"_s;
        return std::vector{
            BatchOutput{.path = PathCombine(GetParentPath(source.path), name), .format = FormatId("JPG")}};
    };
    EXPECT_EQ(Names(RunBatch(*data, job, *this)), QStringList({u"b.JPG"_s, u"b_2.jpg"_s}));
}

TEST_F(RunBatchTest, TwoNamesOfOneFileAreTwoPictures)
{
    std::filesystem::create_directory(Pictures("folder"));
    WritePicture("folder/a.png", 40);
    std::filesystem::create_hard_link(Pictures("folder/a.png"), Pictures("folder/b.png"));
    std::filesystem::create_directory_symlink(Pictures("folder"), Pictures("way"));
    Open();
    const CDirRefTable chosen = Entries({"folder/a.png", "folder/b.png", "way/a.png"});
    EXPECT_EQ(Names(RunBatch(*data, Convert(chosen), *this)), QStringList({u"a.jpg"_s, u"b.jpg"_s}));
    BatchJob job{.pictures = chosen};
    job.plan = [](const BatchSource& source) {
        return std::vector{BatchOutput{.path = source.path, .changesPicture = true}};
    };
    EXPECT_EQ(Names(RunBatch(*data, job, *this)), QStringList({u"a.png"_s, u"b.png"_s}));
}

TEST_F(RunBatchTest, AfterAKillTheNextStartFindsThePicturesThatAreLeft)
{
    for (const char* name : {"1.jpg", "2.jpg", "3.jpg"})
        WritePicture(name);
    Open();
    const QString path = PathCombine(data->GetCatalogPath(), u"Unfinished changes.json"_s);
    const auto find = [this] { return CUnfinishedChanges::Find(*data, [] { return false; }); };
    QJsonObject left; // by the killed program
    BatchJob job{.pictures = Entries({"1.jpg", "2.jpg", "3.jpg"}), .title = u"Resize"_s, .threads = 1};
    job.plan = [&](const BatchSource& source) {
        const auto amid = [&, index = source.index](BatchPicture&, const Progress&) {
            EXPECT_FALSE(find()) << "it still runs";
            if (index == 1)
                left = QJsonDocument::fromJson(*ReadWholeFile(path)).object();
            m_isCancelled = index == 1;
            return Result<>();
        };
        return std::vector{BatchOutput{
            .path = source.path, .changesPicture = true, .steps = {{u"Resize"_s, amid}}, .keepsTime = true}};
    };
    (void)RunBatch(*data, job, *this);
    EXPECT_FALSE(FileExists(path));

    left.remove(u"program");
    ASSERT_TRUE(ReplaceFile(path, QJsonDocument(left).toJson()));
    const auto found = find();
    ASSERT_TRUE(found);
    EXPECT_EQ(found->leftOut, QStringList({Entry("2.jpg")->GetPath(), Entry("3.jpg")->GetPath()}));
    EXPECT_FALSE(find());
}

TEST_F(RunBatchTest, ReplacingALinkLeavesThePictureThatItLeadsTo)
{
    WritePicture("a.jpg");
    std::filesystem::create_directory(Pictures("links"));
    std::filesystem::create_symlink(Pictures("a.jpg"), Pictures("links/a.jpg"));
    Open();
    const QByteArray before = *ReadWholeFile(Entry("a.jpg")->GetPath());
    BatchJob job{.pictures = Entries({"a.jpg"}), .existing = OWM_REPLACE};
    job.plan = [](const BatchSource& source) {
        return std::vector{
            BatchOutput{.path = GetParentPath(source.path) + u"/links/a.jpg"_s, .format = FormatId("JPG")}};
    };
    EXPECT_EQ(Names(RunBatch(*data, job, *this)), QStringList(u"a.jpg"_s));
    EXPECT_FALSE(std::filesystem::is_symlink(Pictures("links/a.jpg")));
    EXPECT_EQ(*ReadWholeFile(Entry("a.jpg")->GetPath()), before);
    EXPECT_FALSE(COriginalsController::HasOriginal(Entry("a.jpg")->GetPath()));
}

TEST_F(RunBatchTest, AnAnswerForAllIsAskedOnce)
{
    for (const char* name : {"a.png", "b.png", "a.jpg", "b.jpg"})
        WritePicture(name);
    Open();
    const auto run = [&](BatchAnswer answer) {
        m_answer = answer;
        return RunBatch(*data, Convert(Entries({"a.png", "b.png"}), FormatId("JPG"), OWM_ASK), *this);
    };
    EXPECT_EQ(run(BatchAnswer::NoToAll).Count(LogResult::Skipped), 2);
    EXPECT_EQ(m_questions, 1);
    ASSERT_TRUE(Entry("a.png")->SetRating(4));
    EXPECT_EQ(run(BatchAnswer::YesToAll).changes.changed.GetCount(), 2);
    EXPECT_EQ(m_questions, 2);
    EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::CatalogAgain), 4);
}

TEST_F(RunBatchTest, ACopySaysWhatTheCatalogKnowsOnlyWhenThatIsWanted)
{
    WritePicture("a.png");
    Open();
    OrvMetadata said;
    said.Set(OwnKey::Rating, 4);
    ASSERT_TRUE(WriteFileMetadata(Entry("a.png")->GetPath(), {.own = &said}));
    for (const bool isWanted : {true, false}) {
        BatchJob job{.pictures = Entries({"a.png"}), .existing = OWM_RENAME};
        job.plan = [isWanted](const BatchSource& source) {
            return std::vector{BatchOutput{.path = PathCombine(GetParentPath(source.path), u"b.jpg"_s),
                .format = FormatId("JPG"),
                .keepsCatalogData = isWanted}};
        };
        const BatchReport report = RunBatch(*data, job, *this);
        ASSERT_EQ(report.written.size(), 1);
        const auto list = ReadFileMetadata(report.written[0]);
        ASSERT_TRUE(list);
        EXPECT_EQ((*list)->GetOwn().FindItem(OwnKey::Rating) != nullptr, isWanted);
    }
}

TEST_F(RunBatchTest, FilesThatAToolWritesItselfKeepTheirDateToo)
{
    WritePicture("a.png");
    Open();
    const QString source = Entry("a.png")->GetPath();
    ASSERT_TRUE(SetModifiedTime(source, FileTime(132'000'000'000'000'000)));
    BatchJob job{.pictures = Entries({"a.png"})};
    job.plan = [](const BatchSource& picture) {
        BatchOutput output{.path = PathCombine(GetParentPath(picture.path), u"b.png"_s), .keepsTime = true};
        output.write = [](const BatchFileWork& work) { return ReplaceFile(work.target, *ReadWholeFile(work.source)); };
        return std::vector{output};
    };
    EXPECT_EQ(RunBatch(*data, job, *this).Count(LogResult::Done), 1);
    EXPECT_EQ(GetFileInfo(Entry("b.png")->GetPath())->modified, FileTime(132'000'000'000'000'000));
}

TEST_F(RunBatchTest, APictureThatIsJustRenamedIsChangedUnderItsNewName)
{
    WritePicture("a.png");
    Open();
    const DirEntryRefCountPtr picture = Entry("a.png");
    BatchJob job{.pictures = Entries({"a.png"})};
    std::optional<CPictureTurn> renaming;
    std::jthread other;
    job.plan = [&](const BatchSource& source) {
        renaming.emplace(picture);
        other = std::jthread([&] {
            std::this_thread::sleep_for(100ms); // the run waits
            std::filesystem::rename(Pictures("a.png"), Pictures("b.png"));
            data->EntryRenamed(picture, FromFileBytes(Pictures("b.png")));
            renaming.reset();
        });
        return std::vector{BatchOutput{.path = source.path, .changesPicture = true}};
    };
    EXPECT_EQ(Names(RunBatch(*data, job, *this)), QStringList(u"b.png"_s));
    EXPECT_FALSE(FileExists(FromFileBytes(Pictures("a.png"))));
    EXPECT_TRUE(COriginalsController::HasOriginal(picture->GetPath()));
}

TEST_F(RunBatchTest, APictureThatOthersHaveRenamedKeepsItsStarsWhenItIsChanged)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    std::filesystem::rename(Pictures("a.jpg"), Pictures("b.jpg"));
    BatchJob job{.pictures = Entries({"b.jpg"})};
    job.plan = [](const BatchSource& source) {
        return std::vector{BatchOutput{.path = source.path, .changesPicture = true}};
    };
    EXPECT_EQ(RunBatch(*data, job, *this).Count(LogResult::Done), 1); // before any scan
    EXPECT_EQ(Entry("b.jpg")->GetRating(LoadMode::CatalogAgain), 4);
}

TEST_F(RunBatchTest, APictureThatIsRenamedBeforeItsTurnIsReadUnderItsNewName)
{
    WritePicture("a.png");
    Open();
    const DirEntryRefCountPtr picture = Entry("a.png");
    BatchJob job{.pictures = Entries({"a.png"})};
    std::optional<CPictureTurn> renaming;
    std::jthread other;
    job.plan = [&](const BatchSource& /*source*/) {
        renaming.emplace(picture);
        std::filesystem::rename(Pictures("a.png"), Pictures("b.png"));
        other = std::jthread([&] {
            std::this_thread::sleep_for(100ms); // the run waits
            data->EntryRenamed(picture, FromFileBytes(Pictures("b.png")));
            renaming.reset();
        });
        return std::vector{BatchOutput{.path = FromFileBytes(Pictures("small.png"))}};
    };
    EXPECT_EQ(Names(RunBatch(*data, job, *this)), QStringList(u"small.png"_s));
}

TEST_F(RunBatchTest, APictureThatIsJustGettingAnotherNameIsPlannedUnderThat)
{
    WritePicture("a.png");
    Open();
    const CDirRefTable pictures = Entries({"a.png"});
    auto renaming = std::make_optional<CPictureTurn>(pictures[0]);
    std::filesystem::rename(Pictures("a.png"), Pictures("b.png"));
    const std::jthread other([&] {
        std::this_thread::sleep_for(100ms);
        data->EntryRenamed(pictures[0], FromFileBytes(Pictures("b.png")));
        renaming.reset();
    });
    EXPECT_EQ(Names(RunBatch(*data, Convert(pictures), *this)), QStringList(u"b.jpg"_s));
}

TEST_F(RunBatchTest, OnlyWhatIsWhollySafeIsRemoved)
{
    WritePicture("good.png");
    WritePicture("cut.png", 4000);
    std::filesystem::resize_file(Pictures("cut.png"), 700);
    Open();
    BatchJob job = Convert(Entries({"good.png", "cut.png", "gone.png"}), FormatId("PNG"));
    job.removesSources = true;
    job.plan = [plan = job.plan](const BatchSource& source) {
        auto outputs = plan(source);
        outputs->front().path = GetParentPath(source.path) + u"/new/"_s + GetFileNamePart(source.path);
        return outputs;
    };
    const BatchReport report = RunBatch(*data, job, *this);
    EXPECT_FALSE(FileExists(Entry("good.png")->GetPath()));
    EXPECT_TRUE(FileExists(Entry("new/good.png")->GetPath()));
    EXPECT_TRUE(FileExists(Entry("cut.png")->GetPath()));
    EXPECT_EQ(report.changes.deleted.GetCount(), 1);
    EXPECT_EQ(report.log.back().result, LogResult::Failed);
}

TEST_F(RunBatchTest, AToolMayDoWithoutOriginals)
{
    for (const bool keeps : {false, true}) {
        const std::string name = keeps ? "kept.jpg" : "fresh.jpg";
        WritePicture(name);
        Open();
        BatchJob job{.pictures = Entries({name})};
        job.plan = [keeps](const BatchSource& source) {
            return std::vector{BatchOutput{.path = source.path, .changesPicture = true, .keepsOriginal = keeps}};
        };
        const BatchReport report = RunBatch(*data, job, *this);
        ASSERT_EQ(report.written.size(), 1);
        EXPECT_EQ(COriginalsController::HasOriginal(report.written[0]), keeps);
    }
}

TEST_F(RunBatchTest, TheVersionThatALaterRunReplacesGoesToTheTrash)
{
    const QString trash = LocalDataPath(u"Trash"_s);
    std::filesystem::remove_all(ToFileBytes(trash));
    WritePicture("a.jpg", 90);
    Open();
    const QString path = Entry("a.jpg")->GetPath();
    for (const int width : {60, 30}) {
        EXPECT_FALSE(FileExists(trash + u"/files/a.jpg"_s)) << "the first one is the original";
        BatchJob job{.pictures = Entries({"a.jpg"})};
        job.plan = [width](const BatchSource& source) {
            const auto resize = [width](BatchPicture& picture, const Progress&) {
                picture.pixels = FromQImage(QImage(width, 20, QImage::Format_RGB32));
                return Result<>();
            };
            return std::vector{
                BatchOutput{.path = source.path, .changesPicture = true, .steps = {{u"Resize"_s, resize}}}};
        };
        ASSERT_EQ(RunBatch(*data, job, *this).Count(LogResult::Done), 1);
    }
    EXPECT_EQ(Image(COriginalsController::GetOriginalPath(path)).GetNativeWidth(), 90);
    EXPECT_EQ(Image(trash + u"/files/a.jpg"_s).GetNativeWidth(), 60);
    EXPECT_EQ(Image(path).GetNativeWidth(), 30);
}

TEST_F(RunBatchTest, PicturesBecomePagesOfOneFile)
{
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg"})
        WritePicture(name);
    std::filesystem::resize_file(Pictures("b.jpg"), 20);
    Open();
    BatchJob job = Convert(Entries({"a.jpg", "b.jpg", "c.jpg"}), FormatId("TIFF"));
    job.plan = [plan = job.plan](const BatchSource& source) {
        auto outputs = plan(source);
        outputs->front().joinsLast = true;
        return outputs;
    };
    const BatchReport report = RunBatch(*data, job, *this);
    EXPECT_EQ(Names(report), QStringList(u"a.tif"_s));
    EXPECT_EQ(Image(report.written.value(0)).GetPageCount(), 2);
    EXPECT_EQ(report.Count(LogResult::Failed), 1);

    // Not finished: the log has all of its pictures.
    job.plan = [this, plan = job.plan](const BatchSource& source) {
        auto outputs = plan(source);
        outputs->front().steps = {{u"Step"_s, [this, isLast = source.index == 2](BatchPicture&, const Progress&) {
                                       m_isCancelled = isLast;
                                       return Result<>();
                                   }}};
        return outputs;
    };
    EXPECT_EQ(RunBatch(*data, job, *this).log.size(), 3U);
    m_isCancelled = false;

    // None of its pages may be lost when it is changed.
    job = Convert(Entries({"a.tif"}), FormatId("TIFF"), OWM_REPLACE);
    EXPECT_EQ(RunBatch(*data, job, *this).Count(LogResult::Done), 1);
    EXPECT_EQ(Image(report.written.value(0)).GetPageCount(), 2);
    job.plan = [plan = job.plan](const BatchSource& source) {
        auto outputs = plan(source);
        outputs->front().pages = {0};
        return outputs;
    };
    EXPECT_EQ(RunBatch(*data, job, *this).Count(LogResult::Failed), 1);

    // In a format of one page the others are missing, and the log says so.
    EXPECT_EQ(RunBatch(*data, Convert(Entries({"a.tif"})), *this).log.at(0).result, LogResult::Notice);
}

TEST_F(RunBatchTest, AFailedStepWritesNothing)
{
    WritePicture("a.jpg", 3000);
    Open();
    QSize seen;
    const auto run = [&](const std::function<Result<>(BatchPicture&)>& change) {
        BatchJob job = Convert(Entries({"a.jpg"}));
        job.plan = [plan = job.plan, change](const BatchSource& source) {
            auto outputs = plan(source);
            outputs->front().steps
                = {{u"Step"_s, [change](BatchPicture& picture, const Progress&) { return change(picture); }}};
            outputs->front().firstResizesTo = [](QSize size) { return size / 10; };
            return outputs;
        };
        return RunBatch(*data, job, *this);
    };
    const BatchLogLine failed = run([](BatchPicture&) { return Failure("no"); }).log.at(0);
    EXPECT_EQ(failed.message, u"no"_s);
    EXPECT_EQ(failed.output, QString()); // there is no such file
    EXPECT_EQ(run([](BatchPicture&) { return Failure("no need", BatchSkips); }).Count(LogResult::Skipped), 1);
    EXPECT_EQ(run([&](BatchPicture& picture) {
        seen = picture.pixels->GetSize();
        m_isCancelled = true;
        return orv::Result<>();
    }).Count(LogResult::Skipped),
        1);
    EXPECT_GE(seen.width(), 420); // decoded smaller, and no smaller than wanted
    EXPECT_LT(seen.width(), 3000);
    EXPECT_FALSE(FileExists(Entry("a_2.jpg")->GetPath()));
}

} // namespace
