#include "Products/Mirell/SlideShow/Engine/CSlideSound.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr float BesidePictures = 0.5F; // the volume of what isn't the slide itself

} // namespace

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

CSlideSound::~CSlideSound()
{
    m_port.Close();
}

void CSlideSound::SetMusicFolder(const QString& folder)
{
    if (!folder.isEmpty())
        m_threads.Start(u"Music"_s, [this, port = m_port, folder](CThreadStore::CQuitThread& quit) {
            if (!WaitForDisk(folder, quit.GetStopToken()))
                return;
            port.Post([this, folder, files = ListMusic(folder), isThere = IsFolder(folder)] {
                SetMusic(files, true);
                if (!isThere)
                    Q_EMIT StaysSilent(
                        Str(266503, "The show is silent: the music folder “%1”").arg(ToDisplayName(folder)));
                else if (files.isEmpty())
                    Q_EMIT StaysSilent(
                        Str(266505, "The show is silent: there is no music in").arg(ToDisplayName(folder)));
            });
        });
}

void CSlideSound::SetMusic(const QStringList& files, bool repeats)
{
    m_allMusic = files;
    m_repeatsMusic = repeats;
    RestartMusic();
}

void CSlideSound::RestartMusic()
{
    m_musicFiles = m_allMusic;
    m_unplayable = 0;
    PlayMusic();
}

void CSlideSound::PlayMusic()
{
    const bool wasPlaying = m_music != nullptr;
    const bool isUnplayable = !m_allMusic.isEmpty() && m_unplayable >= m_allMusic.size();
    m_music.reset();
    if (isUnplayable && !m_hasEnded)
        Q_EMIT StaysSilent(Str(266506, "The show is silent: none of its music"));
    if (m_hasEnded || isUnplayable || m_musicFiles.isEmpty()) {
        Update();
        if (wasPlaying && !m_hasEnded)
            Q_EMIT MusicEnded();
        return;
    }
    const QString file = m_musicFiles.takeFirst();
    if (m_repeatsMusic)
        m_musicFiles.append(file);
    m_music.reset(new CPlayback(file));
    m_music->SetVolume(BesidePictures);
    connect(m_music.get(), &CPlayback::Ended, this, [this] {
        m_unplayable = 0;
        PlayMusic();
    });
    connect(m_music.get(), &CPlayback::Failed, this, [this](PlayFailure reason) {
        NoteFailure(reason);
        ++m_unplayable;
        PlayMusic();
    });
    Update();
}

void CSlideSound::StartClip(Clip kind, std::shared_ptr<const QString> file, QSize frameBox)
{
    m_clipFile = std::move(file);
    m_clip.reset(new CPlayback(*m_clipFile));
    m_clip->SetVolume(kind == Clip::PictureSound ? BesidePictures : 1);
    if (kind == Clip::Film) {
        connect(m_clip.get(), &CPlayback::FrameCame, this, &CSlideSound::FrameCame);
        connect(m_clip.get(), &CPlayback::Opened, this, [this, frameBox] {
            const QSize film = m_clip->GetPictureSize();
            m_clip->SetFrameSize(film.scaled(frameBox, Qt::KeepAspectRatio).boundedTo(film));
        });
    }
    connect(m_clip.get(), &CPlayback::Ended, this, [this] { FinishClip(true); });
    connect(m_clip.get(), &CPlayback::Failed, this, [this](PlayFailure reason) {
        NoteFailure(reason);
        FinishClip(false);
    });
    Update();
}

void CSlideSound::NoteFailure(PlayFailure reason)
{
    if (reason == PlayFailure::NoPlayer)
        Q_EMIT StaysSilent(Str(266500, "The show is silent"));
}

void CSlideSound::FinishClip(bool wasPlayed)
{
    EndClip();
    Q_EMIT ClipEnded(wasPlayed);
}

void CSlideSound::EndClip()
{
    if (!m_clip)
        return;
    m_clip.reset();
    m_clipFile.reset();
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
