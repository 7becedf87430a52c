#include "Products/Mirell/Online/Frame/COnlineFrameWnd.h"

#include "Common/Settings/COnlineOptions.h"
#include "Common/ThemeLib/Controls/CMirellMultiToggleButton.h"
#include "Common/ThemeLib/Controls/CORVLoadSpin.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Chrome/ModePlacement.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/Online/Commands.h"
#include "Products/Mirell/Online/Frame/CNimbrelProgressBar.h"
#include "Products/Mirell/Online/Frame/COnlineFrameStartingView.h"
#include "Products/Mirell/Online/Frame/COnlineModalLoginDlg.h"
#include "Products/Mirell/Online/Frame/COnlineWebBrowserView.h"
#include "Products/Mirell/Online/Frame/OnlineAddress.h"
#include "Products/Mirell/Options/Commands.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/Startup/Commands.h"
#include "Products/Mirell/Startup/CWelcomeWizard.h"

#include <QCloseEvent>
#include <QLabel>
#include <QMenuBar>
#include <QStackedWidget>
#include <QToolBar>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using orv::COnlineOptions;
using orv::Str;

namespace {

constexpr int MenuNumber = 21800, FoldersMenu = 21801; // the second stands beside those of the folders

} // namespace

COnlineFrameWnd::COnlineFrameWnd(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options)
    : CModeFrameWnd(group, options)
{
    TakeCommands();
    TakePageCommands();
}

COnlineFrameWnd::~COnlineFrameWnd()
{
    if (m_views)
        m_views->disconnect(this); // no more menus
    m_browse.reset();              // its widget and its commands still know this window
}

CDataManager* COnlineFrameWnd::GetDataManager()
{
    return &GetGroup()->GetDataManager();
}

// ---- What it is made of

void COnlineFrameWnd::CreateFrame()
{
    setWindowTitle(Str(295130, "Online - MirellDesk"));
    m_cover = new COnlineFrameStartingView;
    m_web = new COnlineWebBrowserView;
    m_views = new QStackedWidget;
    m_views->addWidget(m_cover);
    m_views->addWidget(m_web);
    setCentralWidget(m_views);
    CreateTopBar();
    FollowPages();
    ShowMenus();
    connect(m_views, &QStackedWidget::currentChanged, this, &COnlineFrameWnd::ShowMenus);
    connect(&Actions(), &CommandActions::Updated, this, &COnlineFrameWnd::ShowStatus);
}

void COnlineFrameWnd::CreateTopBar()
{
    auto* const bar = new QToolBar(Str(295131, "Online bar"), this);
    bar->setObjectName(u"OnlineBar"_s);
    bar->setMovable(false);
    m_switch = new CMirellMultiToggleButton({{.text = Str(295132, "Web pages"), .icon = u"globe2"_s},
                                                {.text = Str(295133, "Folders"), .icon = u"folder-symlink"_s}},
        this);
    m_switch->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    connect(m_switch, &CMirellMultiToggleButton::Selected, this,
        [this](int index) { index == 0 ? ShowFolderPage() : ShowFolders(); });
    auto* const room = new QWidget;
    room->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    m_userName = Note({});
    m_userName->setWordWrap(false);
    m_userName->setObjectName(u"OnlineAccount"_s);

    if (s_makeOnlineBrowseView) {
        bar->addWidget(m_switch);
        bar->addWidget(Gap(Look::PaneMargin));
    } else
        m_switch->hide();
    for (const int command : {Cmd::Back, Cmd::Forward, Cmd::Refresh, Cmd::OnlineHome})
        bar->addAction(Actions().Get(command));
    bar->addWidget(room);
    bar->addWidget(m_userName);
    bar->addWidget(Gap(Look::PaneMargin));
    auto* const spin = new CORVLoadSpin;
    bar->addWidget(spin);
    connect(new CNimbrelProgressBar(*this), &CNimbrelProgressBar::ActivityChanged, spin,
        [spin](bool isActive) { isActive ? spin->Start() : spin->Stop(); });
    for (const int command : {Cmd::OnlineTransfers, Cmd::OnlineSignOut})
        bar->addAction(Actions().Get(command));
    addToolBar(bar);
    connect(&Actions(), &CommandActions::Updated, bar, [this, bar] { bar->setVisible(HasPages()); });
}

