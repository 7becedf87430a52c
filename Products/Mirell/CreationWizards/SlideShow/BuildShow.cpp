#include "Products/Mirell/CreationWizards/SlideShow/BuildShow.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Platform/CTemporaryFolder.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Machine.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/RImage/Image.h"
#include "Common/ThemeLib/Wizard/CPathAnalyzer.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CreationWizards/Frame/CUnfinishedFiles.h"
#include "Products/Mirell/CreationWizards/Frame/PageFiles.h"
#include "Products/Mirell/CreationWizards/SlideShow/SlideSounds.h"
#include "Products/Mirell/CreationWizards/SlideShow/TextLook.h"
#include "Products/Mirell/CreationWizards/Swf/FlashSlideShow.h"
#include "Products/Mirell/SlideShow/Engine/CSlideShowPackage.h"
#include "Products/Mirell/SlideShow/FileSlides.h"

#include <sys/stat.h>

#include <atomic>
#include <numeric>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int MusicTransitionMs = 750, ShortestMs = 1250; // of slides that keep time with the music
constexpr int ShortestInMovieMs = 1000;                   // only whole seconds count there

QString GetPlayerPath()
{
    return PathCombine(GetProgramFolder(), u"orv-show"_s);
}

Result<> Cancelled()
{
    return Failure("cancelled", ECANCELED);
}

// A sound of the show, made while others are made.
struct SoundJob {
    SoundMix mix;
    QString target;
    QString source; // the picture that was spoken about; else the files themselves are named when it can't be made
    bool isMade = false;
};

class CShowBuild {
public:
    CShowBuild(const ShowOrder& order, const ShowBuildHost& host)
        : m_options(order.project.options)
        , m_slides(order.project.slides)
        , m_output(order.output)
        , m_host(host)
        , m_place(order.output)
    {
    }

    Result<BuiltShow> Run()
    {
        if (!FileExists(GetPlayerPath()))
            return Failure(Str(1087, "The slide show couldn't be created").toStdString());
        for (const auto step :
            {&CShowBuild::MakePictures, &CShowBuild::FitToMusic, &CShowBuild::MakeSounds, &CShowBuild::WriteFile})
            if (const Result<> done = (this->*step)(); !done)
                return tl::unexpected(done.error());
        return m_built;
    }

private:
    [[nodiscard]] bool IsManual() const { return !m_options.autoAdvance && m_options.kind != ShowKind::ScreenSaver; }
    [[nodiscard]] ShowMusic GetMusic() const
    {
        return IsManual() || m_options.audioFiles.isEmpty() ? ShowMusic::None
                                                            : ShowMusic(std::clamp(m_options.audioMode, 0, 3) + 1);
    }
    [[nodiscard]] Result<> Explain(const Error& error) const
    {
        return Failure(m_place.Explain(error).toStdString(), error.code);
    }

    // What can't be opened is left out. The others have to be whole.
    Result<> MakePictures()
    {
        std::erase_if(m_slides, [this](const CGaldenoFile& slide) {
            const std::shared_ptr<Image> image = slide.entry->IsImage() ? slide.entry->GetImage() : nullptr;
            const bool isReadable = image && image->CanOpen();
            if (!isReadable)
                m_built.missingPictures.append(ToDisplayName(slide.entry->GetPath()));
            return !isReadable;
        });
        CDirRefTable pictures;
        for (const CGaldenoFile& slide : m_slides)
            pictures.Add(slide.entry);
        const auto& [width, height] = CGaldenoOptions::Sizes[size_t(std::clamp(m_options.outputSize, 0, 5))];
        Result<std::vector<PageFile>> pages
            = MakePageFiles({.folder = m_folder,
                                .pictures = pictures,
                                .box = {width, height},
                                .jpegOptions = LoadEncoderOptions({}, u"ExportEncodeSettings"_s, FormatId("JPG"))},
                [this](int done, int total) { return m_host.onProgress(ShowPictures, double(done) / total); });
        if (!pages)
            return tl::unexpected(pages.error());
        m_pages = std::move(*pages);
        return m_pages.size() < 2 ? Failure(Str(1502, "A slide show needs at least two pictures.").toStdString())
                                  : Result<>();
    }

