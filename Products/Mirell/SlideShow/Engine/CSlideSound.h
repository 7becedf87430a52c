// CSlideSound: all that a slide show plays. Music runs beside the slides and waits while a clip is heard: a film, a
// slide that is a sound, or what was recorded with a picture.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Player/Playback/CPlayback.h"

// The sound files of the folder, in the order of their names.
[[nodiscard]] QStringList ListMusic(const QString& folder);

class CSlideSound : public QObject {
    Q_OBJECT
public:
    ~CSlideSound() override;

    void SetMusicFolder(const QString& folder); // its files, round after round
    void SetMusic(const QStringList& files, bool repeats);
    void RestartMusic();
    [[nodiscard]] bool IsMusicLeft() const { return m_music != nullptr; }

    enum class Clip { PictureSound, Sound, Film };
    void StartClip(Clip kind, std::shared_ptr<const QString> file, QSize frameBox = {}); // frames are no larger
    void EndClip();                                                                      // without a signal
    void End();

    void SetPlaying(bool on);
    void SetMute(bool muted);
    [[nodiscard]] bool IsMuted() const { return m_isMuted; }
    [[nodiscard]] bool HasSound() const { return m_music || m_clip; }

Q_SIGNALS:
    void Changed(); // HasSound or IsMuted
    void FrameCame(const QImage& frame);
    void ClipEnded(bool wasPlayed);
    void MusicEnded(); // and doesn't begin again
    void StaysSilent(const QString& why);

private:
    void PlayMusic(); // the next file of the list
    void NoteFailure(orv::PlayFailure reason);
    void FinishClip(bool wasPlayed);
    void Update();

    PlaybackPtr m_music, m_clip;
    QStringList m_allMusic, m_musicFiles; // the next one is the first
    bool m_repeatsMusic = true;
    std::shared_ptr<const QString> m_clipFile;
    int m_unplayable = 0; // music files, one after the other
    bool m_isPlaying = true, m_isMuted = false, m_hasEnded = false;

    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
