#include "Products/Mirell/SlideShow/Engine/CD3DSlideShow.h"

#include "Common/Utils/ResourceLibrary.h"

#include <QRandomGenerator>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int TransitionMs = 750;
constexpr int LeastDisplayMs = 500;
constexpr int FrameMs = 15;

} // namespace

CD3DSlideShow::CD3DSlideShow(SlideShowSettings settings, QWidget* parent)
    : QWidget(parent)
    , m_settings(std::move(settings))
    , m_page(m_settings.look, {})
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    connect(&m_sound, &CSlideSound::Changed, this, &CD3DSlideShow::Changed);
    connect(&m_sound, &CSlideSound::ClipEnded, this, &CD3DSlideShow::OnClipEnded);
    connect(&m_sound, &CSlideSound::MusicEnded, this, [this] {
        if (std::exchange(m_waitsForMusic, false))
            Next();
    });
    connect(&m_sound, &CSlideSound::FrameCame, this, [this](const QImage& frame) {
        m_page.ShowFrame(frame);
        update();
    });
}

CD3DSlideShow::~CD3DSlideShow()
{
    m_port.Close();
}

void CD3DSlideShow::Start(std::function<Collected(const std::stop_token&)> collect)
{
    m_threads.Start(u"Slides"_s, [this, port = m_port, collect](CThreadStore::CQuitThread& quit) {
        port.Post([this, collected = collect(quit.GetStopToken())] {
            ShowNote(m_missing = collected.missing);
            Start(collected.items);
        });
    });
}

void CD3DSlideShow::Start(Items items)
{
    if (m_phase == Phase::Over)
        return;
    m_items = std::move(items);
    for (int index = 0; CD3DSlideShowItem & item : m_items)
        item.index = index++;
    if (m_items.empty()) // a single file may still have several pages
        return EndForTooFew();
    SortItems();
    GoTo(0, +1);
    if (m_settings.music.isEmpty())
        m_sound.SetMusicFolder(m_settings.musicFolder);
    else
        m_sound.SetMusic(m_settings.music, m_settings.musicPlay == MusicPlay::RoundAfterRound);
}

void CD3DSlideShow::Restart(Items items)
{
    m_phase = Phase::Display; // also after those that couldn't be shown
    show();
    ClearPage();
    ++m_loadCount; // what still comes belongs to the others
    m_ready.reset();
    m_audioFile.reset();
    m_position = -1;
    Start(std::move(items));
}

void CD3DSlideShow::EndForTooFew()
{
    Q_EMIT TooFew(m_missing);
    End();
}

void CD3DSlideShow::End()
{
    close();
}

void CD3DSlideShow::Change(const SlideShowSettings& settings)
{
    if (std::exchange(m_settings, settings).look != settings.look)
        ClearPage();
    Next();
}

// What was decoded for it is of no use any more.
void CD3DSlideShow::ClearPage()
{
    m_sound.EndClip();
    m_page = CSlidePage(m_settings.look, ScreenPixels());
    m_from = m_to = {};
    m_frameTimer.stop();
    if (m_phase != Phase::Over)
        m_phase = Phase::Display;
    m_coming = -1;
    m_isDue = false;
}

QString CD3DSlideShow::GetCurrentPath() const
{
    return m_position < 0 || m_position >= GetItemCount() ? QString() : m_items[size_t(m_position)].path;
}

// ---- The order

void CD3DSlideShow::SortItems()
{
    if (m_settings.order == SlideOrder::Random) {
        std::ranges::shuffle(m_items, *QRandomGenerator::global());
        return;
    }
    const int sign = m_settings.order == SlideOrder::Backward ? -1 : 1;
    std::ranges::sort(m_items, {}, [sign](const auto& item) { return std::pair(sign * item.index, item.page); });
}

