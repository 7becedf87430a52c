// The Viewer goes on by itself, or hands its listing to the slide show.
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/SlideShow/StartSlideShow.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/Viewer.h"

#include <QApplication>

using namespace orv;

void Viewer::TakeAdvanceCommands()
{
    m_advanceTimer.callOnTimeout(this, &Viewer::Advance);
    const auto hasSeveral = [this](CmdUI& ui) { ui.enabled = m_listing.GetCount() > 1 || HasPages(); };
    OnToggle(
        Cmd::ToggleAdvancing, [this] { return m_isAdvancing; },
        [this](bool on) { on ? StartAdvancing() : StopAdvancing(); }, hasSeveral);
    On(
        Cmd::PauseAdvancing, Cmd::ResumeAdvancing, [this](int id) { m_isPaused = id == Cmd::PauseAdvancing; },
        [this](CmdUI& ui) { ui.enabled = m_isAdvancing && m_isPaused == (ui.id == Cmd::ResumeAdvancing); });

    // These steps follow its order, and it goes on from there.
    for (const int id : {Cmd::NextInOrder, Cmd::PreviousInOrder}) {
        const auto kind = [this, id] { return id == Cmd::NextInOrder ? GetPlayKind() : Reversed(GetPlayKind()); };
        On(
            id, [this, kind] { GoToItem(m_order.NextIndex(kind(), m_currentIndex, ViewerOptions()->ssWrap)); },
            [this, kind](CmdUI& ui) {
                ui.enabled = m_listing.GetCount() > 1
                    && (ViewerOptions()->ssWrap || m_order.Peek(kind(), m_currentIndex) >= 0);
            });
    }

    for (const auto& [id, start] : {std::pair{Cmd::ViewSlideShow, SlideShowStart::AtOnce},
             {Cmd::ViewSlideShowSettings, SlideShowStart::AfterSettings}})
        On(
            id,
            [this, start = start] {
                StopAdvancing();
                StartSlideShow(*this, {{}, m_listing, true}, start);
            },
            hasSeveral);
}

StepKind Viewer::GetPlayKind() const
{
    return m_playKind.value_or(
        StepKind(std::clamp<int>(ViewerOptions()->ssSequenceMode, 0, int(StepKind::ShuffledNext))));
}

void Viewer::StartAdvancing()
{
    m_isAdvancing = !m_listing.IsEmpty(); // the others of its folder may still come
    m_isPaused = false;
    if (GetPlayKind() == StepKind::ShuffledNext && m_order.Peek(GetPlayKind(), m_currentIndex) < 0)
        m_order.BuildShuffledOrder(m_currentIndex);
    OnPageChanged(); // the time counts from when the picture can be seen
}

void Viewer::StopAdvancing()
{
    m_advanceTimer.stop();
    if (!std::exchange(m_isAdvancing, false))
        return;
    UpdatePageView();
    Actions().ScheduleUpdate();
}

void Viewer::Advance()
{
    // Nothing changes behind a question or a menu: they are about this picture.
    if (m_isPaused || QApplication::activeModalWidget() || QApplication::activePopupWidget())
        return;
    const ViewPage& page = m_view->GetPage();
    if (HasPages() && (page.page + 1 < page.pageCount || m_listing.GetCount() == 1)) {
        m_advanceTimer.stop();
        return m_view->SetPage((page.page + 1) % page.pageCount);
    }
    const int next = m_order.NextIndex(GetPlayKind(), m_currentIndex, ViewerOptions()->ssWrap);
    if (next == m_currentIndex || !GoToItem(next))
        StopAdvancing();
}