    Result<> FitToMusic()
    {
        if (GetMusic() != ShowMusic::SlidesFitMusic)
            return {};
        int all = 0;
        for (const int length : GetSoundDurations(m_options.audioFiles))
            all += std::max(length, 0);
        if (all == 0) // none can be played, as is told at the end
            return {};
        int slideMs = int(std::lround(double(all) / double(m_pages.size()))) - MusicTransitionMs;
        if (slideMs <= 0) {
            if (!m_host.acceptsShortMusic())
                return Cancelled();
            slideMs = ShortestMs;
        }
        for (CGaldenoFile& slide : m_slides) {
            slide.slideMs = slideMs;
            slide.transitionMs = MusicTransitionMs;
        }
        return {};
    }

    // ---- Sounds

    size_t AddJob(SoundMix mix, const QString& source = {})
    {
        m_jobs.push_back({std::move(mix), u"%1/%2.wma"_s.arg(m_folder.GetPath()).arg(m_jobs.size()), source});
        return m_jobs.size() - 1;
    }

    // Into the picture, or beside it.
    std::optional<size_t> AddRecording(const CGaldenoFile& slide)
    {
        const QString picture = slide.entry->GetPath();
        const std::shared_ptr<Image> image = slide.entry->GetImage();
        const auto file = image ? GetAudioFile(*image, picture) : nullptr;
        if (!file) {
            if (image && image->HasAudio())
                m_built.missingSounds.append(ToDisplayName(picture));
            return {};
        }
        m_recordings.push_back(file);
        return AddJob({.files = {*file}, .endMs = IsManual() ? -1 : slide.slideMs}, picture);
    }

    Result<> MakeSounds()
    {
        std::optional<size_t> music;
        if (const ShowMusic kind = GetMusic(); kind != ShowMusic::None) {
            int end = -1;
            if (kind == ShowMusic::CutToShow)
                end = std::accumulate(m_pages.begin(), m_pages.end(), 0, [this](int sum, const PageFile& page) {
                    const CGaldenoFile& slide = m_slides[size_t(page.picture)];
                    return sum + slide.slideMs + slide.transitionMs;
                });
            music = AddJob({.files = m_options.audioFiles, .endMs = end, .fades = true});
        }
        m_sounds.resize(m_slides.size());
        for (size_t i = 0; i < m_slides.size(); ++i) {
            const CGaldenoFile& slide = m_slides[i];
            if (slide.audio == SlideAudio::OfPicture)
                m_sounds[i] = AddRecording(slide);
            else if (slide.audio == SlideAudio::File && !slide.audioFile.isEmpty())
                m_sounds[i] = i > 0 && m_sounds[i - 1] && m_slides[i - 1].audio == SlideAudio::File
                        && m_slides[i - 1].audioFile == slide.audioFile
                    ? m_sounds[i - 1]
                    : AddJob({.files = {slide.audioFile}});
        }

        std::atomic<size_t> next = 0, done = 0;
        std::atomic<bool> goesOn = true;
        OnSeveralThreads(std::min(GetProcessorCount(), int(m_jobs.size())), [&] {
            for (size_t i = next++; i < m_jobs.size() && goesOn; i = next++) {
                SoundJob& job = m_jobs[i];
                job.isMade = MixSounds(job.mix, job.target, [&](double part) {
                    goesOn = goesOn && m_host.onProgress(ShowSounds, (double(done) + part) / double(m_jobs.size()));
                    return goesOn.load();
                });
                ++done;
            }
        });
        if (!goesOn)
            return Cancelled();
        for (const SoundJob& job : m_jobs)
            if (!job.isMade)
                for (const QString& file : job.source.isEmpty() ? job.mix.files : QStringList(job.source))
                    m_built.missingSounds.append(ToDisplayName(file));
        m_built.missingSounds.removeDuplicates();
        m_music = music;
        return {};
    }

    // ---- The file

