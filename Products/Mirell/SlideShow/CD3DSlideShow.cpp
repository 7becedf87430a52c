#include "Products/Mirell/SlideShow/CD3DSlideShow.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/SlideShow/CSlideshowControlWnd.h"
#include "Products/Mirell/SlideShow/LoadSlideMusic.h"

#include <QKeyEvent>
#include <QPainter>
#include <QRandomGenerator>
#include <QScreen>

#include <numeric>

using namespace orv;

namespace {

constexpr int TransitionMs = 750;
constexpr int FrameMs = 15;
constexpr int PointerRestsMs = 1000;

QImage ToScreenColours(const ViewPage& page)
{
    QImage picture = ToQImage(page.dib).convertToFormat(QImage::Format_RGB32);
    if (page.colours)
        for (int y = 0; y < picture.height(); ++y)
            page.colours->Apply(picture.scanLine(y), picture.width());
    return picture;
}

} // namespace

CD3DSlideShow::CD3DSlideShow(SlideShowSettings settings, QWidget* parent)
    : QWidget(parent)
    , m_settings(std::move(settings))
    , m_page(m_settings.look, {})
    , m_loader(m_port, [this](const ViewPage& page) { OnLoaded(page); })
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
}

CD3DSlideShow::~CD3DSlideShow()
{
    m_port.Close();
}

void CD3DSlideShow::ShowFullScreen(QScreen* screen)
{
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowFlag(Qt::Window); // of its own, in front of its owner
    setWindowTitle(Str(122730));
    setFocusPolicy(Qt::StrongFocus);
    setGeometry(screen->geometry());
    m_bar = new CSlideshowControlWnd(*this);
    showFullScreen();
    activateWindow();
    setFocus();
    m_pointerTimer.start(PointerRestsMs, this);
}

void CD3DSlideShow::Start(std::function<Items(const std::stop_token&)> collect)
{
    m_threads.Start(QStringLiteral("Slides"), [this, port = m_port, collect](CThreadStore::CQuitThread& quit) {
        port.Post([this, items = collect(quit.GetStopToken())] { Start(items); });
    });
}

void CD3DSlideShow::Start(Items items)
{
    m_items = std::move(items);
    BuildOrder();
    if (m_items.size() < 2) {
        Q_EMIT TooFew();
        return End();
    }
    m_position = -1;
    Step(+1);
    if (!m_settings.musicFolder.isEmpty())
        StartMusic();
}

void CD3DSlideShow::StartMusic()
{
    m_threads.Start(QStringLiteral("Music"), [this, port = m_port, folder = m_settings.musicFolder](auto&) {
        port.Post([this, files = ListMusic(folder)] {
            m_music = m_isEnding ? nullptr : LoadSlideMusic(files);
            if (m_music && m_isPlaying && !m_film)
                m_music->Play();
            Q_EMIT Changed();
        });
    });
}

void CD3DSlideShow::SetMute(bool muted)
{
    m_isMuted = muted;
    if (m_film)
        m_film->SetMuted(muted);
    if (m_music)
        m_music->SetMuted(muted);
    Q_EMIT Changed();
}

// ---- Films

void CD3DSlideShow::BeginDisplay()
{
    if (!StartFilm())
        m_displayTimer.start(m_settings.displayMs, this);
}

// Only on the whole screen: a preview makes no noise.
bool CD3DSlideShow::StartFilm()
{
    const CD3DSlideShowItem& item = m_items[size_t(m_order[size_t(m_position)])];
    if (!m_bar || !item.entry || !item.entry->IsVideo())
        return false;
    m_filmFrame = std::make_shared<std::atomic_flag>();
    m_hasFilmFrames = false;
    const auto post = [port = m_port, film = m_filmFrame, this](const std::function<void()>& what) {
        port.Post([=, this] {
            if (film == m_filmFrame)
                what();
        });
    };
    m_film = LoadSlideFilm(item.path,
        {[=, this, film = m_filmFrame](const QImage& frame) {
             if (!film->test_and_set()) // else we are slower than the film
                 post([=, this] {
                     film->clear();
                     m_hasFilmFrames = true;
                     m_page.ShowFrame(frame);
                     update();
                 });
         },
            [=, this] { post([this] { OnFilmEnded(); }); }});
    if (!m_film)
        return false;
    if (m_music)
        m_music->Pause();
    m_film->SetMuted(m_isMuted);
    m_film->Play();
    Q_EMIT Changed();
    return true;
}

