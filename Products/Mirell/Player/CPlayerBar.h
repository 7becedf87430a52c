// CPlayerBar: the buttons on a film: play, position, time, volume. When it can't be played, the reason and a way out.
#pragma once

#include <QWidget>

class CMirellFancySlider;
class CPlayback;
class QLabel;
class QToolButton;

enum class PlayerPlace { Window, Preview }; // the preview has room for less

class CPlayerBar : public QWidget {
    Q_OBJECT
public:
    CPlayerBar(PlayerPlace place, QWidget* parent);

    void Show(const CPlayback& playback);
    void ShowVolume(double volume, bool isMuted);
    void ShowProblem(const QString& text);
    [[nodiscard]] bool IsProblem() const { return m_problem->isVisibleTo(this); }
    void Place(); // at the lower edge of the film

Q_SIGNALS:
    void PlayClicked();
    void Sought(double seconds);
    void MuteClicked();
    void VolumeChanged(double volume);
    void FullScreenClicked();
    void OpenClicked(); // with another program

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    const PlayerPlace m_place;
    QWidget *m_controls, *m_problem;
    QToolButton *m_play, *m_mute;
    QLabel *m_time, *m_reason;
    CMirellFancySlider *m_position, *m_volume = nullptr;
    bool m_isSeeking = false; // the mouse holds the knob
};

[[nodiscard]] QString DescribePlayTime(double seconds); // "0:07", "1:02:03"