// The folders bring the menus of a Manage window, with their keys.
void COnlineFrameWnd::ShowMenus()
{
    QMenuBar* const bar = GetMenuCaptionBar()->Menu();
    QList<QAction*>& menus = SeesFolders() ? m_folderMenus : m_pageMenus;
    const int number = SeesFolders() ? FoldersMenu : MenuNumber;
    bar->clear();
    if (menus.isEmpty()) {
        Actions().FillMenuBar(bar, number);
        menus = (SeesFolders() ? m_browse->GetMenus() : QList<QAction*>()) + bar->actions();
        bar->clear();
    }
    bar->addActions(menus);
    Actions().LoadShortcuts(number);
    StatusBar()->setVisible(!SeesFolders()); // they have one, too
}

void COnlineFrameWnd::FollowPages()
{
    m_loading = new CMirellStatusBarAnimation(StatusBar(), {});
    connect(m_cover, &COnlineFrameStartingView::AddressTyped, this, &COnlineFrameWnd::ConnectTo);
    connect(m_cover, &COnlineFrameStartingView::RetryWanted, this, &COnlineFrameWnd::Start);
    connect(m_cover, &COnlineFrameStartingView::OtherAddressWanted, this, [this] {
        m_isPageLate = false;
        m_cover->ShowAddressField(GetOnlineAddress());
    });
    connect(m_cover, &COnlineFrameStartingView::OtherWindowWanted, this, [] {
        if (s_open && s_open->GetGroup())
            BringToFront(*SwitchMode(s_open->GetGroup(), AppMode::Online));
    });
    connect(m_web, &COnlineWebBrowserView::Unreachable, this, [this](WebFailure why) {
        if (m_service) // else the address has been removed meanwhile
            ShowUnavailable(CServicePages(*m_service).Describe(why));
    });
    connect(m_web, &COnlineWebBrowserView::PageLate, this, [this] {
        if (!m_service || SeesFolders()) // who works there doesn't wait for a page
            return;
        ShowUnavailable(Str(295212, "“%1” isn't answering. Waiting…").arg(m_service->web.name));
        m_isPageLate = true;
    });
    connect(m_web, &COnlineWebBrowserView::PageCame, this, [this] {
        if (std::exchange(m_isPageLate, false) && !HasPages())
            ShowPages();
    });
    connect(m_web, &COnlineWebBrowserView::PageDied, this,
        [this] { ShowUnavailable(Str(295126, "The page has stopped working. Transfers go on.")); });
    connect(m_web, &COnlineWebBrowserView::SignOutWanted, this, [this] { SignOut(this); });
    connect(m_web, &COnlineWebBrowserView::UploadWanted, this, [this](const QString& folder) {
        if (IOnlineStorage* const storage = Storage(); storage && !folder.isNull())
            storage->OpenFolder(folder);
        ShowFolders();
    });
    connect(m_web, &COnlineWebBrowserView::Progress, this, [this](int percent) {
        percent < 100 && m_views->currentWidget() == m_web ? m_loading->SetProgress(Str(259, "Loading…"), percent, 100)
                                                           : m_loading->Stop();
        Actions().ScheduleUpdate();
    });
}

void COnlineFrameWnd::FollowAccount()
{
    connect(m_account, &COnlineAccountInfo::SignedIn, this, &COnlineFrameWnd::OnSignedIn);
    connect(m_account, &COnlineAccountInfo::SignedOut, this, [this] {
        if (SeesFolders())
            ShowPages();
    });
    connect(m_account, &COnlineAccountInfo::SignInFailed, this, [this](const QString& why, const QUrl& page) {
        if (!m_service || !isVisible() || QApplication::activeModalWidget()) // the sign-in dialog tells it itself
            return;
        if (IsSameOrigin(page, CServicePages(*m_service).Home()))
            m_web->ShowPage(page);
        else if (!why.isEmpty())
            MirellMessageBox(this, why, MessageButtons::Ok, MessageIcon::Warning, {.title = Str(333, "Sign in")});
    });
    connect(m_account, &COnlineAccountInfo::SessionExpired, this, [this] {
        ShowPages();
        m_web->ShowSignOut();
    });
    connect(m_account, &COnlineAccountInfo::ConnectionLost, this, [this] {
        if (HasPages())
            ShowUnavailable(m_account->DescribeConnectionProblem());
    });
    connect(m_account, &COnlineAccountInfo::ConnectionRestored, this, [this] {
        if (m_service && !HasPages())
            OpenPages();
    });
    connect(m_account, &COnlineAccountInfo::ProfileChanged, &Actions(), &CommandActions::ScheduleUpdate);
}

