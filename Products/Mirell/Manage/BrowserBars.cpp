// The bars and panes of the Manage window, and how it finds them again at the next start.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Platform/RegistryStore.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CLazyPane.h"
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
#include "Products/Mirell/FileList/CItemMarks.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/FileList/CThumbSizeCtrl.h"
#include "Products/Mirell/FileList/CWrapperWnd.h"
#include "Products/Mirell/FileList/FileListHeader.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Manage/CColumnKeys.h"
#include "Products/Mirell/Manage/Commands.h"
#include "Products/Mirell/Manage/CTaskPaneBar.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Trees/Commands.h"
#include "Products/Mirell/ViewFilter/CViewFilterCtrl.h"

#include <QApplication>
#include <QMenu>
#include <QMenuBar>
#include <QShortcut>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

constexpr auto s_layout = "Layout"_L1, s_statusBar = "StatusBar"_L1;
constexpr auto s_focusedEntry = "FocusedItem"_L1;

} // namespace

void CBrowser::CreateBars()
{
    ShowSideButtons();

    m_toolBar = AddToolBar(orv::TextId(1044, "Toolbar"),
        {Cmd::Back, Cmd::Forward, Cmd::Up, 0, Cmd::TurnLeft, Cmd::TurnRight, Cmd::Tag, 0, Cmd::ShowThumbnails,
            Cmd::ShowDetails, Cmd::ShowFilmStrip});
    CMirellToolbarCustomize::Restore(GetSectionKey(), Actions(), *m_toolBar, MenuNumber);
    m_address = new CViewFilterCtrl(*this, m_toolBar);
    m_toolBar->addWidget(m_address);
    StatusBar()->AddControl(new CItemMarks(*m_fileList));
    StatusBar()->AddControl(new CThumbSizeCtrl(*m_fileList, StatusBar()));
    m_browseProgress = new CMirellStatusBarAnimation(StatusBar(), [this] { OnBrowseCancelled(); });
    m_readProgress = new CMirellStatusBarAnimation(StatusBar(), [this] {
        for (const Reading& reading : std::exchange(m_readings, {}))
            reading.job->Cancel();
        m_readProgress->Stop();
    });
}

void CBrowser::CreateFeatures()
{
    Include(*m_fileList);
    m_columnKeys = std::make_unique<CColumnKeys>(*this, *m_fileList);
    for (const ManageFeatureFactory make : ManageFeatures())
        Include(*m_features.emplace_back(make(*this)));
    AddPane({.id = Cmd::TasksPane,
        .place = {Qt::RightDockWidgetArea, Cmd::PropertiesPane, PanePlace::Closed},
        .rank = 30,
        .bar = new CTaskPaneBar(*this),
        .focus = FocusPaneId::None});
    PlacePanes();
    Actions().FillMenuBar(GetMenuCaptionBar()->Menu(), MenuNumber);
    // A held key would mark the next pictures, too, or take back what it gave.
    for (const auto& [first, last] :
        {std::pair(Cmd::RateNone, Cmd::Rate5), {Cmd::LabelNone, Cmd::LabelPurple}, {Cmd::Tag, Cmd::Tag}})
        for (int id = first; id <= last; ++id)
            Actions().Get(id)->setAutoRepeat(false);
}

void CBrowser::AddPane(ManagePane pane)
{
    if (!pane.bar)
        pane.bar = new CLazyPane(pane.id, this, pane.content);
    m_paneList.insert(std::ranges::upper_bound(m_paneList, pane.rank, {}, &ManagePane::rank), std::move(pane));
}

void CBrowser::PlacePanes()
{
    for (const bool isTab : {false, true}) // first those that others stand behind
        for (const ManagePane& pane : m_paneList)
            if ((pane.place.behind != 0) == isTab)
                CModeFrameWnd::AddPane(pane.bar, pane.place);
    for (const ManagePane& pane : m_paneList) {
        if (pane.size.width() > 0)
            resizeDocks({pane.bar}, {Look::ForText(pane.size.width())}, Qt::Horizontal);
        if (pane.size.height() > 0 && pane.place.side != Qt::BottomDockWidgetArea)
            resizeDocks({pane.bar}, {pane.size.height()}, Qt::Vertical);
        if (pane.goTo)
            On(pane.goTo, [&pane] { pane.bar->ShowAndActivate(); });
        connect(pane.bar, &QDockWidget::visibilityChanged, this, [this, &pane] {
            if (m_active == &pane && !pane.bar->IsOpen())
                SetActivePane(nullptr);
            if (m_basket == &pane && !pane.bar->IsOpen())
                SetMeantBasket(nullptr);
            if (pane.place.side == Qt::BottomDockWidgetArea)
                QTimer::singleShot(0, this, &CBrowser::FitPanesBelow); // then the others have their place
        });
    }
    const auto isBelow = [](const ManagePane& pane) { return pane.place.side == Qt::BottomDockWidgetArea; };
    if (const auto below = std::ranges::find_if(m_paneList, isBelow); below != m_paneList.end())
        resizeDocks({below->bar}, {below->size.height()}, Qt::Vertical);
    m_factoryLayout = SaveLayout();
}

