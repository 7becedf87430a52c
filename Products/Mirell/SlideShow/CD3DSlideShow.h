// CD3DSlideShow: shows pictures one after the other, on the whole screen or as a small preview in a dialog.
//
// The next picture is decoded while the current one is shown; a change waits for it, so that nobody sees an empty
// screen. On the whole screen the window belongs to itself and goes at the end.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/PImage/Colour/CColorManager.h"
#include "Common/RImage/View/CPageLoader.h"
#include "Common/Threads/CThreadStore.h"
#include "Products/Mirell/SlideShow/CSlidePage.h"
#include "Products/Mirell/SlideShow/Music/ISlideMusic.h"
#include "Products/Mirell/SlideShow/SlideTransitions.h"

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QWidget>

class CSlideshowControlWnd;

struct CD3DSlideShowItem {
    QString path;
    DirEntryRefCountPtr entry = {}; // tells what the texts over the slide want
    int page = -1;                  // the first one, which the others join when it is decoded
};

enum class SlideOrder { Forward, Backward, Random };

struct SlideShowSettings {
    SlideLook look = {};
    std::vector<SlideTransition> transitions = {}; // one is drawn for each change; none: at once
    bool autoHide = true;                          // the control bar
    bool repeat = true;
    SlideOrder order = SlideOrder::Forward;
    int displayMs = 9000;
    QString musicFolder = {};
};

class CD3DSlideShow : public QWidget {
    Q_OBJECT
public:
    using Items = std::vector<CD3DSlideShowItem>;

    explicit CD3DSlideShow(SlideShowSettings settings, QWidget* parent = nullptr);
    ~CD3DSlideShow() override;

    void SetColorManager(std::shared_ptr<orv::CMultiMonitorColorManager> colours) { m_colours = std::move(colours); }
    void ShowFullScreen(QScreen* screen);

    void Start(Items items);
    void Start(std::function<Items(const std::stop_token&)> collect); // on a worker
    void Change(const SlideShowSettings& settings);
    [[nodiscard]] const SlideShowSettings& GetSettings() const { return m_settings; }

    void Next() { Step(+1); }
    void Previous() { Step(-1); }
    void Play();
    void Pause();
    void TogglePlaying() { m_isPlaying ? Pause() : Play(); }
    void End();
    void SetRandomOrder(bool on);
    void SetRepeat(bool on);
    void SetDisplayDuration(int ms);

    void SetMute(bool muted);

    [[nodiscard]] bool HasSound() const { return m_music || m_film; }
    [[nodiscard]] bool IsMuted() const { return m_isMuted; }
    [[nodiscard]] bool IsPlaying() const { return m_isPlaying; }
    [[nodiscard]] int GetPosition() const { return m_position; }
    [[nodiscard]] int GetItemCount() const { return int(m_order.size()); }
    [[nodiscard]] QString GetCurrentPath() const;

Q_SIGNALS:
    void Changed(); // another slide, or how the show runs
    void TooFew();  // fewer than two pictures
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
    [[nodiscard]] QSize ScreenPixels() const { return size() * devicePixelRatioF(); }
    void StartMusic();
    void BeginDisplay();
    bool StartFilm();
    void OnFilmEnded();
    void EndFilm();
    void BuildOrder();
    void Step(int direction);
    void Load(int position);
    void OnLoaded(const orv::ViewPage& page);
    void LoadTexts(const QImage& picture);
    void OnReady(const Slide& slide);
    void OnUnreadable();
    void BeginChange();
    void BeginFadeOut();
    void FinishChange();
    void DrawScene(QPainter& painter) const;
    [[nodiscard]] QImage GrabScene() const;
    void Advance();

    SlideShowSettings m_settings;
    std::shared_ptr<orv::CMultiMonitorColorManager> m_colours;
    CSlideshowControlWnd* m_bar = nullptr; // on the whole screen only
    Items m_items;
    std::vector<int> m_order; // indices of items
    int m_position = -1;      // in the order, of the slide that came last
    bool m_isPlaying = true;
    std::unique_ptr<ISlideMusic> m_music;
    bool m_isMuted = false;

    std::unique_ptr<ISlideMusic> m_film;           // on the screen, instead of a time
    std::shared_ptr<std::atomic_flag> m_filmFrame; // set while a frame of it is on its way to us
    bool m_hasFilmFrames = false;

    int m_loading = -1; // position that is decoded or ready
    int m_loadCount = 0;
    Slide m_ready;
    bool m_isDue = false; // the change begins as soon as it is ready

    CSlidePage m_page;
    bool m_isChanging = false, m_isEnding = false;
    bool m_pageMoves = false; // the new page is drawn while it comes, not a picture of it
    SlideTransition m_transition = SlideTransition::None;
    QImage m_from, m_to;
    double m_arrived = 1, m_moved = 0;

    QElapsedTimer m_frameClock;
    QBasicTimer m_frameTimer, m_displayTimer, m_pointerTimer;
    int m_wheel = 0;
    QPoint m_pointer{-1, -1};

    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
    orv::CPageLoader m_loader;
};
