// CPlayback: one film or sound that plays. View, the preview, slide shows and sound notes all use it.
//
//     m_film.reset(new CPlayback(path));
//     connect(m_film.get(), &CPlayback::FrameCame, this, ...);
//     m_film->SetPlaying(true);
//
// No call waits. A player that crashes or hangs ends in Failed. PlaybackPtr may be reset from its own signals.
#pragma once

#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Player/Engine/PlayerProtocol.h"

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QImage>

#include <memory>

class CPlayerProcess;
class QSocketNotifier;

class CPlayback : public QObject {
    Q_OBJECT
public:
    explicit CPlayback(const QString& path); // waits at its beginning
    ~CPlayback() override;
    void Stop(); // for good, without a signal

    void SetPlaying(bool on); // after the end from the beginning
    void SetMuted(bool muted);
    void SetVolume(double volume); // 0 to 1
    void Seek(double seconds);
    void SetFrameSize(QSize size); // in screen pixels; no frame comes without it

    [[nodiscard]] bool IsPlaying() const { return m_isPlaying && !m_hasEnded; }
    [[nodiscard]] double GetLength() const { return m_length; } // seconds; 0: not known
    [[nodiscard]] double GetPosition() const { return m_position; }
    [[nodiscard]] QSize GetPictureSize() const { return m_pictureSize; } // upright; empty: only sound

Q_SIGNALS:
    void Opened(); // length and size are known; again when they change
    void FrameCame(const QImage& frame);
    void Moved(); // another position, or playing instead of waiting
    void Ended();
    void Failed(orv::PlayFailure reason); // the last signal

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    void Begin(std::shared_ptr<CPlayerProcess> process);
    void TakeNews();
    void Fail(orv::PlayFailure reason);
    void EndProcess();
    template<typename Record>
    void Tell(orv::PlayerOrder order, const Record& record);

    bool m_isPlaying = false, m_isMuted = false, m_hasEnded = false;
    double m_volume = 1, m_length = 0, m_position = 0;
    QSize m_pictureSize, m_frameSize;

    std::shared_ptr<CPlayerProcess> m_process; // null until it runs, and after a failure
    QSocketNotifier* m_news = nullptr;
    QElapsedTimer m_sinceNews, m_sinceSeek;
    QBasicTimer m_watch;
    orv::UiPort m_port{this};
};

struct StopPlayback {
    void operator()(CPlayback* playback) const
    {
        playback->Stop();
        playback->deleteLater();
    }
};
using PlaybackPtr = std::unique_ptr<CPlayback, StopPlayback>;
