// CD3DSlideShow: shows pictures one after the other, on the whole screen, as a small preview in a dialog, or in the
// window of a screen saver.
//
// The next picture is decoded while the current one is shown; a change waits for it, so that nobody sees an empty
// screen. What can't be read leaves the show without a word. On the whole screen the window belongs to itself and goes
// at the end.
//
// CD3DSlideShow.cpp tells how slides follow each other, SlideShowWindow.cpp has drawing, keys and mouse.
#pragma once

#include "Products/Mirell/SlideShow/Engine/CSlidePage.h"
#include "Products/Mirell/SlideShow/Engine/CSlideSound.h"

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QWidget>

#include <optional>

class CSlideshowControlWnd;

class CD3DSlideShow : public QWidget {
    Q_OBJECT
public:
    using Items = std::vector<CD3DSlideShowItem>;

    explicit CD3DSlideShow(SlideShowSettings settings, QWidget* parent = nullptr);
    ~CD3DSlideShow() override;

    using ScreenColours = std::function<std::shared_ptr<orv::CColorManager>(const QWidget&)>;
    void SetScreenColours(ScreenColours colours) { m_colours = std::move(colours); }
    void ShowFullScreen(QScreen* screen);
    void ShowNote(const QString& text); // for some seconds

    void Start(Items items);
    struct Collected {
        Items items;
        QString missing = {}; // tells people what couldn't be read
    };
    void Start(std::function<Collected(const std::stop_token&)> collect); // on a worker
    void Restart(Items items);                                            // other slides in the place of these
    void Change(const SlideShowSettings& settings);                       // the next slide comes at once and shows them
    [[nodiscard]] const SlideShowSettings& GetSettings() const { return m_settings; }

    void Next();
    void Previous(); // the slide before those on the screen
    void Play();
    void Pause();
    void TogglePlaying() { m_isPlaying ? Pause() : Play(); }
    void End();
    void SetRandomOrder(bool on);
    void SetRepeat(bool on);
    void SetDisplayDuration(int ms);
    [[nodiscard]] CSlideSound& Sound() { return m_sound; }

    [[nodiscard]] bool IsPlaying() const { return m_isPlaying; }
    [[nodiscard]] int GetPosition() const { return m_position; }
    [[nodiscard]] int GetItemCount() const { return int(m_items.size()); }
    [[nodiscard]] QString GetCurrentPath() const;
    [[nodiscard]] int GetDisplayMs() const; // of the slide that is shown

Q_SIGNALS:
    void Changed();                      // another slide, or how the show runs
    void TooFew(const QString& missing); // fewer than two slides
    void Ended();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    enum class Phase { Display, Transition, FadeOut, Over };

    void SortItems();
    void GoTo(int position, int direction);
    [[nodiscard]] int GetAimedPosition() const { return m_isDue ? m_coming : m_position; }
    void Load(int position);
    void LoadFollowing();
    void OnLoaded(const Slide& slide);
    void OnUnreadable();
    void AddPages(int count);
    void EndForTooFew();
    void ClearPage();

    void BeginChange();
    void BeginFadeOut();
    void StartFrames();
    void Advance();
    void FinishChange();
    void BeginDisplay();
    void RunDisplayClock();
    void OnTimeOver();
    void OnClipEnded(bool wasPlayed);

    [[nodiscard]] QSize ScreenPixels() const { return size() * devicePixelRatioF(); }
    void DrawScene(QPainter& painter) const;
    bool EndAtInput();
    [[nodiscard]] QImage GrabScene() const;

    SlideShowSettings m_settings;
    ScreenColours m_colours;
    CSlideshowControlWnd* m_bar = nullptr; // on the whole screen only
    CSlideSound m_sound;

    Items m_items;       // in the order in which they are shown
    QString m_missing;   // what was told at the start
    int m_position = -1; // of the slide that came last
    int m_direction = 1; // in which the person goes
    bool m_isPlaying = true;

    int m_coming = -1;    // position that is decoded or ready
    int m_lostInARow = 0; // that couldn't be read
    int m_loadCount = 0;
    std::optional<Slide> m_ready;
    bool m_isDue = false; // the change begins as soon as it is ready

    CSlidePage m_page;
    std::shared_ptr<const QString> m_audioFile; // of the slide that came last
    Phase m_phase = Phase::Display;
    bool m_pageMoves = false; // the new page is drawn while it comes, not a picture of it
    SlideTransition m_transition = SlideTransition::None;
    int m_transitionMs = 0;
    QImage m_from, m_to;
    double m_arrived = 1, m_moved = 0;

    bool m_waitsForClip = false;   // a film or sound takes its own time
    bool m_waitsForMusic = false;  // the last slide does
    bool m_goesOnSounding = false; // what was heard with the slide before
    int m_shownMs = 0;             // of this slide, before the last pause
    QElapsedTimer m_displayClock, m_frameClock;
    QBasicTimer m_frameTimer, m_displayTimer, m_pointerTimer;
    int m_wheel = 0;
    QPoint m_pointer{-1, -1};
    QString m_note;
    QBasicTimer m_noteTimer;

    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
    orv::ThreadId m_loader = 0;
};
