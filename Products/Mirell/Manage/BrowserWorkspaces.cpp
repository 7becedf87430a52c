// Workspaces: panes, bars, buttons, keys and columns as people arranged them for some kind of work, under a name.
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/UIControls/Presets/PresetDialogs.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellToolBar.h"
#include "Products/Mirell/Chrome/CMirellToolbarCustomize.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/CWrapperWnd.h"
#include "Products/Mirell/FileList/FileListHeader.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Manage/Commands.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/SubModes/Commands.h"

#include <QMenu>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr auto s_layout = "Layout"_L1, s_statusBar = "StatusBar"_L1, s_columns = "Columns"_L1;
constexpr int s_longestName = 32;

orv::CRegistryKey AllWorkspaces()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\Browser\\Workspaces"_s};
}

} // namespace

void CBrowser::TakeWorkspaceCommands()
{
    Actions().Provide(u"Workspaces"_s, [this](QMenu& menu) {
        const QString own = u"Workspace"_s;
        for (QAction* const before : menu.findChildren<QAction*>(own))
            delete before;
        QAction* const commands = menu.actions().value(0);
        for (const QString& name : AllWorkspaces().SubKeys()) {
            auto* const action = new QAction(QString(name).replace(u'&', u"&&"_s), &menu);
            action->setObjectName(own);
            connect(action, &QAction::triggered, this, [this, name] { LoadWorkspace(name); });
            menu.insertAction(commands, action);
        }
    });
    On(Cmd::SaveWorkspace, [this] {
        const auto name = AskForName(this,
            {.title = Str(220070, "Save the workspace"),
                .label = Str(220071, "Name"),
                .action = Str(220072, "Save"),
                .refused = u"\\/"_s,
                .suggestions = AllWorkspaces().SubKeys(),
                .maxChars = s_longestName});
        if (name
            && (!AllWorkspaces().SubKey(*name).Exists()
                || MirellMessageBox(this, Str(220073, "Replace the workspace “%1”?").arg(*name),
                       MessageButtons::OkCancel, MessageIcon::Question,
                       {.action = Str(220074, "Replace"), .defaultAnswer = MessageAnswer::Cancel})
                    == MessageAnswer::Ok))
            KeepWorkspace(*name);
    });
    On(Cmd::ResetAllLayouts, [this] { ResetAllLayouts(); });
    On(
        Cmd::ManageWorkspaces, [this] { ManageWorkspaces(); },
        [](CmdUI& ui) { ui.enabled = !AllWorkspaces().SubKeys().isEmpty(); });
}

