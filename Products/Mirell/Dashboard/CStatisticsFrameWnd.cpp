#include "Products/Mirell/Dashboard/CStatisticsFrameWnd.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/ThemeLib/Controls/CMirellMultiToggleButton.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Backup/CDBMaintenance.h"
#include "Products/Mirell/Backup/Commands.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Chrome/ModePlacement.h"
#include "Products/Mirell/Dashboard/Commands.h"
#include "Products/Mirell/Dashboard/Figures/CStatisticsDataManager.h"
#include "Products/Mirell/Dashboard/Pages/StatisticsPages.h"
#include "Products/Mirell/Indexing/Commands.h"
#include "Products/Mirell/Indexing/Wizard/CScanWizard.h"
#include "Products/Mirell/Options/Commands.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Startup/Commands.h"
#include "Products/Mirell/Startup/CWelcomeWizard.h"

#include <QCloseEvent>
#include <QScrollArea>
#include <QStackedWidget>
#include <QToolBar>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int MenuNumber = 29382;
constexpr int PageCommands[] = {
    Cmd::DashboardOverview, Cmd::DashboardDatabase, Cmd::DashboardCameras, Cmd::DashboardFiles}; // as the pages stand

} // namespace

CStatisticsFrameWnd::CStatisticsFrameWnd(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options)
    : CModeFrameWnd(group, options)
{
    TakeCommands();
}

CStatisticsFrameWnd::~CStatisticsFrameWnd() = default;

CDataManager* CStatisticsFrameWnd::GetDataManager()
{
    return &GetGroup()->GetDataManager();
}

void CStatisticsFrameWnd::CreateFrame()
{
    setWindowTitle(Str(283030, "Dashboard - MirellDesk"));
    m_figures = std::make_unique<CStatisticsDataManager>(*GetDataManager());
    CreatePages();
    CreateTopBar();
    Actions().FillMenuBar(GetMenuCaptionBar()->Menu(), MenuNumber);
    Actions().LoadShortcuts(MenuNumber);
    connect(m_figures.get(), &CStatisticsDataManager::Changed, this, &CStatisticsFrameWnd::ShowFigures);
}

void CStatisticsFrameWnd::CreatePages()
{
    m_pages = new QStackedWidget;
    for (IStatisticsPage* const page : std::initializer_list<IStatisticsPage*>{new CStatisticsOverviewPage,
             new CStatisticsDatabasePage, new CStatisticsCamerasPage, new CStatisticsFilesPage}) {
        auto* const room = new QScrollArea; // of a low window
        room->setWidget(page);
        room->setWidgetResizable(true);
        room->setFrameShape(QFrame::NoFrame);
        m_pages->addWidget(room);
    }
    setCentralWidget(m_pages);
}

void CStatisticsFrameWnd::CreateTopBar()
{
    auto* const bar = new QToolBar(Str(283031, "Pages"), this);
    bar->setObjectName(u"DashboardBar"_s);
    bar->setMovable(false);
    QList<MultiToggleSegment> pages;
    for (const int command : PageCommands)
        pages.push_back({.text = CommandName(command), .icon = QString::fromLatin1(FindCommand(command)->icon)});
    m_switch = new CMirellMultiToggleButton(pages);
    m_switch->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    connect(m_switch, &CMirellMultiToggleButton::Selected, this, &CStatisticsFrameWnd::ShowPage);
    auto* const room = new QWidget;
    room->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    bar->addWidget(m_switch);
    bar->addWidget(room);
    for (const int command : {Cmd::CatalogFolder, Cmd::BackUpCatalog, Cmd::RefreshDashboard})
        bar->addAction(Actions().Get(command));
    addToolBar(bar);
}

void CStatisticsFrameWnd::TakeCommands()
{
    for (const AppMode mode : AllModes)
        On(
            ModeCommand(mode),
            [this, mode] {
                if (FrameModeOf(mode) == AppMode::View) // there are no pictures to take along
                    MirellMessageBox(this, Str(29244, "This mode isn't available from the Dashboard."),
                        MessageButtons::Ok, MessageIcon::Information);
                else if (mode != AppMode::Dashboard && GetGroup() && MayOpenMode(mode, *this))
                    SwitchMode(GetGroup(), mode);
            },
            [mode](CmdUI& ui) {
                ui.isShown = HasMode(FrameModeOf(mode));
                ui.checkable = ui.checked = mode == AppMode::Dashboard;
            });
    for (int page = 0; page < static_cast<int>(std::size(PageCommands)); ++page)
        On(
            PageCommands[page], [this, page] { ShowPage(page); },
            [this, page](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = m_pages && m_pages->currentIndex() == page;
            });
    On(Cmd::RefreshDashboard, [this] { Refresh(); });
    const auto whenCounted
        = [this](CmdUI& ui) { ui.enabled = m_figures && !m_figures->IsUpdating() && GetDataManager()->IsConnected(); };
    On(
        Cmd::CatalogFolder,
        [this] {
            if (RunScanWizard(*this, *GetDataManager()))
                Refresh();
        },
        whenCounted);
    On(
        Cmd::BackUpCatalog,
        [this] {
            CDBMaintenance::RunBackup(*this);
            Refresh();
        },
        whenCounted);
    On(Cmd::CloseWindow, [this] { close(); });
    On(Cmd::Quit, [] { Application()->GetModeRegistry().CloseAllModeFrames(); });
    On(Cmd::Help, [] { ShowHelp(Topic::Contents); });
    On(Cmd::HelpOnDashboard, [] { ShowHelp(Topic::DashboardMode); });
    On(Cmd::Welcome, [this] { ShowStartupWizard(*this); });
    On(Cmd::Options, [this] { ShowOptions(*this); });
}

void CStatisticsFrameWnd::TakeOver(const ModeHandOver& /*handOver*/)
{
    Refresh();
    show();
    m_switch->setFocus();
}

void CStatisticsFrameWnd::closeEvent(QCloseEvent* event)
{
    SaveWindowPlacement(saveGeometry());
    event->accept();
    if (Application())
        Application()->GetModeRegistry().CloseGroup(this);
}

void CStatisticsFrameWnd::hideEvent(QHideEvent* event)
{
    CModeFrameWnd::hideEvent(event);
    if (m_figures && !event->spontaneous())
        m_figures->Stop();
}

void CStatisticsFrameWnd::Refresh()
{
    if (m_figures)
        m_figures->Refresh();
}

void CStatisticsFrameWnd::ShowPage(int page)
{
    m_pages->setCurrentIndex(page);
    m_switch->SetCheckedIndex(page);
    Actions().ScheduleUpdate();
}

void CStatisticsFrameWnd::ShowFigures()
{
    for (int page = 0; page < m_pages->count(); ++page)
        static_cast<IStatisticsPage*>(static_cast<QScrollArea*>(m_pages->widget(page))->widget())->Show(*m_figures);
    ShowStatus();
    Actions().ScheduleUpdate();
}

void CStatisticsFrameWnd::ShowStatus()
{
    const auto& counts = m_figures->GetCounts();
    if (m_figures->IsUpdating())
        return StatusBar()->SetFacts({Str(283032, "Counting…")});
    const QString time = orv::FormatDateTime(QDateTime::currentDateTime(), orv::DateTimePart::Time);
    StatusBar()->SetFacts(
        {counts.IsKnown() ? Str(283036, "%1 files").arg(orv::FormatNumberForLocale(counts.value.files))
                          : Str(283033, "The catalog doesn't answer"),
            Str(283034, "Counted at %1").arg(time)});
}
