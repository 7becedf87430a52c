#include "Common/RImage/WriteMetadata.h"
#include "Common/Utils/QtValues.h"
#include "Products/Mirell/CreationWizards/SlideShow/BuildShow.h"
#include "Products/Mirell/CreationWizards/SlideShow/SlideSounds.h"
#include "Products/Mirell/SlideShow/Engine/CSlideShowPackage.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <QProcess>

using namespace Qt::StringLiterals;

namespace {

class Show : public testing::Test {
protected:
    CGaldenoFile Slide(const QString& name)
    {
        return {.entry = m_window.m_dataManager.GetEntryForPath(m_pictures.Path(name))};
    }
    QString MakeSound(const QString& name, const QString& seconds) const
    {
        const QString path = m_pictures.Path(name);
        EXPECT_EQ(
            QProcess::execute(u"ffmpeg"_s,
                {u"-v"_s, u"quiet"_s, u"-f"_s, u"lavfi"_s, u"-i"_s, u"sine=frequency=440:duration="_s + seconds, path}),
            0);
        return path;
    }

    TestPictures m_pictures;
    TestWindow m_window;
};

TEST_F(Show, ProjectsKeepWhatWasChosenAndCountWhatHasGone)
{
    const QString path = m_pictures.Path(u"Trip & more.asw"_s), sound = MakeSound(u"a 'b'.wav"_s, u"1"_s);
    ShowProject project;
    project.options.kind = ShowKind::ScreenSaver;
    project.options.delay = 7;
    project.options.background = orv::ToColorRef(Qt::red);
    project.options.headerText = u"<Image:Caption> & Ярослав"_s;
    project.options.headerFont = orv::FontRecord::Of(QFont(u"Inter"_s, 30));
    project.options.audioFiles = {sound, u"/no/such/song.mp3"_s};
    project.slides = {Slide(u"red.jpg"_s), Slide(u"blue.jpg"_s), Slide(u"green.jpg"_s)};
    project.slides[1].caption = u"5 < 6"_s;
    project.slides[1].audio = SlideAudio::File;
    project.slides[1].audioFile = sound;
    project.slides[1].slideMs = 5000;
    project.slides[2].transition = SlideRecord::AnyTransition;
    project.slides[2].transitionName = u"Random"_s;
    ASSERT_TRUE(SaveShowProject(path, project));

    const auto load = [&] { return LoadShowProject(path, {}, m_window.m_dataManager); };
    const auto same = load();
    ASSERT_TRUE(same);
    EXPECT_EQ(same->missing, 0);
    EXPECT_TRUE(same->project.options == project.options);
    ASSERT_EQ(same->project.slides.size(), 3U);
    EXPECT_EQ(same->project.slides[1].caption, u"5 < 6"_s);
    EXPECT_EQ(same->project.slides[1].audioFile, sound);
    EXPECT_EQ(same->project.slides[1].slideMs, 5000);
    EXPECT_EQ(same->project.slides[2].transition, SlideRecord::AnyTransition);

    QFile::remove(sound);
    QFile::remove(m_pictures.Path(u"green.jpg"_s));
    const auto less = load();
    ASSERT_TRUE(less);
    EXPECT_EQ(less->missing, 2);
    EXPECT_EQ(less->project.slides.size(), 2U);

    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    const QByteArray text = file.readAll();
    for (const QByteArray& bad : {QByteArray(), text.left(200), QByteArray(text).replace("1.0.0", "2.0.0")}) {
        file.resize(0);
        file.seek(0);
        file.write(bad);
        file.flush();
        EXPECT_FALSE(load());
    }
}

TEST_F(Show, MusicIsOneFileThatFadesWhereItIsCut)
{
    const QString one = MakeSound(u"1.wav"_s, u"2"_s), two = MakeSound(u"2.mp3"_s, u"3"_s),
                  target = m_pictures.Path(u"all.wma"_s);
    const std::vector<int> lengths = GetSoundDurations({one, m_pictures.Path(u"red.jpg"_s), two});
    EXPECT_EQ(lengths[0], 2000);
    EXPECT_EQ(lengths[1], -1);
    EXPECT_NEAR(lengths[2], 3000, 100);
    double last = 0;
    const auto tell = [&last](double part) { return last = part, true; };
    ASSERT_TRUE(MixSounds({.files = {one, two}}, target, tell));
    EXPECT_EQ(last, 1);
    EXPECT_NEAR(GetSoundDurations({target})[0], 6000, 200); // with half a second behind each
    ASSERT_TRUE(MixSounds({.files = {one, two}, .endMs = 3000, .fades = true}, target, tell));
    EXPECT_NEAR(GetSoundDurations({target})[0], 4000, 200);
    EXPECT_FALSE(MixSounds({.files = {one}}, target, [](double) { return false; }));
    EXPECT_FALSE(QFile::exists(target));
    EXPECT_FALSE(MixSounds({.files = {one, m_pictures.Path(u"red.jpg"_s)}}, target, tell));
    EXPECT_FALSE(QFile::exists(target));
}

TEST_F(Show, IsAProgramWithEverythingBehindIt)
{
    ShowOrder order{.output = m_pictures.Path(u"100% “mine” #1.run"_s)};
    CGaldenoOptions& options = order.project.options;
    options.useHeader = 1;
    options.headerText = u"Summer"_s;
    options.audioFiles = {MakeSound(u"song.wav"_s, u"20"_s)};
    options.audioMode = 2; // the slides keep time with it
    order.project.slides = {Slide(u"red.jpg"_s), Slide(u"blue.jpg"_s), Slide(u"green.jpg"_s), Slide(u"gone.jpg"_s)};
    const QString note = MakeSound(u"note.wav"_s, u"1"_s);
    for (int i : {1, 2}) {
        order.project.slides[size_t(i)].audio = SlideAudio::File;
        order.project.slides[size_t(i)].audioFile = note;
    }
    order.project.slides[0].audio = SlideAudio::File;
    order.project.slides[0].audioFile = m_pictures.Path(u"red.jpg"_s); // no sound
    order.project.slides[0].caption = u"Red"_s;

    const auto built = BuildStandAlone(order, {[](int, double) { return true; }, [] { return true; }});
    ASSERT_TRUE(built) << built.error().message;
    EXPECT_EQ(built->missingPictures.size(), 1);
    EXPECT_EQ(built->missingSounds, QStringList(m_pictures.Path(u"red.jpg"_s)));
    EXPECT_TRUE(QFileInfo(order.output).isExecutable());

    CSlideShowPackage package;
    ASSERT_TRUE(package.Open(order.output, CSlideShowPackage::Mode::Read));
    QStringList blocks;
    for (const auto& entry : package.GetEntries())
        if (const auto slide = SlideRecord::FromBytes(entry.name)) {
            blocks.append(u"%1|%2|%3"_s.arg(slide->header, slide->caption).arg(slide->slideMs));
            EXPECT_FALSE(QImage::fromData(package.Read(entry).value_or(QByteArray())).isNull());
        } else
            blocks.append(QString::fromUtf8(entry.name.chopped(1)));
    EXPECT_EQ(blocks,
        QStringList({u"Global Properties"_s, u"song.wav.wma"_s, u"Summer|Red|5917"_s, u"Audio"_s, u"Summer||5917"_s,
            u"Audio"_s, u"AudioData"_s, u"note.wav_1_0.wma"_s, u"Summer||5917"_s, u"Audio"_s, u"AudioData"_s}));
}

TEST_F(Show, NamesThePictureWhoseNoteCantBeHeard)
{
    ShowOrder order{.output = m_pictures.Path(u"show"_s)};
    order.project.slides = {Slide(u"red.jpg"_s), Slide(u"blue.jpg"_s)};
    for (CGaldenoFile& slide : order.project.slides)
        slide.audio = SlideAudio::OfPicture;
    const CMetadataList::Item damaged = std::make_shared<CMetadataItem>(MetadataKind::Audio, "no sound"_ba);
    ASSERT_EQ(orv::WriteMetadataItem(m_pictures.Path(u"red.jpg"_s), damaged), orv::MetadataWriteResult::Written);
    const auto built = BuildStandAlone(order, {[](int, double) { return true; }, [] { return true; }});
    ASSERT_TRUE(built) << built.error().message;
    EXPECT_EQ(built->missingSounds, QStringList(m_pictures.Path(u"red.jpg"_s)));
}

TEST_F(Show, AFailedBuildLeavesTheFormerFile)
{
    QFile former(m_pictures.Path(u"show.run"_s));
    ASSERT_TRUE(former.open(QFile::WriteOnly) && former.write("former") == 6);
    former.close();
    ShowOrder order{.output = m_pictures.Path(u"show.run"_s)};
    order.project.slides = {Slide(u"red.jpg"_s), Slide(u"blue.jpg"_s)};
    const int files = int(QDir(m_pictures.Path()).entryList(QDir::Files | QDir::Hidden).size());
    for (const int stopsAt : {int(ShowPictures), int(ShowFile)}) {
        const auto built
            = BuildStandAlone(order, {[stopsAt](int step, double) { return step != stopsAt; }, [] { return true; }});
        ASSERT_FALSE(built);
        EXPECT_EQ(built.error().code, ECANCELED);
    }
    order.project.slides.resize(1);
    EXPECT_FALSE(BuildStandAlone(order, {[](int, double) { return true; }, [] { return true; }}));
    EXPECT_EQ(QFileInfo(former).size(), 6);
    EXPECT_EQ(QDir(m_pictures.Path()).entryList(QDir::Files | QDir::Hidden).size(), files);
}

} // namespace