    [[nodiscard]] QByteArray MakeProperties() const
    {
        ShowProperties show;
        SlideShowSettings& settings = show.settings;
        const bool isSaver = m_options.kind == ShowKind::ScreenSaver;
        settings.look.enlargesPictures = m_options.stretchImages;
        settings.look.background = ToQColor(m_options.background);
        settings.look.header = HeaderLook.Get(m_options);
        settings.look.footer = FooterLook.Get(m_options);
        settings.look.topText = CaptionLook.Get(m_options);
        settings.autoHide = m_options.autoHide;
        settings.repeat = m_options.repeat || isSaver;
        settings.order = SlideOrder(std::clamp(m_options.direction, 0, 2));
        settings.isManual = IsManual();
        settings.endsAtInput = isSaver;
        show.music = m_music && m_jobs[*m_music].isMade ? GetMusic() : ShowMusic::None;
        return show.ToBytes();
    }

    static QByteArray MakeFlag(bool on) { return QByteArray(1, char(on)) + QByteArray(3, '\0'); }

    Result<> AddSound(CSlideShowPackage& package, const PageFile& page)
    {
        const size_t index = size_t(page.picture);
        const std::optional<size_t> sound = m_sounds[index];
        const bool isHeard = sound && m_jobs[*sound].isMade;
        const bool isNew = isHeard && page.page == 0 && !(index > 0 && m_sounds[index - 1] == sound);
        Result<> added = package.AddData(-1, ShowBlock::Name(ShowBlock::Audio), MakeFlag(isHeard));
        if (added && isHeard)
            added = package.AddData(-1, ShowBlock::Name(ShowBlock::AudioData), MakeFlag(isNew));
        if (added && isNew) {
            const QString name = GetFileNamePart(
                m_slides[index].audioFile.isEmpty() ? m_slides[index].entry->GetPath() : m_slides[index].audioFile);
            added = package.AddFile(-1,
                ShowBlock::Name(
                    u"%1_%2_%3.wma"_s.arg(name, QString::number(index), QString::number(page.page)).toUtf8()),
                m_jobs[*sound].target);
        }
        return added;
    }

    Result<> AddPage(CSlideShowPackage& package, const PageFile& page)
    {
        const CGaldenoFile& slide = m_slides[size_t(page.picture)];
        const auto expand = [&](int isUsed, const QString& text) {
            return isUsed ? ExpandFieldPlaceholders(text, *slide.entry) : QString();
        };
        const SlideRecord record{.transition = slide.transition,
            .transitionName = slide.transitionName,
            .slideMs = slide.slideMs,
            .transitionMs = slide.transitionMs,
            .header = expand(m_options.useHeader, m_options.headerText),
            .footer = expand(m_options.useFooter, m_options.footerText),
            .caption = expand(1, slide.caption)};
        const Result<> added = package.AddFile(-1, record.ToBytes(), page.path);
        return added ? AddSound(package, page) : added;
    }

    Result<> WriteFile()
    {
        uint64_t bytes = GetFileInfo(GetPlayerPath()).value_or(FileInfo()).size;
        for (const PageFile& page : m_pages)
            bytes += GetFileInfo(page.path).value_or(FileInfo()).size;
        if (const QString problem = m_place.FindProblem(bytes); !problem.isEmpty())
            return Failure(problem.toStdString());

        CUnfinishedFiles files;
        const Result<QString> path = files.Begin(m_output);
        if (!path)
            return Explain(path.error());
        if (const Result<> copied = CopyFile(GetPlayerPath(), *path, IfThere::Replace); !copied)
            return Explain(copied.error());
        CSlideShowPackage package;
        Result<> added = package.Open(*path, CSlideShowPackage::Mode::Write);
        if (added)
            added = package.AddData(0, ShowBlock::Name(ShowBlock::Settings), MakeProperties());
        if (added && m_music && m_jobs[*m_music].isMade)
            added = package.AddFile(1, ShowBlock::Name(GetFileNamePart(m_options.audioFiles.front()).toUtf8() + ".wma"),
                m_jobs[*m_music].target);
        const CCatalogAnswers answers;
        for (size_t i = 0; added && i < m_pages.size(); ++i) {
            if (!m_host.onProgress(ShowFile, double(i) / double(m_pages.size())))
                return Cancelled();
            added = AddPage(package, m_pages[i]);
            if (!answers.AreComplete()) // the texts would lack what it says of the pictures
                return Failure(Str(169100, "The catalog can't be read at the moment.").toStdString());
        }
        if (added)
            added = package.Finish();
        if (!added)
            return added.error().code == EFBIG
                ? Failure(Str(266585, "A show can't be larger than 4 GB.").toStdString(), EFBIG)
                : Explain(added.error());
        constexpr mode_t everybodyRuns = 0755;
        if (chmod(ToFileBytes(*path).c_str(), everybodyRuns) != 0)
            return Explain({.message = "chmod", .code = errno});
        const Result<> finished = files.Finish();
        return finished ? finished : Explain(finished.error());
    }

