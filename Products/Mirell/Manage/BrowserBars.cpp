// The bars and panes of the Manage window, and how it finds them again at the next start.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/CHelpLauncher.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CMirellToolBar.h"
#include "Products/Mirell/Chrome/CMirellToolbarCustomize.h"
#include "Products/Mirell/Chrome/CORVKeyboardCustomize.h"
#include "Products/Mirell/Chrome/ModePlacement.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileList/CThumbSizeCtrl.h"
#include "Products/Mirell/FileList/CWrapperWnd.h"
#include "Products/Mirell/FileList/FileListHeader.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Manage/CTaskPaneBar.h"
#include "Products/Mirell/Preview/CPreviewBar.h"
#include "Products/Mirell/Properties/CPropertyBar2.h"
#include "Products/Mirell/Search/CSearchBar.h"
#include "Products/Mirell/Trees/CCategoryAccelUpdater.h"
#include "Products/Mirell/Trees/CCategoryTreeBar.h"
#include "Products/Mirell/Trees/CCollectionTreeBar.h"
#include "Products/Mirell/Trees/CFavoritesTreeBar.h"
#include "Products/Mirell/Trees/CFolderTreeBar.h"
#include "Products/Mirell/ViewFilter/CViewFilterCtrl.h"

#include <QApplication>
#include <QMenu>
#include <QMenuBar>
#include <QShortcut>

using namespace Qt::StringLiterals;

namespace {

constexpr int MenuNumber = 2, BarMenuNumber = 551;
constexpr auto s_layout = "Layout"_L1, s_statusBar = "StatusBar"_L1;
constexpr auto s_focusedEntry = "FocusedItem"_L1;

} // namespace

void CBrowser::CreateBars()
{
    Actions().FillMenuBar(GetMenuCaptionBar()->Menu(), MenuNumber);
    GetModeToolBar()->SetActiveMode(AppMode::Manage);

    ShowSideButtons();

    m_toolBar = AddToolBar(1044, {2172, 2021, 2022, 0, 2156, 2155, 12021, 0, 2009, 2012, 2014});
    CMirellToolbarCustomize::Restore(GetSectionKey(), Actions(), *m_toolBar, MenuNumber);
    m_address = new CViewFilterCtrl(*this, m_toolBar);
    m_toolBar->addWidget(m_address);
    StatusBar()->AddControl(new CThumbSizeCtrl(*m_fileList, StatusBar()));
    m_browseProgress = new CMirellStatusBarAnimation(StatusBar(), [this] { OnBrowseCancelled(); });
}

void CBrowser::CreatePanes()
{
    m_folders = new CFolderTreeBar(*this);
    AddPane(m_folders, Qt::LeftDockWidgetArea);
    m_catalog = new CCategoryTreeBar(*this);
    AddPane(m_catalog, Qt::LeftDockWidgetArea);
    m_collections = new CCollectionTreeBar(*this);
    AddPane(m_collections, Qt::LeftDockWidgetArea);
    m_favorites = new CFavoritesTreeBar(*this);
    AddPane(m_favorites, Qt::LeftDockWidgetArea);
    auto* preview = new CPreviewBar(*this);
    m_preview = preview;
    AddPane(preview, Qt::LeftDockWidgetArea);
    for (QDockWidget* tab : {static_cast<QDockWidget*>(m_catalog), static_cast<QDockWidget*>(m_collections),
             static_cast<QDockWidget*>(m_favorites)})
        tabifyDockWidget(m_folders, tab);
    m_collections->hide();
    m_favorites->hide();
    m_folders->raise();
    m_properties = new CPropertyBar2(*this);
    AddPane(m_properties, Qt::RightDockWidgetArea);
    auto* search = new CSearchBar(*this);
    AddPane(search, Qt::RightDockWidgetArea);
    tabifyDockWidget(m_properties, search);
    search->hide();
    auto* tasks = new CTaskPaneBar(*this);
    AddPane(tasks, Qt::RightDockWidgetArea);
    tabifyDockWidget(search, tasks);
    tasks->hide();
    resizeDocks({m_folders, m_properties}, {250, 290}, Qt::Horizontal);
    resizeDocks({m_folders, preview}, {700, 220}, Qt::Vertical);
    m_factoryLayout = SaveLayout();
}

void CBrowser::RestoreLayout()
{
    RestoreModeWindowPlacement(*this);
    if (const auto layout = GetSectionKey().QueryValue(s_layout))
        LoadLayout(*layout);
    if (!m_folders->IsOpen() && !IsHiddenWithItsSide(*m_folders))
        ShowDefaultPanes();
    StatusBar()->setVisible(GetSectionKey().GetDWORD(s_statusBar, 1) != 0);
}