// ---- Commands

void COnlineFrameWnd::TakeCommands()
{
    for (const AppMode mode : AllModes)
        On(
            ModeCommand(mode),
            [this, mode] {
                if (mode != AppMode::Online && SeesFolders())
                    m_browse->SwitchTo(mode);
                else if (FrameModeOf(mode) == AppMode::View)
                    MirellMessageBox(
                        this, Str(1060, "There is nothing to view."), MessageButtons::Ok, MessageIcon::Information);
                else if (mode != AppMode::Online && GetGroup() && MayOpenMode(mode, *this))
                    SwitchMode(GetGroup(), mode);
            },
            [mode](CmdUI& ui) {
                ui.isShown = HasMode(FrameModeOf(mode));
                ui.checkable = ui.checked = mode == AppMode::Online;
            });
    On(Cmd::CloseWindow, [this] { close(); });
    On(Cmd::Quit, [] { Application()->GetModeRegistry().CloseAllModeFrames(); });
    On(Cmd::Help, [] { ShowHelp(Topic::Contents); });
    On(Cmd::HelpOnOnline, [] { ShowHelp(Topic::OnlineMode); });
    On(Cmd::Welcome, [this] { ShowStartupWizard(*this); });
    On(Cmd::Options, [this] { ShowOptions(*this, OptionsPage::Online); });
}

void COnlineFrameWnd::TakePageCommands()
{
    const auto whenPages = [this](CmdUI& ui) { ui.enabled = HasPages(); };
    On(
        Cmd::OnlinePages, [this] { ShowFolderPage(); },
        [this](CmdUI& ui) {
            ui.enabled = HasPages();
            ui.checkable = true;
            ui.checked = HasPages() && !SeesFolders();
        });
    On(
        Cmd::OnlineFolders, [this] { ShowFolders(); },
        [this](CmdUI& ui) {
            ui.isShown = bool(s_makeOnlineBrowseView);
            ui.enabled = HasPages() && Storage() && !m_account->IsOffline();
            ui.checkable = true;
            ui.checked = SeesFolders();
        });
    On(
        Cmd::OnlineHome, [this] { m_web->ShowHome(); }, whenPages);
    On(
        Cmd::Back, [this] { m_web->Viewer().GoBack(); },
        [this](CmdUI& ui) { ui.enabled = HasPages() && m_web->Viewer().CanGoBack(); });
    On(
        Cmd::Forward, [this] { m_web->Viewer().GoForward(); },
        [this](CmdUI& ui) { ui.enabled = HasPages() && m_web->Viewer().CanGoForward(); });
    On(
        Cmd::Refresh, [this] { m_web->Viewer().Reload(); }, whenPages);
    On(
        Cmd::OnlineTransfers, [this] { ShowTransfers(*this); }, ShowTransfersState);
    On(
        Cmd::OnlineSignOut, [this] { SignOut(this); },
        [this](CmdUI& ui) { ui.enabled = m_account && m_account->IsSignedIn(); });
}

bool COnlineFrameWnd::OnCmdMsg(int id, CmdUI* ui)
{
    return (SeesFolders() && m_browse->Commands().OnCmdMsg(id, ui)) || CModeFrameWnd::OnCmdMsg(id, ui);
}

// ---- What it shows

IOnlineStorage* COnlineFrameWnd::Storage() const
{
    return m_account && m_account->IsSignedIn() ? m_account->Storage() : nullptr;
}

bool COnlineFrameWnd::HasPages() const
{
    return m_views && m_views->currentWidget() != m_cover;
}

bool COnlineFrameWnd::SeesFolders() const
{
    return m_browse && m_views->currentWidget() == m_browse->Widget();
}

void COnlineFrameWnd::TakeOver(const ModeHandOver& handOver)
{
    if (m_views->currentWidget() == m_cover)
        Start();
    if (SeesFolders())
        m_browse->TakeOver(handOver);
    else
        m_views->currentWidget()->setFocus();
    Actions().ScheduleUpdate();
}

