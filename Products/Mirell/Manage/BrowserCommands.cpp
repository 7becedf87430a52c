// The commands of the Manage window itself. Those of the file list and the trees stand beside these.
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellToolBar.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Manage/Commands.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/ViewFilter/CPathBox.h"
#include "Products/Mirell/ViewFilter/CQuickSearch.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"
#include "Products/Mirell/ViewFilter/CViewFilterCtrl.h"

#include <QLineEdit>
#include <QMenuBar>
#include <QMouseEvent>
#include <QTreeView>

// What has the keyboard is asked first: "Delete" means the folder while the tree has it.
bool CBrowser::OnCmdMsg(int id, CmdUI* ui)
{
    if (!ui && m_fileList)
        m_fileList->NoteCommand();
    if (m_active) {
        if (CommandTarget* target = m_active->target ? m_active->target() : nullptr; target && target->OnCmdMsg(id, ui))
            return true;
        if (const CommandInfo* command = FindCommand(id); command && command->isFileCommand) {
            if (ui)
                ui->enabled = false; // it would hit files that nobody is looking at
            return true;
        }
    }
    return std::ranges::any_of(m_features, [&](const auto& feature) { return feature->InterceptCommand(id, ui); })
        || CModeFrameWnd::OnCmdMsg(id, ui);
}

void CBrowser::TakeCommands()
{
    On(
        ModeCommand(AppMode::Manage), [] {}, [](CmdUI& ui) { ui.checkable = ui.checked = true; });

    TakeOpenCommands();
    TakeWindowCommands();
    TakeListingCommands();
    TakeItemCommands();
    TakePaneCommands();
}

void CBrowser::TakeWindowCommands()
{
    On(Cmd::NewWindow, [this] { Application()->OpenManageWindow(GetTargetFolder()); });
    On(Cmd::CloseWindow, [this] { window()->close(); });
    On(Cmd::Quit, [] { Application()->GetModeRegistry().CloseAllModeFrames(); });
    On(
        Cmd::FullScreen, [this] { SetFullScreen(!isFullScreen()); },
        [this](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = isFullScreen();
        });
    On(Cmd::GoToSearchBox, [this] {
        if (CQuickSearch* search = m_address->GetQuickSearch())
            search->setFocus(Qt::ShortcutFocusReason); // selects the last search: who types begins another
    });
    On(Cmd::EarlierFolders, [this] { m_address->GetPathBox()->ShowDropDown(); });
    On(Cmd::Help, [] { ShowHelp(Topic::Contents); });
    On(Cmd::HelpOnManage, [] { ShowHelp(Topic::ManageMode); });
    On(Cmd::HelpOnPane, [this] { ShowHelp(m_active ? m_active->helpTopic : Topic::FileList); });
    On(
        Cmd::LeaveFullScreen, [this] { SetFullScreen(false); }, [this](CmdUI& ui) { ui.enabled = isFullScreen(); });
    On(Cmd::NextPane, [this] { CycleFocus(+1); });
    On(Cmd::PreviousPane, [this] { CycleFocus(-1); });
}

bool CBrowser::eventFilter(QObject* object, QEvent* event)
{
    const bool isInput = event->type() == QEvent::ShortcutOverride || event->type() == QEvent::MouseButtonPress
        || event->type() == QEvent::Wheel;
    if (isInput && isActiveWindow()) {
        m_sinceInput.start();
        if (std::exchange(m_selectsNewFiles, false)) // those that aren't listed yet come too late
            m_fileList->SelectWhenListed({});
    }
    // Any mode takes its whole group along.
    if (const auto* closing = event->type() == QEvent::Close ? qobject_cast<CModeFrameWnd*>(object) : nullptr;
        closing && closing != this && closing->GetGroup() == GetGroup() && !MayClose()) {
        event->ignore();
        return true;
    }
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
        if (widget && isAncestorOf(widget) && widget->window() == window()
            && (button == Qt::BackButton || button == Qt::ForwardButton)) {
            button == Qt::BackButton ? m_filter->GoBack() : m_filter->GoForward();
            return true;
        }
        // A click into this tool bar means this list, also while what stands beside it has the keyboard.
        if (m_active && m_active == m_neighbour.get() && widget && m_toolBar->isAncestorOf(widget))
            m_fileList->FocusList();
    }
    return CModeFrameWnd::eventFilter(object, event);
}

void CBrowser::TakePaneCommands()
{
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
    bar(Cmd::MenuBar, [this]() -> QWidget* { return GetMenuCaptionBar()->Menu(); });
    bar(Cmd::StatusBar, [this]() -> QWidget* { return StatusBar(); });
    bar(Cmd::ToolBar, [this]() -> QWidget* { return m_toolBar; });

    On(Cmd::ResetLayout, [this] { ResetToDefaultWorkspace(); });
    TakeWorkspaceCommands();
    On(
        Cmd::Customize, [this] { Customize(); },
        [this](CmdUI& ui) {
            ui.enabled = (m_toolBar && !m_toolBar->isHidden())
                || GetOptions()->Get<orv::CFileListOptions>()->showFilelistToolbar;
        });
    On(
        Cmd::HidePanes, [this] { SetAllPanesHidden(!AreAllPanesHidden()); },
        [this](CmdUI& ui) {
            ui.checkable = true;
            ui.checked = AreAllPanesHidden();
            ui.enabled = !isFullScreen();
        });
}
