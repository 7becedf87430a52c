// Which pane of the Manage window has the keyboard, how it gets to the next one, and what follows from that.
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Manage/CTaskPaneBar.h"
#include "Products/Mirell/Trees/CCategoryTreeBar.h"
#include "Products/Mirell/Trees/CCategoryTreeCtrl.h"
#include "Products/Mirell/Trees/CCollectionTreeBar.h"
#include "Products/Mirell/Trees/CCollectionTreeCtrl.h"
#include "Products/Mirell/ViewFilter/CPathBox.h"
#include "Products/Mirell/ViewFilter/CViewFilterCtrl.h"

#include <QApplication>

namespace {

// By the number of the pane.
constexpr std::pair<int, FocusPaneId> s_panes[] = {
    {2001, FocusPaneId::FolderTree},
    {1997, FocusPaneId::Favorites},
    {2002, FocusPaneId::CatalogTree},
    {23400, FocusPaneId::CollectionTree},
    {2007, FocusPaneId::Search},
    {2003, FocusPaneId::Properties},
};

// The content of a pane may be in a window of its own, or slid out at the edge.
bool Holds(const QWidget* place, const QWidget* widget)
{
    if (const auto* pane = qobject_cast<const CMirellDockingControlBar*>(place))
        place = pane->Content();
    return place && place->isAncestorOf(widget);
}

} // namespace

void CBrowser::OnFocusChanged(const QWidget* focused)
{
    FocusPaneId active = Holds(centralWidget(), focused) ? FocusPaneId::FileList : m_activePane;
    for (const auto& [pane, id] : s_panes)
        if (Holds(Pane(pane), focused))
            active = id;
    if (std::exchange(m_activePane, active) != active) {
        Actions().ScheduleUpdate();
        UpdateStatusBar();
    }
}

// Qt keeps a pane behind another one's tab outside the window, where Tab would still stop.
bool CBrowser::focusNextPrevChild(bool next)
{
    const auto isUnseen = [this] {
        return std::ranges::any_of(Panes(), [this](const CMirellDockingControlBar* pane) {
            return pane->isAncestorOf(focusWidget()) && pane->visibleRegion().isEmpty();
        });
    };
    const FocusPaneId active = m_activePane;
    bool moved = false;
    do {
        m_activePane = active; // not one that was only passed
        moved = CModeFrameWnd::focusNextPrevChild(next);
    } while (moved && isUnseen());
    return moved;
}

// From pane to pane, in the order in which they stand; the file list in the middle.
void CBrowser::CycleFocus(int direction)
{
    std::vector<QWidget*> stops{Pane(2001), Pane(2002), Pane(23400), Pane(1997), centralWidget(), m_address, Pane(2003),
        Pane(2007), Pane(CTaskPaneBar::Id)};
    std::erase_if(stops, [](const QWidget* stop) { // also a pane behind another one's tab
        return !stop->isVisible() || (qobject_cast<const QDockWidget*>(stop) && stop->visibleRegion().isEmpty());
    });

    const auto now
        = std::ranges::find_if(stops, [](const QWidget* stop) { return Holds(stop, QApplication::focusWidget()); });
    const ptrdiff_t next = (now - stops.begin() + direction + std::ssize(stops)) % std::ssize(stops);
    QWidget* target = now == stops.end() ? centralWidget() : stops[static_cast<size_t>(next)];
    target->activateWindow();
    if (auto* pane = qobject_cast<CMirellDockingControlBar*>(target))
        pane->ShowAndActivate();
    else
        (target == m_address ? m_address->GetPathBox() : target)->setFocus(Qt::TabFocusReason);
}

void CBrowser::UpdateTaskPaneContext()
{
    const auto context = [this] {
        switch (m_activePane) {
        case FocusPaneId::FolderTree:
            return GetFolderTreeContext(GetFocusedEntry(EntrySource::Selection));
        case FocusPaneId::CatalogTree:
            return GetCatalogContext(m_catalog->GetTreeCtrl()->GetTarget());
        case FocusPaneId::CollectionTree:
            return m_collections->GetTreeCtrl()->GetTarget().TakesPictures() ? TaskContext::Collection
                                                                             : TaskContext::Collections;
        case FocusPaneId::FileList:
            return GetFileListContext(GetSelectionProperties());
        case FocusPaneId::Properties:
            return GetPropertiesContext(GetSelectionProperties());
        case FocusPaneId::Search:
            return TaskContext::Search;
        default:
            return TaskContext::None;
        }
    };
    static_cast<CTaskPaneBar*>(Pane(CTaskPaneBar::Id))->SetContext(context());
}