void CD3DSlideShow::OnFilmEnded()
{
    if (m_isDue)
        return; // the next slide is on its way
    if (m_hasFilmFrames)
        return Step(+1);
    EndFilm(); // its picture has to do
    if (m_isPlaying)
        m_displayTimer.start(m_settings.displayMs, this);
}

void CD3DSlideShow::EndFilm()
{
    m_filmFrame.reset();
    if (std::exchange(m_film, nullptr) && m_music && m_isPlaying)
        m_music->Play();
}

void CD3DSlideShow::BuildOrder()
{
    m_order.resize(m_items.size());
    std::iota(m_order.begin(), m_order.end(), 0);
    if (m_settings.order == SlideOrder::Backward)
        std::ranges::reverse(m_order);
    else if (m_settings.order == SlideOrder::Random)
        std::ranges::shuffle(m_order, *QRandomGenerator::global());
}

void CD3DSlideShow::Change(const SlideShowSettings& settings)
{
    const bool looksOther = settings.look != m_settings.look;
    m_settings = settings;
    if (looksOther) {
        m_page = CSlidePage(settings.look, ScreenPixels());
        m_isChanging = false;
        m_ready = {};
        m_loading = -1;
    }
    if (m_order.size() > 1)
        Step(+1); // shows what was chosen
}

QString CD3DSlideShow::GetCurrentPath() const
{
    return m_position < 0 || m_position >= GetItemCount() ? QString()
                                                          : m_items[size_t(m_order[size_t(m_position)])].path;
}

// ---- From slide to slide

void CD3DSlideShow::Step(int direction)
{
    const int count = GetItemCount();
    if (m_isEnding || count == 0)
        return;
    int position = m_position + direction;
    if (position >= count && !m_settings.repeat)
        return BeginFadeOut();
    position = (position + count) % count;
    m_displayTimer.stop();
    m_isDue = true;
    if (m_loading == position && !m_ready.picture.isNull())
        BeginChange();
    else
        Load(position);
}

void CD3DSlideShow::Load(int position)
{
    if (m_loading == position)
        return;
    m_loading = position;
    ++m_loadCount;
    m_ready = {};
    const CD3DSlideShowItem& item = m_items[size_t(m_order[size_t(position)])];
    PageOrder order;
    order.image = OpenImageShared(item.path);
    order.page = std::max(item.page, 0);
    order.box = m_page.GetWantedPictureSize();
    order.animate = false;
    order.colours = m_colours ? m_colours->GetForWindow(*this) : nullptr;
    m_loader.Load(std::move(order));
}

void CD3DSlideShow::OnLoaded(const ViewPage& page)
{
    if (!page.isComplete || m_loading < 0)
        return;
    if (!page.HasPixels())
        return OnUnreadable();
    const auto item = size_t(m_order[size_t(m_loading)]);
    if (std::exchange(m_items[item].page, page.page) < 0 && page.pageCount > 1
        && !page.isAnimated) { // each page is a slide
        const int first = int(m_items.size());
        Items pages;
        for (int number = 1; number < page.pageCount; ++number)
            pages.push_back({m_items[item].path, m_items[item].entry, number});
        m_items.insert(m_items.end(), pages.begin(), pages.end());
        std::vector<int> places(pages.size());
        std::iota(places.begin(), places.end(), first);
        m_order.insert(m_order.begin() + m_loading + 1, places.begin(), places.end());
    }
    LoadTexts(ToScreenColours(page));
}

// On a worker: the file may have to be read for them.
void CD3DSlideShow::LoadTexts(const QImage& picture)
{
    const DirEntryRefCountPtr entry = m_items[size_t(m_order[size_t(m_loading)])].entry;
    const QString header = m_settings.look.header.text, footer = m_settings.look.footer.text;
    if (!entry || (header.isEmpty() && footer.isEmpty()))
        return OnReady({picture});
    m_threads.Start(QStringLiteral("Slide texts"), [=, this, port = m_port, load = m_loadCount](auto&) {
        const Slide slide{picture, ExpandFieldPlaceholders(header, *entry), ExpandFieldPlaceholders(footer, *entry)};
        port.Post([this, load, slide] {
            if (load == m_loadCount && m_loading >= 0)
                OnReady(slide);
        });
    });
}