// The slide on the screen stays; others follow it.
void CD3DSlideShow::SetRandomOrder(bool on)
{
    m_settings.order = on ? SlideOrder::Random : SlideOrder::Forward;
    if (m_position >= 0) {
        const CD3DSlideShowItem shown = m_items[size_t(m_position)];
        SortItems();
        const auto found = std::ranges::find_if(
            m_items, [&](const auto& item) { return item.index == shown.index && item.page == shown.page; });
        m_position = int(found - m_items.begin());
        m_coming = -1;
        std::exchange(m_isDue, false) ? Next() : LoadFollowing();
    }
    Q_EMIT Changed();
}

void CD3DSlideShow::Next()
{
    if (m_items.empty() || m_phase == Phase::FadeOut)
        return;
    const int next = GetAimedPosition() + 1;
    if (next < GetItemCount() || m_settings.repeat)
        GoTo(next % GetItemCount(), +1);
    else if (!m_isDue)
        BeginFadeOut();
}

void CD3DSlideShow::Previous()
{
    if (m_position < 0)
        return;
    const int count = GetItemCount();
    const int before = GetAimedPosition() - (m_isDue ? 1 : std::max(m_page.GetShownCount(), 1));
    if (m_settings.repeat)
        GoTo((before % count + count) % count, -1);
    else if (GetAimedPosition() > 0)
        GoTo(std::max(before, 0), -1);
}

void CD3DSlideShow::GoTo(int position, int direction)
{
    if (m_phase == Phase::Over)
        return;
    if (m_phase == Phase::FadeOut) // the person has thought better of it
        m_phase = Phase::Transition;
    m_displayTimer.stop();
    m_waitsForMusic = false;
    m_direction = direction;
    m_isDue = true;
    if (m_coming == position && m_ready)
        BeginChange();
    else
        Load(position);
}

// ---- Reading

void CD3DSlideShow::Load(int position)
{
    if (std::exchange(m_coming, position) == position)
        return;
    m_ready.reset();
    const CD3DSlideShowItem& item = m_items[size_t(position)];
    const SlideLook& look = m_settings.look;
    const SlideRequest request{item.kind == SlideKind::Picture ? m_page.GetWantedPictureSize() : m_page.GetSize(),
        look.gamma, m_colours ? m_colours(*this) : nullptr, look.header.GetShownText(), look.footer.GetShownText(),
        m_settings.playsItemSounds, look.colours};
    m_threads.QuitThread(m_loader, false);
    m_loader = m_threads.Start(
        u"Slide"_s, [this, port = m_port, item, request, load = ++m_loadCount](CThreadStore::CQuitThread& quit) {
            const Slide slide = item.source->Load(item.page, request, quit.GetStopToken());
            port.Post([this, load, slide] {
                if (load == m_loadCount && m_coming >= 0 && m_phase != Phase::Over)
                    OnLoaded(slide);
            });
        });
}

void CD3DSlideShow::LoadFollowing()
{
    if (!m_isDue && (m_position + 1 < GetItemCount() || m_settings.repeat))
        Load((m_position + 1) % GetItemCount());
}

void CD3DSlideShow::OnLoaded(const Slide& slide)
{
    if (slide.picture.isNull() && !slide.IsMedia())
        return OnUnreadable();
    m_lostInARow = 0;
    if (m_items[size_t(m_coming)].page < 0)
        AddPages(slide.pageCount);
    if (m_position < 0 && GetItemCount() < 2)
        return EndForTooFew();
    m_ready = slide;
    if (m_isDue)
        BeginChange();
}

// Each page is a slide. They are counted only now: a show of thousands of files begins at once.
void CD3DSlideShow::AddPages(int count)
{
    const auto first = m_items.begin() + m_coming;
    first->page = 0;
    if (count < 2)
        return;
    Items others(size_t(count - 1), *first);
    for (int page = 1; CD3DSlideShowItem & other : others)
        other.page = page++;
    m_items.insert(first + 1, others.begin(), others.end());
    if (m_position > m_coming)
        m_position += count - 1;
    Q_EMIT Changed();
}

