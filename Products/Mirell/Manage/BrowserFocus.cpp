// Which pane of the Manage window has the keyboard, how it gets to the next one, and what follows from that.
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Manage/CTaskPaneBar.h"
#include "Products/Mirell/Trees/CCategoryTreeBar.h"
#include "Products/Mirell/Trees/CCategoryTreeCtrl.h"
#include "Products/Mirell/Trees/CCollectionTreeBar.h"
#include "Products/Mirell/Trees/CCollectionTreeCtrl.h"
#include "Products/Mirell/ViewFilter/CViewFilterCtrl.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>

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

// From pane to pane, in the order in which they stand; the file list in the middle.
void CBrowser::CycleFocus(int direction)
{
    std::vector<QWidget*> stops{Pane(2001), Pane(2002), Pane(23400), Pane(1997), centralWidget(), m_address, Pane(2003),
        Pane(2007), Pane(CTaskPaneBar::Id)};
    std::erase_if(stops, [](const QWidget* stop) { return !stop->isVisible() || stop->visibleRegion().isEmpty(); });

    const auto now
        = std::ranges::find_if(stops, [](const QWidget* stop) { return Holds(stop, QApplication::focusWidget()); });
    const ptrdiff_t next = (now - stops.begin() + direction + std::ssize(stops)) % std::ssize(stops);
    QWidget* target = now == stops.end() ? centralWidget() : stops[static_cast<size_t>(next)];
    target->activateWindow();
    if (auto* pane = qobject_cast<CMirellDockingControlBar*>(target))
        pane->ShowAndActivate();
    else
        target->setFocus(Qt::TabFocusReason);
}

// While a path, a search or a new name is typed, keys don't rate, turn or move pictures. Those that lead away work.
bool CBrowser::IsKeyForTyping(const QKeyEvent& key)
{
    QWidget* const field = QApplication::focusWidget();
    if (!isActiveWindow() || !field || field->isWindow())
        return false;
    const auto* list = qobject_cast<QAbstractScrollArea*>(field->parentWidget()->parentWidget());
    const bool isRenaming = qobject_cast<QLineEdit*>(field) && list;
    if (!isRenaming && !(m_address->isAncestorOf(field) && field->testAttribute(Qt::WA_InputMethodEnabled)))
        return false;
    const QAction* const command = Actions().FindUser(key.keyCombination());
    return command && !QList{2035, 2229, 2235, 31190, 57602, 57665}.contains(command->data().toInt());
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
