#include "Products/Mirell/Player/Playback/CPlayback.h"

#include "Common/Platform/CFileToTempFileManager.h"
#include "Common/Threads/CThreadStore.h"
#include "Products/Mirell/Player/Playback/CPlayerProcess.h"

#include <QSocketNotifier>
#include <QTimerEvent>

using namespace orv;

namespace {

constexpr int SilentMs = 5000, WatchMs = 1000;
constexpr int SeekMs = 400; // positions of before are still on their way

// They may hang with a drive, and nobody waits for them.
CThreadStore& Starters()
{
    static auto* const s_threads = new CThreadStore;
    return *s_threads;
}

} // namespace

CPlayback::CPlayback(const QString& path)
{
    Starters().Start(QStringLiteral("Start a player"), [this, port = m_port, path](auto&) {
        port.Post(
            [this, started = CPlayerProcess::Start(orv::CFileToTempFileManager::Get().GetFile(path).value_or(path))] {
                if (const auto* failure = std::get_if<PlayFailure>(&started))
                    Fail(*failure);
                else
                    Begin(std::get<0>(started));
            });
    });
}

CPlayback::~CPlayback()
{
    Stop();
}

void CPlayback::Stop()
{
    m_port.Close();
    disconnect();
    EndProcess();
}

void CPlayback::EndProcess()
{
    m_watch.stop();
    if (m_news)
        m_news->setEnabled(false);
    if (m_process)
        m_process->End();
    m_process.reset();
}

void CPlayback::Begin(std::shared_ptr<CPlayerProcess> process)
{
    m_process = std::move(process);
    m_news = new QSocketNotifier(m_process->Descriptor(), QSocketNotifier::Read, this);
    connect(m_news, &QSocketNotifier::activated, this, &CPlayback::TakeNews);
    m_watch.start(WatchMs, this);
    Tell(PlayerOrder::Mute, double(m_isMuted));
    Tell(PlayerOrder::Volume, m_volume);
    SetFrameSize(m_frameSize);
    Tell(PlayerOrder::Play, double(m_isPlaying));
}

template<typename Record>
void CPlayback::Tell(PlayerOrder order, const Record& record)
{
    if (m_process)
        m_process->Tell(order, record);
}

void CPlayback::SetPlaying(bool on)
{
    m_isPlaying = on;
    if (on && std::exchange(m_hasEnded, false)) {
        m_position = 0;
        m_sinceSeek.start();
    }
    Tell(PlayerOrder::Play, double(on));
    Q_EMIT Moved();
}

void CPlayback::SetMuted(bool muted)
{
    m_isMuted = muted;
    Tell(PlayerOrder::Mute, double(muted));
}

void CPlayback::SetVolume(double volume)
{
    m_volume = volume;
    Tell(PlayerOrder::Volume, volume);
}

void CPlayback::Seek(double seconds)
{
    m_position = std::max(m_length > 0 ? std::min(seconds, m_length) : seconds, 0.0);
    m_hasEnded = false;
    m_sinceSeek.start();
    Tell(PlayerOrder::Seek, m_position);
    Q_EMIT Moved();
}

void CPlayback::SetFrameSize(QSize size)
{
    m_frameSize = size;
    if (!size.isEmpty())
        Tell(PlayerOrder::FrameSize, FrameSize{uint32_t(size.width()), uint32_t(size.height())});
}

// ---- News

void CPlayback::TakeNews()
{
    QImage frame;       // only the newest is of use
    while (m_process) { // whoever hears a signal may stop it
        CPacket packet;
        const auto outcome = m_process->Receive(packet);
        if (outcome == CChannel::Outcome::Nothing)
            break;
        if (outcome == CChannel::Outcome::Gone)
            return Fail(PlayFailure::Crashed);
        m_sinceNews.start();
        switch (packet.Get<PlayerNews>()) {
        case PlayerNews::Opened: {
            const auto facts = packet.Get<FilmFacts>();
            m_length = std::isfinite(facts.seconds) ? std::max(facts.seconds, 0.0) : 0;
            m_pictureSize
                = QSize(int(std::min(facts.size.width, 1U << 16)), int(std::min(facts.size.height, 1U << 16)));
            Q_EMIT Opened();
            break;
        }
        case PlayerNews::Frame:
            frame = m_process->TakeFrame(packet.Get<FrameReady>());
            break;
        case PlayerNews::Position:
            if (m_hasEnded || (m_sinceSeek.isValid() && !m_sinceSeek.hasExpired(SeekMs)))
                break;
            m_position = packet.Get<double>();
            Q_EMIT Moved();
            break;
        case PlayerNews::Ended:
            m_hasEnded = true;
            m_position = m_length;
            Q_EMIT Moved();
            Q_EMIT Ended();
            break;
        case PlayerNews::Failed:
            return Fail(packet.Get<PlayFailure>());
        }
    }
    if (!frame.isNull())
        Q_EMIT FrameCame(frame);
}

void CPlayback::timerEvent(QTimerEvent* /*event*/)
{
    TakeNews(); // the window may have been busy, not the player
    // One that hasn't said anything is still starting: its libraries may come from a slow disk.
    if (m_process && m_sinceNews.isValid() && m_sinceNews.hasExpired(SilentMs))
        Fail(PlayFailure::Crashed);
}

void CPlayback::Fail(PlayFailure reason)
{
    EndProcess();
    m_isPlaying = false;
    Q_EMIT Failed(reason);
}
