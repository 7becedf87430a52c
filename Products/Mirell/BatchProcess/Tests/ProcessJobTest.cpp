#include "Products/Mirell/BatchProcess/Run/ProcessJob.h"

#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/Image.h"
#include "Products/Mirell/Batch/Pipeline/RunBatch.h"
#include "Products/Mirell/BatchProcess/Operations/Overlays.h"
#include "Products/Mirell/BatchProcess/Profile/OutputSettings.h"

using namespace orv;

namespace {

class ProcessJobTest
    : public CatalogTest
    , public IBatchHost {
protected:
    ProcessJobTest()
    {
        for (int i = 0; i < 3; ++i)
            WritePicture(s_names[i], 300 + i);
        Open();
        for (const char* name : s_names)
            files.Add(Entry(name));
    }
    BatchReport Run(int threads = 0)
    {
        Result<BatchJob> job = MakeProcessJob(profile, files);
        if (!job)
            return {.stoppedBy = QString::fromStdString(job.error().message)};
        job->threads = threads;
        return RunBatch(*data, *job, *this);
    }
    std::optional<ExistingFileAnswer> AskAboutExisting(const QString& /*path*/) override
    {
        ++questions;
        return ExistingFileAnswer{OWM_RENAME, true};
    }
    void SaveInto(const QString& subfolder)
    {
        profile.output.Set(OutputKey::HasSubfolder, 1.).Set(OutputKey::Subfolder, subfolder);
    }

    static constexpr const char* s_names[]{"a.jpg", "b.jpg", "c.jpg"};
    CBatchProfile profile;
    CDirRefTable files;
    int questions = 0;
};

using enum BatchOperationId;

TEST_F(ProcessJobTest, GivesEqualFilesOnOneCoreAndOnEight)
{
    for (const BatchOperationId id : {Rotate, Resize, LocalContrast, Sharpness, Noise, Vignette, Text, Watermark})
        profile[id].isActive = true;
    profile[Rotate].values.Set("@Option", 5.).Set("@Angle", 7.5);
    profile[Text].values.Set(TextOverlayKey, u"<File:Name> & co"_s);
    profile[Watermark].values.Set(WatermarkPathKey, Entry("a.jpg")->GetPath());
    for (const int threads : {1, 8}) {
        SaveInto(QString::number(threads));
        EXPECT_EQ(Run(threads).written.size(), 3);
    }
    for (const std::string name : s_names) {
        const auto one = ReadWholeFile(Entry("1/" + name)->GetPath()),
                   eight = ReadWholeFile(Entry("8/" + name)->GetPath());
        ASSERT_TRUE(one && eight);
        EXPECT_TRUE(*one == *eight) << name;
    }
}

TEST_F(ProcessJobTest, FacesStayWhereTheyAre)
{
    OrvMetadata face;
    face.Set(OwnKey::Regions, u"300,40\n0,0.45,0.25,0.1,0.25,9999,0,1,0,0,0,Anna"_s);
    ASSERT_TRUE(WriteFileMetadata(Entry("a.jpg")->GetPath(), {.own = &face}));
    for (const BatchOperationId id : {Rotate, Crop, Resize})
        profile[id].isActive = true;
    profile[Rotate].values.Set("@Option", 4.).Set("@Angle", 90.); // then its square is cropped, and gets bars
    profile[Resize]
        .values.Set("@type", 3.)
        .Set(".PixelDimensions@width", 80.)
        .Set(".PixelDimensions@height", 40.)
        .Set("@aspect-handling", 16.);
    const BatchReport report = Run();
    ASSERT_EQ(report.written.size(), 3);
    EXPECT_EQ(Image(report.written[0]).GetProgramMetadata().FindItem(OwnKey::Regions)->GetText(),
        u"80,40\n0,0.5,0.125,0.125,0.75,9999,0,1,0,0,0,Anna");
}

TEST_F(ProcessJobTest, NamesFilesByTheTemplate)
{
    SaveInto(u"Small"_s);
    profile.output.Set(OutputKey::Naming, double(BatchNaming::FromTemplate))
        .Set(OutputKey::Template, u"Day 1.5 ##"_s)
        .Set(OutputKey::FirstNumber, 9.)
        .Set(OutputKey::Format, u"PNG"_s);
    profile[Resize] = {true, profile[Resize].values.Set("@type", 3.).Set(".PixelDimensions@width", 60.)};
    const QStringList written = Run().written;
    ASSERT_EQ(written.size(), 3);
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(written[i], Entry("Small")->GetPath() + u"/Day 1.5 %1.png"_s.arg(9 + i, 2, 10, QChar(u'0')));
        EXPECT_EQ(QImage(written[i]).size(), QSize(60, 8));
    }
}

TEST_F(ProcessJobTest, TakesSpokenNotesAlongAndAsksOnceWhatBecomesOfExistingFiles)
{
    ASSERT_TRUE(ReplaceFile(Entry("a.wav")->GetPath(), "hello"));
    const auto note = [this](const char* name) { return ReadWholeFile(Entry(name)->GetPath()).value_or("none"); };
    EXPECT_EQ(Run().written.size(), 3);
    EXPECT_EQ(questions, 1);
    EXPECT_EQ(note("a_2.wav"), "hello");
    profile.output.Set(OutputKey::Metadata, double(MetadataFlag));
    SaveInto(u"Silent"_s);
    EXPECT_EQ(Run().written.size(), 3);
    EXPECT_EQ(note("Silent/a.wav"), "none");
}

TEST_F(ProcessJobTest, DoesNotBeginWithoutItsWatermark)
{
    profile[Watermark] = {true, profile[Watermark].values.Set(WatermarkPathKey, u"/nowhere/gone.png"_s)};
    EXPECT_TRUE(Run().stoppedBy.contains(u"gone.png"_s));
}

} // namespace