void COnlineFrameWnd::Start()
{
    const auto service = OnlineService::Load();
    m_isPageLate = false;
    m_views->setCurrentWidget(m_cover);
    if (!service)
        return m_cover->ShowAddressField({});
    if (s_open && s_open != this)
        return m_cover->ShowOpenElsewhere();
    s_open = this;
    m_service = service;
    m_cover->ShowNothing();
    if (m_account && m_account->IsOffline())
        m_account->Client().GetNetworkState().RequestCheck(); // perhaps it is back
    Workers().Start(u"Load the web library"_s, [this, port = Port()](auto&) {
        CWebViewerCtrl::LoadLibrary();
        port.Post([this] { OpenPages(); });
    });
}

void COnlineFrameWnd::OpenPages()
{
    if (!m_service)
        return;
    if (!m_account && (m_account = COnlineAccountInfo::Open()))
        FollowAccount();
    if (!m_account)
        return;
    if (const QString problem = m_web->Open(CServicePages(*m_service), *m_account); !problem.isEmpty())
        return ShowUnavailable(problem);
    ShowPages();
    m_web->LoadStartPage();
    if (Storage() && GetOptions()->Get<COnlineOptions>()->showsFolders) // signed in elsewhere, or back after a pause
        ShowFolders();
}

void COnlineFrameWnd::ConnectTo(const QString& address)
{
    if (const QString problem = FindAddressProblem(address); !problem.isEmpty())
        MirellMessageBox(this, problem);
    else if (address == GetOnlineAddress())
        Start();
    else if (MayUseAddress(this, address))
        StoreOnlineAddress(address); // this window hears of it, too
}

void COnlineFrameWnd::OnOptionsUpdated(uint64_t changes, bool rescan)
{
    TellFolders([=](IBrowser& browser) { browser.OnOptionsUpdated(changes, rescan); });
    if (!IsActivated() || !(changes & OptionsChanged::Online) || (m_service && m_service == OnlineService::Load()))
        return;
    m_service.reset();
    if (s_open == this)
        s_open = nullptr;
    m_views->setCurrentWidget(m_cover); // TakeOver starts anew
    if (isVisible())
        Start();
    Actions().ScheduleUpdate();
}

void COnlineFrameWnd::ShowUnavailable(const QString& why)
{
    m_isPageLate = false;
    m_cover->ShowUnavailable(why);
    m_views->setCurrentWidget(m_cover);
    m_cover->setFocus();
    m_loading->Stop();
    Actions().ScheduleUpdate();
}

void COnlineFrameWnd::ShowPages()
{
    m_views->setCurrentWidget(m_web);
    m_switch->SetCheckedIndex(0);
    m_web->setFocus();
    Actions().ScheduleUpdate();
}

// The one of the folder that was browsed.
void COnlineFrameWnd::ShowFolderPage()
{
    if (const IOnlineStorage* const storage = Storage())
        if (const OnlineFolder folder = storage->GetCurrentFolder();
            folder.path != std::exchange(m_folderPage, folder.path))
            m_web->ShowFolder(folder.id);
    GetOptions()->Get<COnlineOptions>()->showsFolders = false;
    ShowPages();
}

void COnlineFrameWnd::ShowFolders()
{
    if (!s_makeOnlineBrowseView || !Storage())
        return m_switch->SetCheckedIndex(0);
    if (!m_browse) {
        m_browse = s_makeOnlineBrowseView(*this, *m_account);
        m_views->addWidget(m_browse->Widget());
    }
    GetOptions()->Get<COnlineOptions>()->showsFolders = true;
    m_views->setCurrentWidget(m_browse->Widget());
    m_switch->SetCheckedIndex(1);
    m_browse->TakeOver({});
    Actions().ScheduleUpdate();
}

