// CPlugInView: plays the film or sound of one entry, over the widget that shows its still picture.
//
// It is as large as its parent and leaves the mouse to it, except on its bar. Until the first frame is there, and when
// the film can't be played, the still picture is seen through it.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/Platform/CStayAwake.h"
#include "Products/Mirell/Player/CPlayerBar.h"
#include "Products/Mirell/Player/Playback/CPlayback.h"

namespace orv {
class COptions;
}

enum class FilmScale { Fit = 1, Half, Actual, Double }; // stored in settings

class CPlugInView : public QWidget {
    Q_OBJECT
public:
    CPlugInView(orv::COptions& options, PlayerPlace place, QWidget* parent);
    ~CPlugInView() override;

    [[nodiscard]] bool CanShow(const DirEntryRefCountPtr& entry) const;
    void ShowEntry(const DirEntryRefCountPtr& entry); // the same one again changes nothing
    void Close();
    [[nodiscard]] const DirEntryRefCountPtr& GetEntry() const { return m_entry; }

    [[nodiscard]] bool IsPlaying() const { return m_playback && m_playback->IsPlaying(); }
    void SetPlaying(bool on); // tries again what has failed
    void SetScale(FilmScale scale);
    [[nodiscard]] FilmScale GetScale() const { return m_scale; }
    // Space, M, and with Shift the arrows: five seconds, or the volume. False: it is for others.
    bool TakeKey(const QKeyEvent& event, bool isTest = false);

Q_SIGNALS:
    void Changed(); // plays, waits or has failed
    void FullScreenRequested();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void Open();
    void OnMoved();
    void OnFailed(orv::PlayFailure reason);
    void Layout();                            // the size of the frames
    [[nodiscard]] QSize GetShownSize() const; // of the film, in screen pixels
    void ShowBar();
    void SetVolume(double volume, bool isMuted);

    orv::COptions& m_options;
    const PlayerPlace m_place;
    CPlayerBar* const m_bar;
    DirEntryRefCountPtr m_entry;
    PlaybackPtr m_playback;                   // null after a failure
    std::unique_ptr<orv::CStayAwake> m_awake; // while a film plays
    QImage m_frame;
    FilmScale m_scale = FilmScale::Fit;
    double m_volume;
    bool m_isMuted;
    QBasicTimer m_barRests;
};