void CD3DSlideShow::OnUnreadable()
{
    const int gone = std::exchange(m_coming, -1);
    m_items.erase(m_items.begin() + gone);
    ++m_lostInARow;
    const int count = GetItemCount();
    if (count == 0) {
        if (m_position >= 0)
            m_missing = Str(266504, "The pictures of this show can't be read any more.");
        return EndForTooFew();
    }
    if (gone <= m_position)
        m_position = std::max(m_position - 1, 0);
    Q_EMIT Changed();

    if (!std::exchange(m_isDue, false))
        return LoadFollowing();
    const int instead = m_direction < 0 ? gone - 1 : gone;
    if (m_settings.repeat || m_position < 0 || instead < count)
        GoTo(m_settings.repeat ? (instead + count) % count : std::clamp(instead, 0, count - 1), m_direction);
    else
        BeginFadeOut();
}

// ---- From slide to slide

void CD3DSlideShow::BeginChange()
{
    const QImage before = GrabScene();
    const bool isFirst = m_position < 0;
    const Slide slide = *std::exchange(m_ready, std::nullopt);
    m_goesOnSounding = m_audioFile && slide.audioFile && *m_audioFile == *slide.audioFile;
    if (!m_goesOnSounding)
        m_sound.EndClip();
    m_audioFile = slide.audioFile;
    m_isDue = false;
    const auto choice
        = isFirst ? m_settings.transitions : m_items[size_t(m_position)].transitions.value_or(m_settings.transitions);
    const int ownMs = isFirst ? 0 : m_items[size_t(m_position)].transitionMs;
    m_transitionMs = ownMs > 0 ? ownMs : TransitionMs;
    m_position = std::exchange(m_coming, -1);
    m_page.Add(slide, (GetDisplayMs() + m_transitionMs) / 1000.0);
    if (m_position == 0 && !isFirst && m_settings.musicPlay == MusicPlay::WithEachRound)
        m_sound.RestartMusic();

    const SlideStyle style = m_page.GetStyle();
    m_transition = choice.empty() || isFirst ? SlideTransition::None
                                             : choice[size_t(QRandomGenerator::global()->bounded(int(choice.size())))];
    if (style == SlideStyle::TwoUp || style == SlideStyle::FourUp)
        m_transition = SlideTransition::Fade; // into its place
    m_pageMoves
        = style == SlideStyle::Collage || (style == SlideStyle::PanAndZoom && m_transition <= SlideTransition::Fade);
    m_arrived = m_moved = 0;
    m_from = {};
    if (!m_pageMoves)
        m_to = GrabScene();
    m_from = before;
    m_phase = Phase::Transition;
    StartFrames();
    Q_EMIT Changed();
    Advance();
}

// The last slide goes to the background and the show ends.
void CD3DSlideShow::BeginFadeOut()
{
    m_displayTimer.stop();
    m_from = GrabScene();
    m_to = QImage(m_from.size(), QImage::Format_RGB32);
    m_to.fill(m_settings.look.background);
    m_transition = SlideTransition::Fade;
    m_transitionMs = TransitionMs;
    m_pageMoves = false;
    m_arrived = 0;
    m_phase = Phase::FadeOut;
    StartFrames();
}

void CD3DSlideShow::StartFrames()
{
    m_frameClock.start();
    m_frameTimer.start(FrameMs, Qt::PreciseTimer, this);
}

void CD3DSlideShow::Advance()
{
    const double ms = double(m_frameClock.restart());
    const bool isChanging = m_phase != Phase::Display;
    if (m_isPlaying && (!isChanging || m_pageMoves))
        m_moved = std::min(m_moved + ms / (GetDisplayMs() + m_transitionMs), 1.0);
    update();
    if (!isChanging)
        return;
    const bool isCut = m_transition == SlideTransition::None && !m_pageMoves;
    m_arrived = isCut ? 1 : std::min(m_arrived + ms / m_transitionMs, 1.0);
    if (m_arrived >= 1)
        FinishChange();
}

