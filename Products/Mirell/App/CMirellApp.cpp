#include "Products/Mirell/App/CMirellApp.h"

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/Platform/CrashReports.h"
#include "Common/PlugIns/MakerNoteModule.h"
#include "Common/Settings/CColorMgtOptions.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/UIControls/SaveAs/SaveDialogs.h"
#include "Common/Utils/CStopwatch.h"
#include "Common/Utils/FileLog.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/App/CatalogReport.h"
#include "Products/Mirell/App/CTrayWnd.h"
#include "Products/Mirell/App/HostCallbacks.h"
#include "Products/Mirell/App/Watchdog.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Preview/CPreviewCtrl.h"
#include "Products/Mirell/View/Viewer.h"

#include <QDateTime>
#include <QMessageBox>
#include <QSocketNotifier>
#include <QTimer>

#include <fcntl.h>
#include <unistd.h>

#include <csignal>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using orv::Str;

namespace {

// Below the program's settings; 1 while a copy runs.
constexpr QLatin1StringView s_crashFlag{"CrashDetected"};

orv::RegKey SettingsKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}

} // namespace

CMirellApp::CMirellApp(int& argc, char** argv)
    : QApplication(argc, argv)
    , m_commandLine(HandedOver::Own(argc, argv))
    , m_instance(u"MirellHemlar250-Instance"_s, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\ADE"_s)
{
    setQuitOnLastWindowClosed(false); // hidden frames keep the program going, the last closed group ends it
    m_modes.onGroupClosed = [this] { OnGroupClosed(); };
    setDesktopFileName(u"MirellDesk"_s);
    setApplicationVersion(u"25.0.0.0"_s);
}

CMirellApp::~CMirellApp()
{
    m_port.Close();
}

int CMirellApp::Run()
{
    if (!InitInstance())
        return 0;
#ifndef NDEBUG
    const Watchdog watchdog;
#endif
    const int code = exec();
    ExitInstance();
    return code;
}

bool CMirellApp::InitInstance()
{
    const orv::CStopwatch timer(u"Startup time:\ttotal_time:\t<total>\n"_s, orv::CStopwatch::Run::Now);
    std::unique_ptr<QMessageBox> busy;
    const bool isRunningCopy = m_instance.Begin(m_commandLine, [&](std::chrono::milliseconds waited) {
        if (waited > 5s && !busy) {
            busy = std::make_unique<QMessageBox>(QMessageBox::Information, Str(218), Str(59001), QMessageBox::Ok);
            busy->show();
        }
        processEvents();
    });
    if (!isRunningCopy)
        return false;
    busy.reset();

    const StartRequest request = ParseCommandLine(m_commandLine.arguments, m_commandLine.currentFolder);
    if (request.action == StartRequest::Action::Kill)
        return false; // nothing ran

    m_globalOptions = orv::LockedRefPtr(std::make_unique<orv::CGlobalOptions>());
    if (m_globalOptions->useExceptionFilter)
        orv::StartCrashReports(u"Mirell Hemlar"_s, applicationVersion());
    m_options = std::make_shared<orv::COptions>();
    InstallHostCallbacks(
        m_modes, [this] { return m_options.load(); }, m_port);
    orv::UseMakerNoteModule();
    InstallSaveDialogs();
    orv::CColorMgtOptions::s_findDefaultProfile
        = [] { return orv::GetColorProfilePath(QString::fromUtf16(orv::StandardProfileName)); };
    if (!request.catalog.isEmpty())
        SwitchCatalogFromCommandLine(request.catalog);
    OpenCatalog();
    StartTheme(m_options.load()->Get<orv::CGenericOptions>()->theme);
    EndInOrderOnSignals();

    RunRequest(request);
    NoteCrashOfLastRun();
    WatchVolumes();
    if (m_globalOptions->runInTray || m_globalOptions->showTrayIcon)
        m_tray = std::make_unique<CTrayWnd>();
    m_trayCommands = std::make_unique<TrayCommands>();
    TellTray(TrayCommand::Started);
    m_instance.Listen([this](const HandedOver& line) { m_port.Post([this, line] { TakeHandedOver(line); }); });
    return !m_modes.GetGroups().empty() || m_tray;
}

void CMirellApp::ExitInstance()
{
    m_instance.Stop(); // a start from now on takes this copy's place
    TellTray(TrayCommand::Exiting);
    m_trayCommands.reset();
    m_tray.reset();
    m_catalogOpener.join();
    m_volumes.Stop();
    WriteCatalogReport(*m_pDataManager);
    m_options.load()->SaveAll();
    m_globalOptions->Save();
    SettingsKey().SetDWORD(s_crashFlag, 0);
    orv::WriteFileLog(orv::GetLogPath(u"exit.tsv"_s),
        u"\nProgram exited successfully at: "_s
            + QDateTime::currentDateTimeUtc().toString(u"ddd MMM d hh:mm:ss yyyy\n"));
    if (m_restarts && !orv::StartProgram(u"MirellDesk"_s))
        qWarning("the program can't start itself again");
}

// Settings are written when their window goes, so the next start looks like the window that was closed last.
void CMirellApp::OnGroupClosed()
{
    m_globalOptions->Save();
    if (!m_modes.GetGroups().empty())
        m_options = m_modes.GetGroups().front()->ShareOptions();
    else if (!m_globalOptions->runInTray)
        quit();
}

void CMirellApp::WatchVolumes()
{
    m_volumes.Start([this](const std::vector<orv::Volume>& arrived, const std::vector<orv::Volume>& removed) {
        m_port.Post([this, arrived, removed] {
            m_modes.ForEachBrowser([&](IBrowser& browser) {
                for (const orv::Volume& volume : removed)
                    browser.OnVolumeChanged(volume, false);
                for (const orv::Volume& volume : arrived)
                    browser.OnVolumeChanged(volume, true);
            });
        });
    });
}

CBrowser* CMirellApp::OpenManageWindow(const DirEntryRefCountPtr& startFolder)
{
    auto* browser = m_modes.CreateGroup<CBrowser>(*m_pDataManager, GetOptionsForNewGroup(), AppMode::Manage);
    browser->Activate();
    browser->show();
    browser->OpenStartFolder(startFolder);
    return browser;
}

void CMirellApp::RunRequest(const StartRequest& request)
{
    using Action = StartRequest::Action;
    switch (request.action) {
    case Action::Kill:
        DismissDialogsThen([this] { CloseAll(); });
        break;
    case Action::OpenViewWindow:
        OpenViewWindow({}, request.viewer);
        break;
    case Action::NotUnderstood:
        if (m_modes.GetGroups().empty())
            OpenManageWindow();
        Say(Str(1080).arg(request.notUnderstood));
        break;
    case Action::BrowseFolder: {
        const DirEntryRefCountPtr folder = m_pDataManager->GetEntryForPath(request.paths.first());
        if (IBrowser* browser = m_modes.FindManageWindowForCommand())
            browser->OnFoldersSelected(CDirRefTable({folder}));
        else
            OpenManageWindow(folder);
        break;
    }
    case Action::SelectImages:
        SelectInManageWindow(m_pDataManager->GetEntryForPath(request.paths.first()));
        break;
    case Action::ViewFiles: {
        CDirRefTable files;
        for (const QString& path : request.paths)
            files.Add(m_pDataManager->GetEntryForPath(path));
        OpenViewWindow(files, request.viewer);
        break;
    }
    case Action::StayHidden:
        break;
    default:
        OpenManageWindow();
    }
}

void CMirellApp::SelectInManageWindow(const DirEntryRefCountPtr& entry)
{
    const DirEntryRefCountPtr folder = entry->GetParent();
    IBrowser* browser = m_modes.FindManageWindowForCommand();
    if (!browser)
        browser = OpenManageWindow(folder);
    else if (browser->GetSingleFolder() != folder)
        browser->OnFoldersSelected(CDirRefTable({folder}));
    browser->SelectEntries(CDirRefTable({entry}));
}

Viewer* CMirellApp::CreateViewWindow()
{
    return m_modes.CreateGroup<Viewer>(*m_pDataManager, GetOptionsForNewGroup(), AppMode::View);
}

// A further window begins as the others look now, and goes its own way from there.
std::shared_ptr<orv::COptions> CMirellApp::GetOptionsForNewGroup()
{
    if (m_modes.GetGroups().empty())
        return m_options;
    m_modes.GetGroups().back()->GetOptions().SaveAll();
    return std::make_shared<orv::COptions>();
}

Viewer* CMirellApp::OpenViewWindow(const CDirRefTable& files, const ViewerStartOptions& how)
{
    Viewer* viewer = nullptr;
    for (const auto& group : m_modes.GetGroups())
        if (auto* open = group->Get<Viewer>(); open && open->isVisible() && open->isEnabled())
            viewer = open;
    if (!viewer || !viewer->GetOptions()->Get<orv::CViewerOptions>()->startupMode)
        viewer = CreateViewWindow();
    const auto settings = viewer->GetOptions()->Get<orv::CViewerOptions>();
    if (how.fullScreen)
        settings->fullScreenMode = true;
    if (how.order != ViewerStartOptions::Order::AsSet)
        settings->ssSequenceMode = static_cast<int>(how.order) - 1;

    Viewer::Open(viewer->GetGroup(), files, 0);
    if (files.GetCount() == 1 && settings->viewAll)
        viewer->ShowWholeFolder();
    if (how.slideShow)
        viewer->StartAdvancing();
    return viewer;
}

void CMirellApp::CloseAll()
{
    m_modes.CloseAllModeFrames();
    if (m_modes.GetGroups().empty())
        quit(); // kept alive by its icon
}

void CMirellApp::Restart()
{
    CloseAll();
    m_restarts = m_modes.GetGroups().empty();
}

void CMirellApp::TellTray(TrayCommand command)
{
    if (m_trayCommands)
        m_trayCommands->Queue(command);
}

void CMirellApp::TakeHandedOver(const HandedOver& commandLine)
{
    if (!commandLine.activationToken.isEmpty())
        qputenv("XDG_ACTIVATION_TOKEN", commandLine.activationToken); // the next window that comes to the front uses it
    const StartRequest request = ParseCommandLine(commandLine.arguments, commandLine.currentFolder);
    if (!request.catalog.isEmpty() && !SwitchCatalogFromCommandLine(request.catalog)
        && MirellMessageBox(GetFrontFrame(), Str(22823).arg(request.catalog), MessageButtons::YesNo)
            != MessageAnswer::Yes)
        return;
    RunRequest(request);
    m_modes.BringModeFramesToFront();
}

void CMirellApp::NoteCrashOfLastRun()
{
    const orv::RegKey settings = SettingsKey();
    // Nothing is cleaned up: the catalog repairs its own files when it is opened.
    if (settings.GetDWORD(s_crashFlag, 0) != 0)
        Say(Str(59002));
    settings.SetDWORD(s_crashFlag, 1);

    if (const QString keptAs = orv::TakeDamagedStoreNotice(); !keptAs.isEmpty())
        Say(Str(59003).arg(keptAs));
}

void CMirellApp::EndInOrderOnSignals()
{
    // A signal may come at any moment on any thread, so its handler only writes to a pipe.
    static int ends[2];
    if (pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0)
        return;
    connect(new QSocketNotifier(ends[0], QSocketNotifier::Read, this), &QSocketNotifier::activated, this, [this] {
        for (char bytes[16]; read(ends[0], bytes, sizeof bytes) > 0;) { }
        DismissDialogsThen([this] {
            const auto groups = m_modes.GetGroups(); // asks no questions: somebody is waiting
            for (const auto& group : groups)
                m_modes.CloseGroup(group->GetFrames().front());
            exit();
        });
    });
    for (const int signal : {SIGTERM, SIGINT, SIGHUP})
        std::signal(signal, [](int) { static_cast<void>(write(ends[1], "", 1)); });
}

// A window must not go while one of its commands still waits for an answer.
void CMirellApp::DismissDialogsThen(const std::function<void()>& then)
{
    QWidget* const open = activePopupWidget() ? activePopupWidget() : activeModalWidget();
    if (!open)
        return then();
    open->close();
    QTimer::singleShot(10ms, this, [this, then] { DismissDialogsThen(then); });
}

CModeFrameWnd* CMirellApp::GetFrontFrame() const
{
    CModeFrameWnd* front = nullptr;
    m_modes.ForEachModeFrame([&](IModeInterface& frame) {
        if (CModeFrameWnd* window = frame.GetFrameWnd(); window->isVisible() && (!front || window->isActiveWindow()))
            front = window;
    });
    return front;
}

void CMirellApp::Say(const QString& sentence)
{
    if (CModeFrameWnd* frame = GetFrontFrame())
        frame->StatusBar()->ShowNotice(sentence);
}

bool CMirellApp::IsBusy() const
{
    bool busy = false;
    m_modes.ForEachBrowser([&](IBrowser& browser) {
        const auto* manager = browser.GetBrowseAndScanManager();
        const auto* list = browser.GetFileListController();
        busy = busy || (manager && manager->IsBusy()) || (list && list->IsLoading());
        for (const CPreviewCtrl* preview : browser.GetFrameWnd()->findChildren<CPreviewCtrl*>())
            busy = busy || preview->IsLoading();
    });
    return busy;
}