// Also of modes that weren't opened in this run, whose windows find nothing then.
void CBrowser::ResetAllLayouts()
{
    if (MirellMessageBox(this, Str(29464, "Put all windows and toolbars back"), MessageButtons::OkCancel,
            MessageIcon::Question, {.action = Str(220077, "Reset"), .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return;
    for (const auto& mode :
        {u"Viewer"_s, u"Viewer\\Edit"_s, u"Viewer\\Develop"_s, u"Viewer\\Filter"_s, u"PeopleMode"_s, u"MediaMode"_s}) {
        const orv::RegKey key(orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u'\\' + mode);
        key.DeleteValue(s_layout);
        key.DeleteValue(u"LayoutParts"_s);
    }
    const auto view = GetOptions()->Get<orv::CViewerOptions>(); // it remembers some panes apart
    using enum orv::ViewerPane;
    for (const auto pane : {Histogram, Navigator, Magnifier, Properties, InfoPalette})
        view->SwitchOf(pane) = false;
    view->Save();
    Application()->GetModeRegistry().ForEachModeFrame([](IModeInterface& frame) {
        for (const int command : {Cmd::ResetLayout, Cmd::ResetViewerLayout})
            if (frame.IsActivated())
                frame.GetFrameWnd()->OnCmdMsg(command, nullptr);
    });
}

void CBrowser::KeepWorkspace(const QString& name)
{
    orv::CRegistryTransaction together;
    const orv::RegKey key(orv::RegRoot::User, AllWorkspaces().SubKey(name).Path());
    key.SetBinary(s_layout, m_beforeFullScreen ? m_beforeFullScreen->layout : SaveLayout());
    key.SetDWORD(s_statusBar, m_beforeFullScreen ? m_beforeFullScreen->hadStatusBar : !StatusBar()->isHidden());
    CMirellToolbarCustomize::Keep(key, Actions(), *m_toolBar, MenuNumber);
    for (const CMirellToolBar* bar : m_fileList->GetWrapper()->GetToolBars())
        bar->KeepButtons(key, bar->objectName());
    QStringList columns;
    for (const FileListColumn& column : m_fileList->GetColumns())
        columns.append(u"%1:%2"_s.arg(column.field).arg(column.width));
    key.SetMultiString(s_columns, columns);
    if (together.Commit() != orv::RegResult::Done)
        return void(MirellMessageBox(this, Str(220078, "“%1” couldn't be saved. Check that your home").arg(name)));
    StatusBar()->ShowNotice(Str(11144, "The workspace “%1” was saved.").arg(name));
}

void CBrowser::LoadWorkspace(const QString& name)
{
    const orv::RegKey key(orv::RegRoot::User, AllWorkspaces().SubKey(name).Path());
    SetFullScreen(false);
    if (const auto layout = key.QueryValue(s_layout); !layout || !LoadLayout(*layout)) {
        MirellMessageBox(this, Str(220075, "The workspace “%1” is damaged. Arrange the window").arg(name));
        return;
    }
    StatusBar()->setVisible(key.GetDWORD(s_statusBar, 1) != 0);
    m_toolBar->SetCommands(m_toolBar->GetUsualCommands());
    CMirellToolbarCustomize::Restore(key, Actions(), *m_toolBar, MenuNumber);
    CMirellToolbarCustomize::Keep(GetSectionKey(), Actions(), *m_toolBar, MenuNumber);
    for (CMirellToolBar* bar : m_fileList->GetWrapper()->GetToolBars()) {
        bar->SetCommands(bar->GetUsualCommands());
        bar->RestoreButtons(key, bar->objectName());
        bar->KeepButtons(GetSectionKey(), bar->objectName());
    }
    QStringList stored;
    static_cast<void>(key.GetMultiString(s_columns, stored)); // the usual ones
    std::vector<FileListColumn> columns;
    for (const QString& column : stored)
        columns.push_back({column.section(u':', 0, 0).toInt(), column.section(u':', 1).toInt()});
    m_fileList->SetColumns(columns);
    m_fileList->GetListCtrl()->RebuildColumns();
    UpdateStatusBar();
}

void CBrowser::ManageWorkspaces()
{
    CManagePresetsDialog dialog(this, AllWorkspaces().SubKeys());
    dialog.setWindowTitle(Str(220076, "Workspaces"));
    if (dialog.exec() != QDialog::Accepted)
        return;
    // Two may have exchanged their names, so all new names wait aside.
    orv::CRegistryTransaction together;
    const orv::CRegistryKey aside(orv::RegRoot::User, AllWorkspaces().Path() + u"Renamed"_s);
    for (const PresetEditEntry& entry : dialog.GetEntries()) {
        const bool isRenamed = !entry.deleted && !entry.newName.isEmpty() && !entry.newName.contains(u'\\');
        if (isRenamed
            && orv::CopyRegistryTree(AllWorkspaces().SubKey(entry.name), aside, entry.newName) != orv::RegResult::Done)
            continue;
        if (isRenamed || entry.deleted)
            orv::DeleteRegistryTree(AllWorkspaces(), entry.name);
    }
    bool areAllBack = true;
    for (const QString& name : aside.SubKeys())
        areAllBack &= orv::CopyRegistryTree(aside.SubKey(name), AllWorkspaces(), name) == orv::RegResult::Done;
    if (areAllBack)
        aside.DeleteTree();
    if (together.Commit() != orv::RegResult::Done)
        MirellMessageBox(
            this, Str(220078, "“%1” couldn't be saved. Check that your home").arg(Str(220076, "Workspaces")));
}
