#include "Products/Mirell/SlideShow/CSlideSound.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"

#include <QLibrary>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr float BesidePictures = 0.5F; // the volume of what isn't the slide itself

} // namespace

CreateSlideMusic* LoadSlideMusicModule()
{
    static const auto s_create = reinterpret_cast<CreateSlideMusic*>(
        QLibrary::resolve(GetProgramFolder() + u"/PlugIns/SlideMusic.so"_s, "orv_create_slide_music"));
    return s_create;
}

QStringList ListMusic(const QString& folder)
{
    QStringList files;
    for (CFolderReader reader(folder); reader.Next();)
        if (const QString name = reader.Name();
            (GetFormatFlags(name) & FormatAudio) && !IsHiddenName(name) && reader.Kind() == FileKind::File)
            files.append(PathCombine(folder, name));
    std::ranges::sort(files, [](const QString& a, const QString& b) { return CompareNamesLogically(a, b) < 0; });
    return files;
}

std::shared_ptr<const QString> GetAudioFile(Image& image, const QString& path)
{
    if (image.HasAudio()) {
        const std::shared_ptr<const QString> file(new QString(CreateTempFileName(u"Audio"_s)), [](const QString* made) {
            (void)DeleteFile(*made);
            delete made;
        });
        return !file->isEmpty() && image.SaveAudio(*file) ? file : nullptr;
    }
    for (const QString& extension : {u"wav"_s, u"WAV"_s})
        if (const QString beside = ReplaceFileExtension(path, extension); FileExists(beside))
            return std::make_shared<const QString>(beside);
    return nullptr;
}

CSlideSound::~CSlideSound()
{
    m_port.Close();
}

std::unique_ptr<ISlideMusic> CSlideSound::MakePlayer(const SlideMusicOrder& order) const
{
    if (const auto create = LoadSlideMusicModule())
        return std::unique_ptr<ISlideMusic>(create(order));
    order.onEnd(false);
    return nullptr;
}

void CSlideSound::SetMusicFolder(const QString& folder)
{
    if (!folder.isEmpty())
        m_threads.Start(u"Music"_s, [this, port = m_port, folder](auto&) {
            if (const QStringList files = ListMusic(folder); !files.isEmpty() && LoadSlideMusicModule())
                port.Post([this, files] { StartMusic(files); });
        });
}

void CSlideSound::StartMusic(const QStringList& files)
{
    if (m_hasEnded)
        return;
    SlideMusicOrder order{.files = {}, .repeats = true, .volume = BesidePictures};
    for (const QString& file : files)
        order.files.push_back(ToFileBytes(file));
    order.onEnd = [this, port = m_port](bool) {
        port.Post([this] {
            m_music.reset();
            Update();
        });
    };
    m_music = MakePlayer(order);
    Update();
}

void CSlideSound::StartClip(Clip kind, std::shared_ptr<const QString> file, QSize frameBox)
{
    SlideMusicOrder order{
        .files = {ToFileBytes(*file)}, .volume = kind == Clip::PictureSound ? BesidePictures : 1, .box = frameBox};
    const auto running = m_running = std::make_shared<Running>(std::move(file));
    if (kind == Clip::Film)
        order.onFrame = [this, port = m_port, running](const QImage& frame) {
            if (running->isFrameOnItsWay.test_and_set()) // we are slower than the film
                return;
            port.Post([this, running, frame] {
                running->isFrameOnItsWay.clear();
                if (running == m_running)
                    Q_EMIT FrameCame(frame);
            });
        };
    order.onEnd = [this, port = m_port, running](bool wasPlayed) {
        port.Post([this, running, wasPlayed] {
            if (running != m_running)
                return;
            EndClip();
            Q_EMIT ClipEnded(wasPlayed);
        });
    };
    m_clip = MakePlayer(order);
    Update();
}

void CSlideSound::EndClip()
{
    m_running.reset();
    if (std::exchange(m_clip, nullptr))
        Update();
}

void CSlideSound::End()
{
    m_hasEnded = true;
    m_music.reset();
    EndClip();
}

void CSlideSound::SetPlaying(bool on)
{
    m_isPlaying = on;
    Update();
}

void CSlideSound::SetMute(bool muted)
{
    m_isMuted = muted;
    Update();
}

void CSlideSound::Update()
{
    if (m_music) {
        m_music->SetMuted(m_isMuted);
        m_music->SetPlaying(m_isPlaying && !m_clip);
    }
    if (m_clip) {
        m_clip->SetMuted(m_isMuted);
        m_clip->SetPlaying(m_isPlaying);
    }
    Q_EMIT Changed();
}