// Nobody starts in a window without a way to their folders.
void CBrowser::ShowDefaultPanes()
{
    m_toolBar->show();
    for (CMirellDockingControlBar* pane : {Pane(CPreviewBar::Id), Pane(CPropertyBar2::Id), Pane(2002), Pane(2001)})
        if (!pane->IsOpen() && !IsHiddenWithItsSide(*pane))
            pane->show();
    m_folders->raise();
}

void CBrowser::Customize()
{
    CMirellToolbarCustomize dialog(this, Actions(), *m_toolBar, MenuNumber);
    const auto listBars = m_fileList->GetWrapper()->GetToolBars();
    for (CMirellToolBar* bar : listBars)
        dialog.AddBar(*bar);
    new QShortcut(QKeySequence::HelpContents, &dialog, [&dialog] {
        orv::CHelpLauncher(QString::fromUtf16(orv::ApplicationKeyPath))
            .ShowTopic(dialog.GetKeyboardPage().isVisible() ? 18500 : 29);
    });
    m_categoryKeys->OfferIn(dialog.GetKeyboardPage());
    if (dialog.exec() != QDialog::Accepted)
        return;
    CMirellToolbarCustomize::Keep(GetSectionKey(), Actions(), *m_toolBar, MenuNumber);
    for (const CMirellToolBar* bar : listBars)
        bar->KeepButtons(GetSectionKey(), bar->objectName());
}

void CBrowser::KeepLayout() const
{
    if (!IsActivated())
        return;
    SaveWindowPlacement(m_beforeFullScreen ? m_beforeFullScreen->placement : saveGeometry());
    GetSectionKey().SetBinary(s_layout, m_beforeFullScreen ? m_beforeFullScreen->layout : SaveLayout());
    const bool hasStatusBar = m_beforeFullScreen ? m_beforeFullScreen->hadStatusBar : !statusBar()->isHidden();
    GetSectionKey().SetDWORD(s_statusBar, hasStatusBar);
    const DirEntryRefCountPtr focused = m_fileList->GetFocusedItem();
    GetSectionKey().SetString(s_focusedEntry, focused ? focused->GetPath() : QString());
}

// Among ten thousand pictures the folder alone doesn't tell where one was.
void CBrowser::RestoreFocusedEntry()
{
    const QString path = GetSectionKey().GetString(s_focusedEntry, {});
    if (!path.isEmpty() && GetOptions()->Get<orv::CBrowserOptions>()->startInLastDir)
        m_fileList->SelectWhenListed(CDirRefTable({GetDataManager()->GetEntryForPath(path)}));
}

void CBrowser::ResetToDefaultWorkspace()
{
    SetFullScreen(false);
    LoadLayout(m_factoryLayout);
    m_toolBar->SetCommands(m_toolBar->GetUsualCommands());
    CMirellToolbarCustomize::Keep(GetSectionKey(), Actions(), *m_toolBar, MenuNumber);
    m_fileList->GetWrapper()->ResetBars();
    m_fileList->SetColumns({});
    m_fileList->GetListCtrl()->RebuildColumns();
    GetMenuCaptionBar()->Menu()->show();
    StatusBar()->show();
    UpdateStatusBar();
}

// The whole screen for the list: only the tool bar with the address stays.
void CBrowser::SetFullScreen(bool fullScreen)
{
    if (fullScreen == m_beforeFullScreen.has_value()) // the desktop's own keys may have changed the rest
        return setWindowState(windowState().setFlag(Qt::WindowFullScreen, fullScreen));
    GetMenuCaptionBar()->setVisible(!fullScreen);
    QAction* leave = Actions().Get(2075);
    if (fullScreen) {
        m_beforeFullScreen = {saveGeometry(), SaveLayout(), !StatusBar()->isHidden()};
        SetAllPanesHidden(true);
        StatusBar()->hide();
        m_toolBar->addAction(leave);
        m_toolBar->show();
    } else {
        const BeforeFullScreen before = *std::exchange(m_beforeFullScreen, {});
        m_toolBar->removeAction(leave);
        LoadLayout(before.layout);
        StatusBar()->setVisible(before.hadStatusBar);
        UpdateStatusBar();
    }
    setWindowState(windowState().setFlag(Qt::WindowFullScreen, fullScreen));
    m_fileList->FocusList();
}

// What a right click on a bar or on the caption of a pane offers.
QMenu* CBrowser::createPopupMenu()
{
    QMenu* menu = Actions().MakeMenu(BarMenuNumber, this);
    const QWidget* clicked = QApplication::widgetAt(QCursor::pos());
    while (clicked && !qobject_cast<const CMirellToolBar*>(clicked))
        clicked = clicked->parentWidget();
    if (!clicked)
        menu->removeAction(Actions().Get(2016)); // there are no buttons here
    return menu;
}

orv::RegKey CBrowser::GetSectionKey() const
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\Browser"_s};
}
