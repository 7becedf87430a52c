// CSlideSound: all that a slide show plays. Music runs beside the slides and waits while a clip is heard: a film, a
// slide that is a sound, or what was recorded with a picture.
//
// The module that plays is loaded at the first sound. Without it or without a sound device all is silent.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/SlideShow/Music/ISlideMusic.h"

#include <atomic>

namespace orv {
class Image;
}

// The sound files of the folder, in the order of their names.
[[nodiscard]] QStringList ListMusic(const QString& folder);
// Cameras put a spoken note into the picture or beside it.
[[nodiscard]] std::shared_ptr<const QString> GetAudioFile(orv::Image& image, const QString& path);

// Null where there is none. The first call reads many libraries: let it be a worker's.
CreateSlideMusic* LoadSlideMusicModule();

class CSlideSound : public QObject {
    Q_OBJECT
public:
    ~CSlideSound() override;

    void SetMusicFolder(const QString& folder); // its files, round after round

    enum class Clip { PictureSound, Sound, Film };
    void StartClip(Clip kind, std::shared_ptr<const QString> file, QSize frameBox = {});
    void EndClip(); // without a signal
    void End();

    void SetPlaying(bool on);
    void SetMute(bool muted);
    [[nodiscard]] bool IsMuted() const { return m_isMuted; }
    [[nodiscard]] bool HasSound() const { return m_music || m_clip; }

Q_SIGNALS:
    void Changed(); // HasSound or IsMuted
    void FrameCame(const QImage& frame);
    void ClipEnded(bool wasPlayed);

private:
    struct Running {
        std::shared_ptr<const QString> file;
        std::atomic_flag isFrameOnItsWay = {};
    };

    [[nodiscard]] std::unique_ptr<ISlideMusic> MakePlayer(const SlideMusicOrder& order) const;
    void StartMusic(const QStringList& files);
    void Update();

    std::unique_ptr<ISlideMusic> m_music, m_clip;
    std::shared_ptr<Running> m_running; // the clip; what an earlier one still tells is dropped
    bool m_isPlaying = true, m_isMuted = false, m_hasEnded = false;

    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