void CD3DSlideShow::OnReady(const Slide& slide)
{
    m_ready = slide;
    if (m_isDue)
        BeginChange();
}

// It leaves the show without a word.
void CD3DSlideShow::OnUnreadable()
{
    const int position = std::exchange(m_loading, -1);
    m_order.erase(m_order.begin() + position);
    if (position < m_position)
        --m_position;
    if (m_order.empty())
        return End();
    if (m_isDue || m_order.size() > 1)
        Load(position % GetItemCount());
}

void CD3DSlideShow::BeginChange()
{
    m_isDue = false;
    m_from = GrabScene();
    EndFilm();
    m_position = m_loading;
    m_page.Add(m_ready);
    m_ready = {};
    m_loading = -1;

    const auto& choice = m_settings.transitions;
    const SlideStyle style = m_page.GetStyle();
    m_transition = choice.empty() ? SlideTransition::None
                                  : choice[size_t(QRandomGenerator::global()->bounded(int(choice.size())))];
    if (style == SlideStyle::TwoUp || style == SlideStyle::FourUp)
        m_transition = SlideTransition::Fade; // into its place
    m_pageMoves
        = style == SlideStyle::Collage || (style == SlideStyle::PanAndZoom && m_transition <= SlideTransition::Fade);
    m_arrived = m_moved = 0;
    m_isChanging = false;
    if (!m_pageMoves)
        m_to = GrabScene();
    m_isChanging = true;
    m_frameClock.start();
    m_frameTimer.start(FrameMs, Qt::PreciseTimer, this);
    Q_EMIT Changed();
    Advance();
}

// The last slide goes to the background and the show ends.
void CD3DSlideShow::BeginFadeOut()
{
    m_isEnding = true;
    m_from = GrabScene();
    m_to = QImage(m_from.size(), QImage::Format_RGB32);
    m_to.fill(m_settings.look.background);
    m_transition = SlideTransition::Fade;
    m_pageMoves = false;
    m_arrived = 0;
    m_isChanging = true;
    m_frameClock.start();
    m_frameTimer.start(FrameMs, Qt::PreciseTimer, this);
}

void CD3DSlideShow::FinishChange()
{
    m_isChanging = false;
    m_from = m_to = {};
    if (m_isEnding)
        return End();
    if (m_page.GetStyle() != SlideStyle::PanAndZoom)
        m_frameTimer.stop();
    if (m_isPlaying)
        BeginDisplay();
    const int next = m_position + 1;
    if (next < GetItemCount() || m_settings.repeat)
        Load(next % GetItemCount());
}

void CD3DSlideShow::Advance()
{
    const double ms = double(m_frameClock.restart());
    if (m_isPlaying && (!m_isChanging || m_pageMoves))
        m_moved = std::min(m_moved + ms / (m_settings.displayMs + 2 * TransitionMs), 1.0);
    if (m_isChanging) {
        m_arrived = m_transition == SlideTransition::None && !m_pageMoves ? 1 : m_arrived + ms / TransitionMs;
        if (m_arrived >= 1) {
            m_arrived = 1;
            FinishChange();
        }
    }
    update();
}

void CD3DSlideShow::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_frameTimer.timerId())
        Advance();
    else if (event->timerId() == m_displayTimer.timerId()) {
        m_displayTimer.stop();
        Step(+1);
    } else if (event->timerId() == m_pointerTimer.timerId()) {
        m_pointerTimer.stop();
        if (m_isPlaying && (!m_bar || !m_bar->underMouse()))
            setCursor(Qt::BlankCursor);
    } else
        QWidget::timerEvent(event);
}

// ---- How it runs

void CD3DSlideShow::Play()
{
    m_isPlaying = true;
    m_frameClock.start();
    if (m_page.GetStyle() == SlideStyle::PanAndZoom)
        m_frameTimer.start(FrameMs, Qt::PreciseTimer, this);
    if (m_film)
        m_film->Play();
    else if (!m_isChanging && !m_isDue)
        BeginDisplay();
    if (m_music && !m_film)
        m_music->Play();
    Q_EMIT Changed();
}

void CD3DSlideShow::Pause()
{
    m_isPlaying = false;
    m_displayTimer.stop();
    if (!m_isChanging)
        m_frameTimer.stop();
    if (m_film)
        m_film->Pause();
    if (m_music)
        m_music->Pause();
    Q_EMIT Changed();
}