void COnlineFrameWnd::ShowStatus()
{
    const bool isSignedIn = m_account && m_account->IsSignedIn();
    const COnlineAccountProfile account = isSignedIn ? m_account->GetProfile() : COnlineAccountProfile();
    m_userName->setText(account.screenName);
    if (!isSignedIn)
        return StatusBar()->SetFacts({});
    const int64_t free = std::max<int64_t>(0, account.totalSpace - account.usedSpace);
    StatusBar()->SetFacts({Str(295134, "%1 of %2 free")
                               .arg(orv::FormatByteSize(uint64_t(free)),
                                   orv::FormatByteSize(uint64_t(std::max<int64_t>(0, account.totalSpace)))),
        Str(295135, "Files: %1").arg(orv::FormatNumberForLocale(account.fileCount))});
}

// ---- News

void COnlineFrameWnd::TellFolders(const std::function<void(IBrowser&)>& news) const
{
    if (m_browse)
        for (IBrowser* const browser : m_browse->GetBrowsers())
            news(*browser);
}

void COnlineFrameWnd::OnDirEntriesAdded(const CDirRefTable& entries)
{
    TellFolders([&](IBrowser& browser) { browser.OnDirEntriesAdded(entries); });
}

void COnlineFrameWnd::OnFilesAppeared(const CDirRefTable& entries)
{
    TellFolders([&](IBrowser& browser) { browser.OnFilesAppeared(entries); });
}

void COnlineFrameWnd::OnDirEntriesDeleted(const CDirRefTable& entries)
{
    TellFolders([&](IBrowser& browser) { browser.OnDirEntriesDeleted(entries); });
}

void COnlineFrameWnd::OnDirEntriesChanged(const CDirRefTable& entries)
{
    TellFolders([&](IBrowser& browser) { browser.OnDirEntriesChanged(entries); });
}

void COnlineFrameWnd::OnDirEntriesReplaced(const CDirRefTable& entries)
{
    TellFolders([&](IBrowser& browser) { browser.OnDirEntriesReplaced(entries); });
}

void COnlineFrameWnd::OnDirEntryRenamed(const DirEntryRefCountPtr& entry)
{
    TellFolders([&](IBrowser& browser) { browser.OnDirEntryRenamed(entry); });
}

void COnlineFrameWnd::OnDirEntrySwapped(const DirEntryRefCountPtr& old, const DirEntryRefCountPtr& by)
{
    TellFolders([&](IBrowser& browser) { browser.OnDirEntrySwapped(old, by); });
}

void COnlineFrameWnd::OnVolumeChanged(const orv::Volume& volume, bool isThere)
{
    TellFolders([&](IBrowser& browser) { browser.OnVolumeChanged(volume, isThere); });
}

void COnlineFrameWnd::NotifyCategoriesRefresh()
{
    TellFolders(&IBrowser::NotifyCategoriesRefresh);
}

void COnlineFrameWnd::NotifyCollectionsRefresh()
{
    TellFolders(&IBrowser::NotifyCollectionsRefresh);
}

void COnlineFrameWnd::NotifyLabelsRefresh()
{
    TellFolders(&IBrowser::NotifyLabelsRefresh);
}

// ---- The account

void COnlineFrameWnd::OnSignedIn()
{
    if (GetOptions()->Get<COnlineOptions>()->showsFolders)
        ShowFolders();
    Actions().ScheduleUpdate();
}

// Without an address, the Online window asks for one.
void COnlineFrameWnd::SignIn(CModeFrameWnd& from)
{
    COnlineAccountInfo* const account = COnlineAccountInfo::Open();
    const QUrl page = account ? COnlineModalLoginDlg::Run(from.window(), *account) : QUrl();
    if (account && page.isEmpty())
        return;
    from.Actions().Get(ModeCommand(AppMode::Online))->trigger();
    if (!s_open || page.isEmpty())
        return;
    if (s_open->HasPages())
        s_open->ShowPages();
    s_open->m_web->ShowFirst(page);
}

void COnlineFrameWnd::SignOut(QWidget* owner)
{
    COnlineAccountInfo* const account = COnlineAccountInfo::GetOpen();
    if (!account || !account->MayEnd(OnlineLeave::SignOut, owner))
        return;
    account->SignOut();
    if (!s_open || !s_open->HasPages())
        return;
    s_open->ShowPages();
    s_open->m_web->ShowSignOut();
}

void COnlineFrameWnd::closeEvent(QCloseEvent* event)
{
    SaveWindowPlacement(saveGeometry());
    event->accept();
    if (Application())
        Application()->GetModeRegistry().CloseGroup(this);
}
