#include "Products/Mirell/SlideShow/Music/ISlideMusic.h"

#include <QAudioDevice>
#include <QAudioOutput>
#include <QMediaDevices>
#include <QMediaPlayer>
#include <QThread>
#include <QUrl>
#include <QVideoFrame>
#include <QVideoSink>

namespace {

// Lives on the thread of the music: the first sound may search the system for decoders for seconds.
class CPlayer : public QObject {
public:
    explicit CPlayer(const QString& film, const SlideFilmEvents& events)
        : m_film(QUrl::fromLocalFile(film))
    {
        if (!QMediaDevices::defaultAudioOutput().isNull()) // else it would end at once
            m_player.setAudioOutput(&m_output);
        m_player.setVideoSink(&m_screen);
        connect(&m_screen, &QVideoSink::videoFrameChanged, this, [events](const QVideoFrame& frame) {
            if (const QImage picture = frame.toImage(); !picture.isNull())
                events.onFrame(picture);
        });
        connect(&m_player, &QMediaPlayer::mediaStatusChanged, this, [events, this](QMediaPlayer::MediaStatus status) {
            if (status == QMediaPlayer::InvalidMedia && m_tries++ < 3) { // without a sound device it fails now and then
                m_player.setSource({});
                m_player.setSource(m_film);
                m_player.play();
            } else if (status == QMediaPlayer::EndOfMedia || status == QMediaPlayer::InvalidMedia)
                events.onEnd();
        });
        m_player.setSource(m_film);
    }
    explicit CPlayer(const QStringList& files)
        : m_files(files)
    {
        m_player.setAudioOutput(&m_output);
        connect(&m_player, &QMediaPlayer::mediaStatusChanged, this, [this](QMediaPlayer::MediaStatus status) {
            if (status == QMediaPlayer::EndOfMedia) {
                m_unreadable = 0;
                PlayNext();
            } else if (status == QMediaPlayer::InvalidMedia && ++m_unreadable < m_files.size())
                PlayNext();
        });
        m_player.setSource(QUrl::fromLocalFile(m_files[0]));
    }

    void SetPlaying(bool on) { on ? m_player.play() : m_player.pause(); }
    void SetMuted(bool muted) { m_output.setMuted(muted); }

private:
    void PlayNext()
    {
        m_current = (m_current + 1) % m_files.size();
        m_player.setSource(QUrl::fromLocalFile(m_files[m_current]));
        m_player.play();
    }

    QUrl m_film;
    int m_tries = 0;
    QStringList m_files;
    qsizetype m_current = 0;
    qsizetype m_unreadable = 0; // one after the other
    QAudioOutput m_output;
    QVideoSink m_screen;
    QMediaPlayer m_player;
};

class CSlideMusic : public ISlideMusic {
public:
    template<class... What>
    explicit CSlideMusic(const What&... what)
    {
        m_home->moveToThread(m_thread);
        QObject::connect(m_thread, &QThread::finished, m_thread, &QObject::deleteLater);
        m_thread->start();
        Tell([home = m_home, what...] { (new CPlayer(what...))->setParent(home); });
    }
    ~CSlideMusic() override // doesn't wait: the show is over
    {
        Tell([home = m_home, thread = m_thread] {
            home->deleteLater();
            thread->quit();
        });
    }

    void Play() override { TellPlayer(&CPlayer::SetPlaying, true); }
    void Pause() override { TellPlayer(&CPlayer::SetPlaying, false); }
    void SetMuted(bool muted) override { TellPlayer(&CPlayer::SetMuted, muted); }

private:
    void Tell(const std::function<void()>& what) { QMetaObject::invokeMethod(m_home, what, Qt::QueuedConnection); }
    void TellPlayer(void (CPlayer::*what)(bool), bool value)
    {
        Tell([home = m_home, what, value] { (static_cast<CPlayer*>(home->children().first())->*what)(value); });
    }

    QThread* m_thread = new QThread;
    QObject* m_home = new QObject; // the player's parent
};

} // namespace

extern "C" Q_DECL_EXPORT ISlideMusic* orv_create_slide_music(const QStringList& files)
{
    return new CSlideMusic(files);
}

extern "C" Q_DECL_EXPORT ISlideMusic* orv_create_slide_film(const QString& file, const SlideFilmEvents& events)
{
    return new CSlideMusic(file, events);
}
