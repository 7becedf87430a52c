#include "Products/Mirell/View/CAdvancing.h"

#include "Common/Settings/COptions.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/SlideShow/StartSlideShow.h"
#include "Products/Mirell/Sound/CSoundInView.h"
#include "Products/Mirell/View/CImageFlipperDlg.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CViewFilms.h"
#include "Products/Mirell/View/CViewMode.h"

#include <QApplication>

using namespace orv;

CAdvancing::CAdvancing(IViewerHost& host)
    : CViewerFeature(host)
    , m_mode(host.Get<CViewMode>())
{
    TakeCommands();
    m_timer.callOnTimeout(this, &CAdvancing::Advance);
    Frame().installEventFilter(this);
    connect(&m_mode.View(), &ImageView::PageChanged, this, &CAdvancing::CountFromNow);
    connect(&Listing(), &CViewerListing::Replaced, this, &CAdvancing::Stop);
    connect(&Listing(), &CViewerListing::Stepped, this, &CAdvancing::Stop); // the person takes over
    connect(&Listing(), &CViewerListing::CurrentChanged, this, [this] {
        m_timer.stop();
        Listing().GetCount() < 2 ? Stop() : CountFromNow();
        if (m_isAdvancing && m_host.GetOptions()->Get<CViewerOptions>()->ssPlayAudio)
            m_host.Get<CSoundInView>().PlayIfAny();
    });
}

void CAdvancing::TakeCommands()
{
    const auto hasSeveral = [this](CmdUI& ui) { ui.enabled = Listing().GetCount() > 1 || m_mode.HasPages(); };
    OnToggle(
        Cmd::ToggleAdvancing, [this] { return m_isAdvancing; }, [this](bool on) { on ? Start() : Stop(); }, hasSeveral);
    On(Cmd::AdvancingSettings, [this] {
        if (CImageFlipperDlg(&Frame(), m_host.GetOptions()->Get<CViewerOptions>()).exec() != QDialog::Accepted)
            return;
        m_playKind.reset();
        Start();
    });
    On(
        Cmd::PauseAdvancing, Cmd::ResumeAdvancing, [this](int id) { m_isPaused = id == Cmd::PauseAdvancing; },
        [this](CmdUI& ui) { ui.enabled = m_isAdvancing && m_isPaused == (ui.id == Cmd::ResumeAdvancing); });

    // These steps follow its order, and it goes on from there.
    for (const int id : {Cmd::NextInOrder, Cmd::PreviousInOrder}) {
        const auto kind = [this, id] { return id == Cmd::NextInOrder ? GetPlayKind() : Reversed(GetPlayKind()); };
        On(
            id,
            [this, kind] { Listing().GoTo(Listing().Order().NextIndex(kind(), Listing().GetCurrentIndex(), Wraps())); },
            [this, kind](CmdUI& ui) {
                ui.enabled = Listing().GetCount() > 1
                    && (Wraps() || Listing().Order().Peek(kind(), Listing().GetCurrentIndex()) >= 0);
            });
    }

    const auto showSlides = [this](SlideShowStart start) {
        Stop();
        StartSlideShow(Frame(), {{}, Listing().GetEntries(), true}, start);
    };
    On(
        Cmd::ViewSlideShow, [showSlides] { showSlides(SlideShowStart::AtOnce); }, hasSeveral);
    On(
        Cmd::ViewSlideShowSettings, [showSlides] { showSlides(SlideShowStart::AfterSettings); }, hasSeveral);
}

StepKind CAdvancing::GetPlayKind() const
{
    const int usual = m_host.GetOptions()->Get<CViewerOptions>()->ssSequenceMode;
    return m_playKind.value_or(StepKind(std::clamp(usual, 0, int(StepKind::ShuffledNext))));
}

bool CAdvancing::Wraps() const
{
    return m_host.GetOptions()->Get<CViewerOptions>()->ssWrap;
}

void CAdvancing::Start()
{
    if (Listing().GetCount() == 0) // with one, the others of its folder may still come
        return;
    m_isAdvancing = true;
    m_isPaused = false;
    const int current = Listing().GetCurrentIndex();
    if (GetPlayKind() == StepKind::ShuffledNext && Listing().Order().Peek(GetPlayKind(), current) < 0)
        Listing().Order().BuildShuffledOrder(current);
    m_mode.SetPlaying(GetPlayKind());
    CountFromNow();
}

void CAdvancing::Stop()
{
    m_timer.stop();
    if (std::exchange(m_isAdvancing, false))
        m_mode.SetPlaying({});
}

void CAdvancing::CountFromNow()
{
    if (m_isAdvancing && m_mode.View().GetPage().isComplete && !m_timer.isActive())
        m_timer.start(m_host.GetOptions()->Get<CViewerOptions>()->ssFlipDelay);
}

void CAdvancing::Advance()
{
    // Films and what is spoken take their own time. Nothing changes behind a question or a menu: they are about this
    // picture.
    if (m_isPaused || m_host.Get<CViewFilms>().IsPlaying() || m_host.Get<CSoundInView>().IsPlaying()
        || QApplication::activeModalWidget() || QApplication::activePopupWidget())
        return;
    const ViewPage& page = m_mode.View().GetPage();
    if (m_mode.HasPages() && (page.page + 1 < page.pageCount || Listing().GetCount() == 1)) {
        m_timer.stop();
        return m_mode.View().SetPage((page.page + 1) % page.pageCount);
    }
    const int next = Listing().Order().NextIndex(GetPlayKind(), Listing().GetCurrentIndex(), Wraps());
    if (next == Listing().GetCurrentIndex())
        return Stop();
    constexpr int LookAgainMs = 50; // rather late than half a picture
    if (m_host.GetOptions()->Get<CViewerOptions>()->autoFlipReady
        && m_mode.IsReadingAhead(Listing().GetEntries().GetAt(next)))
        return m_timer.start(LookAgainMs);
    Listing().GoTo(next);
}

bool CAdvancing::eventFilter(QObject* /*object*/, QEvent* event)
{
    if (event->type() == QEvent::WindowStateChange && Frame().isMinimized())
        Stop();
    return false;
}