void CD3DSlideShow::End()
{
    m_isEnding = true;
    m_music.reset();
    EndFilm();
    m_frameTimer.stop();
    m_displayTimer.stop();
    m_loader.Stop();
    close();
}

void CD3DSlideShow::SetRandomOrder(bool on)
{
    const int current = m_position < 0 ? -1 : m_order[size_t(m_position)];
    m_settings.order = on ? SlideOrder::Random : SlideOrder::Forward;
    BuildOrder();
    const auto found = std::ranges::find(m_order, current);
    m_position = found == m_order.end() ? -1 : int(found - m_order.begin());
    m_loading = -1;
    m_ready = {};
    if (m_isDue || !m_isChanging)
        Load((m_position + 1) % GetItemCount());
    Q_EMIT Changed();
}

void CD3DSlideShow::SetRepeat(bool on)
{
    m_settings.repeat = on;
    Q_EMIT Changed();
}

void CD3DSlideShow::SetDisplayDuration(int ms)
{
    m_settings.displayMs = ms;
    if (m_displayTimer.isActive())
        m_displayTimer.start(ms, this);
    Q_EMIT Changed();
}

// ---- Drawing

void CD3DSlideShow::DrawScene(QPainter& painter) const
{
    if (!m_isChanging)
        return m_page.Draw(painter, m_moved, m_arrived);
    if (!m_pageMoves)
        return DrawSlideTransition(painter, m_transition, m_from, m_to, m_arrived);
    m_page.Draw(painter, m_moved, m_arrived);
    if (m_page.GetStyle() != SlideStyle::Collage || m_page.HasRestarted()) {
        painter.setOpacity(1 - m_arrived);
        painter.drawImage(0, 0, m_from);
    }
}

QImage CD3DSlideShow::GrabScene() const
{
    QImage scene(m_page.GetSize().expandedTo({1, 1}), QImage::Format_RGB32);
    QPainter painter(&scene);
    DrawScene(painter);
    return scene;
}

void CD3DSlideShow::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    painter.scale(1 / devicePixelRatioF(), 1 / devicePixelRatioF());
    DrawScene(painter);
}

void CD3DSlideShow::resizeEvent(QResizeEvent* event)
{
    QWidget::resizeEvent(event);
    EndFilm();
    m_page = CSlidePage(m_settings.look, ScreenPixels());
    m_isChanging = false;
    if (m_position >= 0) { // this slide again, in the new size
        m_loading = -1;
        m_isDue = true;
        Load(m_position);
    }
    if (m_bar)
        m_bar->Place();
}

// ---- Keys and mouse

void CD3DSlideShow::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Escape:
        return End();
    case Qt::Key_Backspace:
    case Qt::Key_PageUp:
    case Qt::Key_Left:
        return Previous();
    case Qt::Key_Space:
    case Qt::Key_PageDown:
    case Qt::Key_Right:
        return Next();
    case Qt::Key_P:
    case Qt::Key_Pause:
        return TogglePlaying();
    default:
        QWidget::keyPressEvent(event);
    }
}

void CD3DSlideShow::mouseReleaseEvent(QMouseEvent* event)
{
    if (!m_bar)
        return;
    if (event->button() == Qt::LeftButton)
        Next();
    else if (event->button() == Qt::RightButton)
        Previous();
    else if (event->button() == Qt::MiddleButton)
        TogglePlaying();
}

void CD3DSlideShow::mouseMoveEvent(QMouseEvent* event)
{
    const QPoint before = std::exchange(m_pointer, event->globalPosition().toPoint());
    if (!m_bar || before == m_pointer)
        return;
    unsetCursor();
    m_pointerTimer.start(PointerRestsMs, this);
    if (before != QPoint(-1, -1)) // the pointer that was there already asks for nothing
        m_bar->ShowBar();
}

void CD3DSlideShow::wheelEvent(QWheelEvent* event)
{
    m_wheel += event->angleDelta().y();
    if (std::abs(m_wheel) >= QWheelEvent::DefaultDeltasPerStep)
        Step(std::exchange(m_wheel, 0) < 0 ? +1 : -1);
}

void CD3DSlideShow::closeEvent(QCloseEvent* event)
{
    QWidget::closeEvent(event);
    Q_EMIT Ended();
}
