// Which pane of the Manage window has the keyboard, how it gets to the next one, and what follows from that.
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Manage/Commands.h"
#include "Products/Mirell/Manage/CTaskPaneBar.h"
#include "Products/Mirell/ViewFilter/CPathBox.h"
#include "Products/Mirell/ViewFilter/CViewFilterCtrl.h"

#include <QApplication>

namespace {

const char* GetListContext(const CSelectionProperties& selection)
{
    if (selection.count == 0)
        return "Nothing";
    if (selection.allImages && selection.count == 1)
        return selection.hasNotEncodable ? "UnwritablePicture" : "Picture";
    if (selection.allImages)
        return selection.hasNotEncodable ? "UnwritablePictures" : "Pictures";
    if (selection.count == 1 && selection.hasFolders)
        return "ListedFolder";
    return selection.allArchives ? "Archives" : "Others";
}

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
    if (Holds(centralWidget(), focused))
        return SetActivePane(nullptr);
    if (m_neighbourWidget && m_neighbourWidget->isAncestorOf(focused))
        return SetActivePane(m_neighbour.get());
    for (const ManagePane& pane : m_paneList)
        if (pane.focus != FocusPaneId::None && Holds(pane.bar, focused))
            return SetActivePane(&pane);
}

void CBrowser::SetActivePane(const ManagePane* pane)
{
    if (std::exchange(m_active, pane) == pane)
        return;
    // Properties and the like are about what was selected last.
    if (pane && pane->entries && pane->source != EntrySource::TreeFolder)
        SetMeantBasket(pane);
    else if (!pane || (pane->focus != FocusPaneId::Properties && pane->focus != FocusPaneId::Other))
        SetMeantBasket(nullptr);
    Actions().ScheduleUpdate();
    UpdateStatusBar();
}

void CBrowser::SetNeighbour(QWidget& widget, const ManagePane& pane)
{
    m_neighbour = std::make_unique<const ManagePane>(pane);
    m_neighbourWidget = &widget;
}

void CBrowser::NeighbourEntriesChanged()
{
    Actions().ScheduleUpdate();
    if (IsNeighbourMeant()) {
        Q_EMIT m_fileList->SelectionChanged();
        UpdateStatusBar();
    }
}

const ManagePane* CBrowser::GetBasket() const
{
    return IsNeighbourMeant() ? nullptr : m_basket;
}

void CBrowser::SetMeantBasket(const ManagePane* pane)
{
    if (std::exchange(m_basket, pane) != pane)
        Q_EMIT m_fileList->SelectionChanged();
}

// Qt keeps a pane behind another one's tab outside the window, and tabs that a hidden side leaves, too, where Tab would
// still stop.
bool CBrowser::focusNextPrevChild(bool next)
{
    const auto isUnseen = [this] {
        const QWidget* const focus = focusWidget();
        if (!focus) // below a dialog, nothing takes the keyboard
            return false;
        if (focus->parentWidget() == this && !rect().intersects(focus->geometry())) // tabs
            return true;
        return std::ranges::any_of(Panes(), [focus](const CMirellDockingControlBar* pane) {
            return pane->isAncestorOf(focus) && pane->visibleRegion().isEmpty();
        });
    };
    const ManagePane* const active = m_active;
    bool moved = false;
    do {
        m_active = active; // not one that was only passed
        moved = CModeFrameWnd::focusNextPrevChild(next);
    } while (moved && isUnseen());
    return moved;
}

// From pane to pane, in the order in which they stand; the file list in the middle.
void CBrowser::CycleFocus(int direction)
{
    std::vector<QWidget*> stops, after{centralWidget(), m_address};
    if (m_neighbourWidget)
        stops.push_back(m_neighbourWidget);
    for (const ManagePane& pane : m_paneList)
        if (pane.isFocusStop)
            (pane.place.side == Qt::LeftDockWidgetArea ? stops : after).push_back(pane.bar);
    stops.insert(stops.end(), after.begin(), after.end());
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
    const bool isListMeant = !m_active || (m_active == m_basket && GetSelectedCount(EntrySource::Selection) > 0);
    const char* context = isListMeant ? GetListContext(GetSelectionProperties())
        : m_active->taskContext       ? m_active->taskContext()
                                      : "Nothing";
    static_cast<CTaskPaneBar*>(Pane(Cmd::TasksPane))->SetContext(QString::fromLatin1(context));
}
