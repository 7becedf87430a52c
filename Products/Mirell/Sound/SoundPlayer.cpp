#include "Products/Mirell/Sound/SoundPlayer.h"

#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/RImage/Image.h"
#include "Products/Mirell/SlideShow/FileSlides.h"

SoundPlayer::SoundPlayer()
{
    connect(&m_sound, &CSlideSound::ClipEnded, this, &SoundPlayer::End);
}

SoundPlayer::~SoundPlayer()
{
    m_port.Close();
}

void SoundPlayer::LookForNote(const DirEntryRefCountPtr& picture)
{
    m_lookThreads.QuitAll(false);
    if (!picture || !picture->IsImage())
        return;
    m_lookThreads.Start(QStringLiteral("Look for a note"), [this, port = m_port, picture](auto& quit) {
        const CReadWhileWanted reading(quit.GetStopToken());
        if (!orv::WaitForDisk(picture->GetPath(), quit.GetStopToken()))
            return;
        port.Post([=, this, hasNote = picture->HasAudio(LoadMode::CatalogOrFile), stop = quit.GetStopToken()] {
            if (stop.stop_requested())
                return;
            const bool isNews = hasNote != HasNote(picture) && picture->IsScanned();
            m_lookedAt = picture;
            m_hasNote = hasNote;
            Q_EMIT Changed();
            if (isNews)
                Q_EMIT NoteCameOrWent(picture);
        });
    });
}

bool SoundPlayer::HasNote(const DirEntryRefCountPtr& entry) const
{
    return entry && (entry == m_lookedAt ? m_hasNote : entry->HasAudio());
}

bool SoundPlayer::HasSound(const DirEntryRefCountPtr& entry) const
{
    return entry && (entry->IsAudio() || HasNote(entry));
}

void SoundPlayer::Play(const DirEntryRefCountPtr& entry, Missing missing)
{
    Stop();
    m_playing = entry;
    m_threads.Start(QStringLiteral("Find a sound"), [this, port = m_port, entry, missing](auto& quit) {
        orv::Image picture(entry->GetPath());
        const auto file = entry->IsAudio() ? std::make_shared<const QString>(entry->GetPath())
                                           : GetAudioFile(picture, entry->GetPath());
        port.Post([this, file, missing, stop = quit.GetStopToken()] {
            if (!stop.stop_requested())
                file ? m_sound.StartClip(CSlideSound::Clip::Sound, file) : End(missing == Missing::IsFine);
        });
    });
    Q_EMIT Changed();
}

void SoundPlayer::Stop()
{
    m_threads.QuitAll(false);
    m_sound.EndClip();
    End(true);
}

void SoundPlayer::Toggle(const DirEntryRefCountPtr& entry)
{
    HasSound(entry) && entry != m_playing ? Play(entry) : Stop();
}

void SoundPlayer::End(bool wasPlayed)
{
    if (const DirEntryRefCountPtr entry = std::exchange(m_playing, {}); entry && !wasPlayed)
        Q_EMIT Failed(entry);
    Q_EMIT Changed();
}