// The panes below the list share one height. Until people choose another one, it suits the highest of those that are
// open: a map needs more than a basket. On a small screen the list keeps the greater part.
void CBrowser::FitPanesBelow()
{
    constexpr int Near = 20; // what stands in a pane may need a little more
    const auto usualHeight = [this](const ManagePane& pane) {
        return pane.place.side == Qt::BottomDockWidgetArea ? std::min(pane.size.height(), height() * 2 / 5) : 0;
    };
    int wanted = 0;
    CMirellDockingControlBar* open = nullptr;
    for (const ManagePane& pane : m_paneList)
        if (pane.bar->isVisible() && !pane.bar->isFloating() && dockWidgetArea(pane.bar) == Qt::BottomDockWidgetArea) {
            open = pane.bar;
            wanted = std::max(wanted, usualHeight(pane));
        }
    const auto isUsual = [&](const ManagePane& pane) { return std::abs(usualHeight(pane) - open->height()) < Near; };
    if (wanted > 0 && std::ranges::any_of(m_paneList, isUsual))
        resizeDocks({open}, {wanted}, Qt::Vertical);
}

void CBrowser::RestoreLayout()
{
    if (!m_isPart)
        RestoreModeWindowPlacement(*this);
    if (const auto layout = GetSectionKey().QueryValue(s_layout))
        LoadLayout(*layout);
    if (const CMirellDockingControlBar* folders = Pane(Cmd::FoldersPane);
        folders && !folders->IsOpen() && !IsHiddenWithItsSide(*folders))
        ShowDefaultPanes();
    StatusBar()->setVisible(GetSectionKey().GetDWORD(s_statusBar, 1) != 0);
}

void CBrowser::BecomePart(const QString& section)
{
    m_section = section;
    m_isPart = true;
    setWindowFlags(Qt::Widget);
    setMinimumSize(0, 0);
    GetMenuCaptionBar()->hide();
    for (const int command : {Cmd::FullScreen, Cmd::LeaveFullScreen, Cmd::MenuBar}) { // of the window around it
        GiveUp(command);
        On(
            command, [] {}, [](CmdUI& ui) { ui.isShown = ui.enabled = false; });
    }
    GiveUp(ModeCommand(AppMode::Manage));
    On(ModeCommand(AppMode::Manage), [this] { SwitchTo(AppMode::Manage); });
}

// Nobody starts in a window without a way to their folders.
void CBrowser::ShowDefaultPanes()
{
    m_toolBar->show();
    for (const ManagePane& pane : m_paneList)
        if (pane.place.state == PanePlace::Open && !pane.bar->IsOpen() && !IsHiddenWithItsSide(*pane.bar)) {
            pane.bar->setFloating(false); // the desktop would put it below this window, which isn't there yet
            pane.bar->show();
        }
    Pane(Cmd::FoldersPane)->raise();
}

void CBrowser::Customize()
{
    CMirellToolbarCustomize dialog(this, Actions(), *m_toolBar, MenuNumber);
    const auto listBars = m_fileList->GetWrapper()->GetToolBars();
    for (CMirellToolBar* bar : listBars)
        dialog.AddBar(*bar);
    new QShortcut(QKeySequence::HelpContents, &dialog,
        [&dialog] { ShowHelp(dialog.GetKeyboardPage().isVisible() ? Topic::Keys : Topic::ToolBars); });
    for (const auto& feature : m_features)
        feature->OfferKeys(dialog.GetKeyboardPage());
    m_columnKeys->OfferIn(dialog.GetKeyboardPage());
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
    const QByteArray layout = m_beforeFullScreen ? m_beforeFullScreen->layout : SaveLayout();
    const bool hasStatusBar = m_beforeFullScreen ? m_beforeFullScreen->hadStatusBar : !statusBar()->isHidden();
    const DirEntryRefCountPtr focused = m_fileList->GetFocusedItem();
    const bool isPrivate = focused && CPrivateFolderRoot::IsPrivate(*focused); // nobody finds its name here
    const QString path = focused && !isPrivate ? focused->GetPath() : QString();
    const QByteArray placement = m_beforeFullScreen ? m_beforeFullScreen->placement : saveGeometry();

    const orv::CRegistryTransaction together;
    if (!m_isPart)
        SaveWindowPlacement(placement);
    GetSectionKey().SetBinary(s_layout, layout);
    GetSectionKey().SetDWORD(s_statusBar, hasStatusBar);
    GetSectionKey().SetString(s_focusedEntry, path);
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
    QAction* leave = Actions().Get(Cmd::FullScreen);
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
    QMenu* menu = Actions().MakeMenu(u"OnBars"_s, this);
    const QWidget* clicked = QApplication::widgetAt(QCursor::pos());
    while (clicked && !qobject_cast<const CMirellToolBar*>(clicked))
        clicked = clicked->parentWidget();
    if (!clicked)
        menu->removeAction(Actions().Get(Cmd::Customize)); // there are no buttons here
    return menu;
}

orv::RegKey CBrowser::GetSectionKey() const
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u'\\' + m_section};
}
