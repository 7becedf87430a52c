// CSlideshowControlWnd: the bar over a slide show. It comes when the mouse moves and goes when it rests elsewhere.
//
// Shows that run by themselves have it too, without the program's theme: its colours are those of the palette.
#pragma once

#include <QBasicTimer>
#include <QWidget>

class CD3DSlideShow;
class QGraphicsOpacityEffect;
class QLabel;
class QPropertyAnimation;
class QSlider;
class QToolButton;

class CSlideshowControlWnd : public QWidget {
    Q_OBJECT
public:
    explicit CSlideshowControlWnd(CD3DSlideShow& show);

    void ShowBar();
    void Place(); // near the lower edge of the show
    // R repeats, S shuffles, M mutes; 1, 2 and 3 are fast, medium and slow. False for other keys.
    bool TakeKey(int key);

protected:
    void paintEvent(QPaintEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void Refresh();
    void FadeTo(double opacity);
    void Show(QToolButton* button, const QString& icon, const QString& tip);

    CD3DSlideShow& m_show;
    QLabel *m_counter, *m_seconds;
    QToolButton *m_play, *m_repeat, *m_random, *m_mute;
    QSlider* m_speed;
    QGraphicsOpacityEffect* m_opacity;
    QPropertyAnimation* m_fade;
    QBasicTimer m_hideTimer;
};
