// The commands of the Manage window itself. Those of the file list and the trees stand beside these.
#include "Common/Settings/CCategoryTreeOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/CHelpLauncher.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellToolBar.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Properties/CPropertyBar2.h"
#include "Products/Mirell/Search/CSearchBar.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Trees/CCategoryAccelUpdater.h"
#include "Products/Mirell/Trees/CCategoryTreeBar.h"
#include "Products/Mirell/Trees/CCategoryTreeCtrl.h"
#include "Products/Mirell/Trees/CFolderTreeCtrl.h"
#include "Products/Mirell/ViewFilter/CPathBox.h"
#include "Products/Mirell/ViewFilter/CQuickSearch.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"
#include "Products/Mirell/ViewFilter/CViewFilterCtrl.h"

#include <QLineEdit>
#include <QMenuBar>
#include <QMouseEvent>
#include <QTreeView>

namespace {

int GetHelpTopic(FocusPaneId pane)
{
    constexpr std::pair<FocusPaneId, int> topics[] = {{FocusPaneId::FileList, 20}, {FocusPaneId::FolderTree, 21},
        {FocusPaneId::CatalogTree, 22}, {FocusPaneId::Search, 24}, {FocusPaneId::Properties, 26}};
    const auto* found = std::ranges::find(topics, pane, &std::pair<FocusPaneId, int>::first);
    return found == std::end(topics) ? 0 : found->second;
}

} // namespace

// What has the keyboard is asked first: "Delete" means the folder while the tree has it.
bool CBrowser::OnCmdMsg(int id, CmdUI* ui)
{
    CommandTarget* pane = IsActivated() ? GetActiveTarget() : nullptr;
    return (pane && pane->OnCmdMsg(id, ui)) || (id == 2031 && m_filter && OnDeleteFromCollection(ui))
        || (m_fileList && m_fileList->OnCmdMsg(id, ui)) || (m_properties && m_properties->OnCmdMsg(id, ui))
        || (m_preview && m_preview->OnCmdMsg(id, ui)) || CModeFrameWnd::OnCmdMsg(id, ui);
}

void CBrowser::TakeCommands()
{
    On(
        ModeCommand(AppMode::Manage), [] {}, [](CmdUI& ui) { ui.checkable = ui.checked = true; });

    TakeOpenCommands();
    TakeWindowCommands();
    TakeListingCommands();
    TakeItemCommands();
    TakeSoundCommands();
    TakeCatalogMenuCommands();
    TakePaneCommands();
    TakeMatchCommands();
}

void CBrowser::TakeWindowCommands()
{
    On(2024, [this] { Application()->OpenManageWindow(GetTargetFolder()); });
    On(57602, [this] { close(); });
    On(57665, [] { Application()->GetModeRegistry().CloseAllModeFrames(); });
    On(
        2075, [this] { SetFullScreen(!isFullScreen()); },
        [this](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = isFullScreen();
        });
    On(31190, [this] {
        if (CQuickSearch* search = m_address->GetQuickSearch())
            search->setFocus();
    });
    On(2194, [this] { m_address->GetPathBox()->ShowDropDown(); });
    On(2035, [this] { static_cast<CSearchBar*>(Pane(CSearchBar::Id))->PrepareFor(GetActivePane()); });
    if (const orv::CHelpLauncher help(QString::fromUtf16(orv::ApplicationKeyPath)); help.HasHelp()) {
        On(57670, [help] { help.ShowTopic(0); });
        On(29790, [help] { help.ShowTopic(102227); });
        On(2211, [this, help] { help.ShowTopic(GetHelpTopic(m_activePane)); });
    }
    On(
        2162, [this] { SetFullScreen(false); }, [this](CmdUI& ui) { ui.enabled = isFullScreen(); });
    On(2235, [this] { CycleFocus(+1); });
    On(2229, [this] { CycleFocus(-1); });
}

bool CBrowser::eventFilter(QObject* object, QEvent* event)
{
    // While a name is typed in a tree, keys don't rate, turn or move pictures.
    if (event->type() == QEvent::ShortcutOverride && qobject_cast<QLineEdit*>(object)
        && qobject_cast<QTreeView*>(object->parent() ? object->parent()->parent() : nullptr)) {
        event->accept();
        return true;
    }
    // The two buttons at the side of a mouse.
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick) {
        const Qt::MouseButton button = static_cast<QMouseEvent*>(event)->button();
        const auto* widget = qobject_cast<QWidget*>(object);
        if (widget && widget->window() == this && (button == Qt::BackButton || button == Qt::ForwardButton)) {
            button == Qt::BackButton ? m_filter->GoBack() : m_filter->GoForward();
            return true;
        }
    }
    return CModeFrameWnd::eventFilter(object, event);
}

