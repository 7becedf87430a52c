#include "Products/Mirell/SlideShow/Music/CFilmFrames.h"
#include "Products/Mirell/SlideShow/Music/ISlideMusic.h"

#include <QAudioDevice>
#include <QAudioOutput>
#include <QCoreApplication>
#include <QFile>
#include <QMediaDevices>
#include <QMediaPlayer>
#include <QThread>
#include <QUrl>
#include <QVideoFrame>
#include <QVideoSink>

#include <fcntl.h>

#include <memory>

namespace {

// One file on its way to speaker and screen. Never used for another: what a player still tells about a damaged file
// would count against the next one.
struct Playback {
    QFile file;
    QAudioOutput output;
    QVideoSink screen;
    QMediaPlayer player;
};

class CPlayer : public QObject {
public:
    CPlayer(SlideMusicOrder order, QObject* parent)
        : QObject(parent)
        , m_order(std::move(order))
    {
        if (m_canBeHeard || m_order.onFrame)
            Open();
        else
            m_order.onEnd(false);
    }

    void SetPlaying(bool on)
    {
        m_isPlaying = on;
        if (m_now)
            on ? m_now->player.play() : m_now->player.pause();
    }
    void SetMuted(bool muted)
    {
        m_isMuted = muted;
        if (m_now)
            m_now->output.setMuted(muted);
    }

private:
    void Open()
    {
        m_now.reset();
        m_now = std::make_unique<Playback>();
        auto& [file, output, screen, player] = *m_now;
        if (m_canBeHeard) { // with an output that leads nowhere a film would end at once
            output.setVolume(m_order.volume);
            output.setMuted(m_isMuted);
            player.setAudioOutput(&output);
        }
        if (m_order.onFrame) {
            player.setVideoSink(&screen);
            connect(
                &screen, &QVideoSink::videoFrameChanged, &screen, [this](const QVideoFrame& frame) { OnFrame(frame); });
        }
        connect(
            &player, &QMediaPlayer::mediaStatusChanged, this,
            [this, number = ++m_opened](auto status) {
                if (number == m_opened && m_now
                    && (status == QMediaPlayer::EndOfMedia || status == QMediaPlayer::InvalidMedia))
                    OnFileEnded(status == QMediaPlayer::EndOfMedia);
            },
            Qt::QueuedConnection);

        // By its number: an address can't hold a name that is no UTF-8.
        if (const int handle = ::open(m_order.files[m_current].c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK); handle >= 0)
            file.open(handle, QFile::ReadOnly, QFile::AutoCloseHandle);
        player.setSource(QUrl::fromLocalFile(QStringLiteral("/proc/self/fd/%1").arg(file.handle())));
        if (m_isPlaying)
            player.play();
    }

    void OnFrame(const QVideoFrame& frame)
    {
        if (!m_now || frame != m_now->screen.videoFrame()) // we are slower than the film
            return;
        if (const QImage picture = m_frames.Convert(frame, m_order.box); !picture.isNull())
            m_order.onFrame(picture);
    }

    void OnFileEnded(bool wasPlayed)
    {
        if (!wasPlayed && m_order.onFrame && m_tries++ < 3) // without a sound device a film fails now and then
            return Open();
        m_unreadable = wasPlayed ? 0 : m_unreadable + 1;
        m_current = (m_current + 1) % m_order.files.size();
        if (m_unreadable < m_order.files.size() && (m_current != 0 || m_order.repeats))
            return Open();
        m_now.reset();
        m_order.onEnd(wasPlayed);
    }

    SlideMusicOrder m_order;
    const bool m_canBeHeard = !QMediaDevices::defaultAudioOutput().isNull();
    bool m_isPlaying = false, m_isMuted = false;
    size_t m_current = 0;
    size_t m_unreadable = 0; // one after the other
    int m_tries = 0, m_opened = 0;
    CFilmFrames m_frames;
    std::unique_ptr<Playback> m_now; // null at the end
};

// All players live on one thread, to the end of the program: the first sound may search the system for decoders for
// seconds, and what it finds belongs to the thread that asked.
QObject* Home()
{
    static QThread* const s_thread = new QThread;
    static QObject* const s_home = [] {
        auto* home = new QObject;
        home->moveToThread(s_thread);
        QObject::connect(s_thread, &QThread::finished, home, &QObject::deleteLater);
        s_thread->setObjectName("Slide music");
        s_thread->start();
        qAddPostRoutine([] {
            s_thread->quit();
            s_thread->wait(2000);
        });
        return home;
    }();
    return s_home;
}

class CSlideMusic : public ISlideMusic {
public:
    explicit CSlideMusic(const SlideMusicOrder& order)
    {
        Tell([order](CPlayer*& player) { player = new CPlayer(order, Home()); });
    }
    ~CSlideMusic() override
    {
        Tell([](CPlayer* player) { delete player; });
    }

    void SetPlaying(bool on) override
    {
        Tell([on](CPlayer* player) { player->SetPlaying(on); });
    }
    void SetMuted(bool muted) override
    {
        Tell([muted](CPlayer* player) { player->SetMuted(muted); });
    }

private:
    void Tell(const std::function<void(CPlayer*&)>& what)
    {
        QMetaObject::invokeMethod(
            Home(), [what, player = m_player] { what(*player); }, Qt::QueuedConnection);
    }

    std::shared_ptr<CPlayer*> m_player = std::make_shared<CPlayer*>(); // only its thread looks inside
};

} // namespace

extern "C" Q_DECL_EXPORT ISlideMusic* orv_create_slide_music(const SlideMusicOrder& order)
{
    return new CSlideMusic(order);
}