    const CGaldenoOptions m_options;
    std::vector<CGaldenoFile> m_slides;
    const QString m_output;
    const ShowBuildHost& m_host;
    const CTemporaryFolder m_folder;
    const CPathAnalyzer m_place;

    BuiltShow m_built;
    std::vector<PageFile> m_pages;
    std::vector<SoundJob> m_jobs;
    std::vector<std::optional<size_t>> m_sounds;              // the job of each slide
    std::vector<std::shared_ptr<const QString>> m_recordings; // those taken out of pictures go with this
    std::optional<size_t> m_music;
};

} // namespace

Result<BuiltShow> BuildStandAlone(const ShowOrder& order, const ShowBuildHost& host)
{
    return CShowBuild(order, host).Run();
}

Result<BuiltShow> BuildMovie(const ShowOrder& order, const std::function<bool(int step, double part)>& progress)
{
    const CGaldenoOptions& options = order.project.options;
    FlashShowOrder movie{.output = order.output,
        .size = {options.flashWidth, options.flashHeight},
        .background = QColor::fromRgb(options.flashBackground),
        .order = options.flashDirection,
        .framesPerSecond = options.framesPerSecond,
        .stretches = options.stretch != 0,
        .repeats = options.flashRepeat != 0,
        .isManual = options.manualAdvance != 0,
        .hasButtons = options.showButtons != 0};
    for (const CGaldenoFile& slide : order.project.slides) {
        movie.pictures.Add(slide.entry);
        movie.slides.push_back({FindFlashTransition(slide.transitionName), std::max(slide.slideMs, ShortestInMovieMs),
            std::max(slide.transitionMs, ShortestInMovieMs)});
    }
    const Result<> built
        = BuildFlash(movie, [&](int step, double part) { return progress(step == FlashFile ? ShowFile : step, part); });
    return built ? Result<BuiltShow>(BuiltShow()) : tl::unexpected(built.error());
}

uint64_t EstimateShowSize(const ShowProject& project, const std::stop_token& quit)
{
    constexpr uint64_t PixelsPerByte = 6;
    const auto& [width, height] = CGaldenoOptions::Sizes[size_t(std::clamp(project.options.outputSize, 0, 5))];
    uint64_t bytes = GetFileInfo(GetPlayerPath()).value_or(FileInfo()).size;
    const auto addSound = [&bytes](int ms) { bytes += uint64_t(std::max(ms, 0)) * SoundBytesPerSecond / 1000; };
    int showMs = 0;
    for (const CGaldenoFile& slide : project.slides) {
        if (quit.stop_requested())
            return bytes;
        const int pages = slide.entry->GetPageCount(LoadMode::CatalogOrFile).value_or(1);
        QSize size(slide.entry->GetWidth(LoadMode::CatalogOrFile).value_or(0),
            slide.entry->GetHeight(LoadMode::CatalogOrFile).value_or(0));
        if (width > 0 && (size.width() > width || size.height() > height))
            size.scale(width, height, Qt::KeepAspectRatio);
        bytes += uint64_t(pages) * uint64_t(size.width()) * uint64_t(size.height()) / PixelsPerByte;
        showMs += pages * (slide.slideMs + slide.transitionMs);
        if (slide.audio == SlideAudio::File
                ? !slide.audioFile.isEmpty()
                : slide.audio == SlideAudio::OfPicture && slide.entry->HasAudio(LoadMode::CatalogOrFile))
            addSound(slide.slideMs);
    }
    int musicMs = 0;
    for (const int length : GetSoundDurations(project.options.audioFiles))
        musicMs += std::max(length, 0);
    const bool isCut = project.options.audioMode + 1 == int(ShowMusic::CutToShow);
    addSound(isCut ? std::min(musicMs, showMs) : musicMs);
    return bytes;
}