void CBrowser::TakePaneCommands()
{
    // Show without hiding again, for the keyboard.
    constexpr std::pair<int, int> shown[]
        = {{1568, 2001}, {1569, 2002}, {1570, 2007}, {1572, 2006}, {1573, 2003}, {1577, 1997}};
    for (const auto& [command, pane] : shown)
        On(
            command, [this, pane = pane] { Pane(pane)->ShowAndActivate(); },
            [this, pane = pane](CmdUI& ui) { ui.enabled = Pane(pane); });

    const auto bar = [this](int command, auto window) {
        On(
            command,
            [this, window] {
                window()->setVisible(window()->isHidden());
                UpdateStatusBar();
            },
            [window](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = window() && !window()->isHidden();
            });
    };
    bar(2149, [this]() -> QWidget* { return GetMenuCaptionBar()->Menu(); });
    bar(2151, [this]() -> QWidget* { return StatusBar(); });
    bar(2154, [this]() -> QWidget* { return m_toolBar; });

    On(2029, [this] { OnCmdMsg(CPropertyBar2::Id, nullptr); });
    On(2435, [this] { m_properties->ActivateTab(CPropertyBar2::Metadata); });
    On(2436, [this] { m_properties->FocusField(MDSF_IPTC_KEYWORDS); });
    On(2107, [this] { ResetToDefaultWorkspace(); });
    On(
        2016, [this] { Customize(); },
        [this](CmdUI& ui) {
            ui.enabled = (m_toolBar && !m_toolBar->isHidden())
                || GetOptions()->Get<orv::CFileListOptions>()->showFilelistToolbar;
        });
    On(
        2181, [this] { SetAllPanesHidden(!AreAllPanesHidden()); },
        [this](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = AreAllPanesHidden();
            ui.enabled = !isFullScreen();
        });
}

// Whether pictures must have all of the chosen categories or keywords, or one of them.
void CBrowser::TakeMatchCommands()
{
    using orv::CCategoryTreeOptions;
    constexpr struct {
        int command;
        orv::Option<bool> CCategoryTreeOptions::*setting;
        bool all;
    } matches[] = {
        {2990, &CCategoryTreeOptions::categoryTreeMatchAll, true},
        {2991, &CCategoryTreeOptions::categoryTreeMatchAll, false},
        {22617, &CCategoryTreeOptions::keywordTreeMatchAll, true},
        {22618, &CCategoryTreeOptions::keywordTreeMatchAll, false},
    };
    const auto change = [this](orv::Option<bool> CCategoryTreeOptions::*setting, bool value) {
        (*GetOptions()->Get<CCategoryTreeOptions>().Lock()).*setting = value;
        if (const CHistoryItem& state = m_filter->GetState(); state.mode == ViewFilterMode::Catalog)
            m_filter->SetCatalogSelection(CatalogSelection(state.catalog));
        else if (state.collections.size() > 1) // they match as categories do
            m_filter->SetCollections(std::vector(state.collections));
    };
    for (const auto& [command, setting, all] : matches)
        On(
            command, [change, setting = setting, all = all] { change(setting, all); },
            [this, setting = setting, all = all](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = (*GetOptions()->Get<CCategoryTreeOptions>().Lock()).*setting == all;
            });
    const auto target = [this] {
        const CCategoryTreeCtrl* tree = m_catalog->GetTreeCtrl();
        return tree ? tree->GetTarget() : CatalogTreeItem();
    };
    On(
        124030, [this, target] { m_categoryKeys->AskForKeys(target()); },
        [target](CmdUI& ui) { ui.enabled = target().IsOwn(); });

    const auto withBelow
        = [this]() -> bool { return GetOptions()->Get<CCategoryTreeOptions>()->categoryTreeIncludeSubCategories; };
    On(
        2099, [change, withBelow] { change(&CCategoryTreeOptions::categoryTreeIncludeSubCategories, !withBelow()); },
        [withBelow](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = withBelow();
        });
}