void CD3DSlideShow::FinishChange()
{
    if (m_phase == Phase::FadeOut) {
        if (!m_settings.repeat && m_lostInARow > 1) { // a single damaged one is passed over
            m_missing = Str(266588, "The last pictures of this show can't be read. Their drive may have gone.");
            return EndForTooFew();
        }
        if (!m_settings.repeat)
            return End();
        ClearPage(); // it was switched on at the last moment
        return Next();
    }
    m_phase = Phase::Display;
    m_from = m_to = {};
    if (!m_isPlaying || m_page.GetStyle() != SlideStyle::PanAndZoom)
        m_frameTimer.stop();
    if (m_isDue)
        return;
    BeginDisplay();
    LoadFollowing();
}

void CD3DSlideShow::BeginDisplay()
{
    const SlideKind kind = m_items[size_t(m_position)].kind;
    m_shownMs = 0;
    m_waitsForClip = kind != SlideKind::Picture;
    if (m_waitsForClip)
        m_sound.StartClip(kind == SlideKind::Film ? CSlideSound::Clip::Film : CSlideSound::Clip::Sound,
            std::make_shared<const QString>(GetCurrentPath()), m_page.GetSize());
    else if (m_audioFile && !m_goesOnSounding)
        m_sound.StartClip(CSlideSound::Clip::PictureSound, m_audioFile);
    RunDisplayClock();
}

// For what is left of the slide's time.
void CD3DSlideShow::RunDisplayClock()
{
    if (!m_isPlaying || m_isDue || m_waitsForClip || m_position < 0 || m_phase != Phase::Display || m_settings.isManual)
        return;
    m_displayClock.start();
    m_displayTimer.start(std::max(GetDisplayMs() - m_shownMs, LeastDisplayMs), this);
}

int CD3DSlideShow::GetDisplayMs() const
{
    const int own = m_position < 0 || m_position >= GetItemCount() ? 0 : m_items[size_t(m_position)].displayMs;
    return own > 0 ? own : m_settings.displayMs;
}

// The time of a slide is over.
void CD3DSlideShow::OnTimeOver()
{
    m_displayTimer.stop();
    m_waitsForMusic = m_settings.musicPlay == MusicPlay::Once && !m_settings.repeat && m_position + 1 == GetItemCount()
        && m_sound.IsMusicLeft();
    if (!m_waitsForMusic)
        Next();
}

void CD3DSlideShow::OnClipEnded(bool wasPlayed)
{
    if (!std::exchange(m_waitsForClip, false) || m_isDue)
        return;
    if (wasPlayed && m_isPlaying)
        Next();
    else
        RunDisplayClock(); // its picture or its name has to do
}

// ---- How it runs

void CD3DSlideShow::Play()
{
    if (std::exchange(m_isPlaying, true) || m_phase == Phase::Over)
        return;
    if (m_phase != Phase::Display || m_page.GetStyle() == SlideStyle::PanAndZoom)
        StartFrames();
    RunDisplayClock();
    m_sound.SetPlaying(true);
}

void CD3DSlideShow::Pause()
{
    m_isPlaying = false;
    if (m_displayTimer.isActive())
        m_shownMs += int(m_displayClock.elapsed());
    m_displayTimer.stop();
    m_frameTimer.stop();
    m_sound.SetPlaying(false);
}

void CD3DSlideShow::SetRepeat(bool on)
{
    m_settings.repeat = on;
    Q_EMIT Changed();
}

void CD3DSlideShow::SetDisplayDuration(int ms)
{
    m_settings.displayMs = ms;
    for (CD3DSlideShowItem& item : m_items)
        item.displayMs = 0; // the person wants them all so
    if (m_displayTimer.isActive()) {
        m_shownMs += int(m_displayClock.elapsed());
        RunDisplayClock();
    }
    Q_EMIT Changed();
}
