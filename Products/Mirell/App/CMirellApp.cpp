#include "Products/Mirell/App/CMirellApp.h"

#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDiscFiles.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/DesktopParts/DesktopParts.h"
#include "Common/DesktopParts/InputOrder.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/Platform/CrashReports.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/HeldUpSettings.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/OldSettings.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Usage.h"
#include "Common/PlugIns/MakerNoteModule.h"
#include "Common/Settings/CColorMgtOptions.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/LastOptions.h"
#include "Common/ThemeLib/CMirellThemeManager.h"
#include "Common/ThemeLib/LongWork.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/ThemeLib/ThemeFiles.h"
#include "Common/Threads/LeftThreads.h"
#include "Common/UIControls/SaveAs/SaveDialogs.h"
#include "Common/Utils/CStopwatch.h"
#include "Common/Utils/FileLog.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/App/CatalogReport.h"
#include "Products/Mirell/App/CrashMessage.h"
#include "Products/Mirell/App/Features.h"
#include "Products/Mirell/App/FirstRun.h"
#include "Products/Mirell/App/HostCallbacks.h"
#include "Products/Mirell/App/Watchdog.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/CNoticeBar.h"
#include "Products/Mirell/Devices/Cameras/CWPDDeviceManager.h"
#include "Products/Mirell/Devices/Cameras/CWPDStorageFolder.h"
#include "Products/Mirell/PictureView/CPreviewCtrl.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Shell/Modes.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/Shell/Switches.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/Start/LastSettings.h"

#include <QDateTime>
#include <QMessageBox>
#include <QTimer>
#include <QWindow>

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

// There while a copy runs, too: the flag can't be changed when the disk is full, but a file can go.
QString MarkOfRun()
{
    return orv::GetKnownFolder(orv::KnownFolder::State) + u"/MirellDesk.running"_s;
}

void MarkRun(const QStringList& workInHand)
{
    if (const auto mark = orv::OpenFile(MarkOfRun(), QIODevice::WriteOnly))
        (*mark)->write(workInHand.join(u'\n').toUtf8());
}

// Also what an end in order waits for.
QStringList FindWorkThatKillCutsOff()
{
    return FindWorkInHand() << CMirellStatusBarAnimation::FindWorkThatHoldsEnd();
}

// The last that is written. Without it, the next start takes this run for a crashed one.
void EndRun()
{
    SettingsKey().SetDWORD(s_crashFlag, 0);
    [[maybe_unused]] const orv::Result<> marked = orv::DeleteFile(MarkOfRun());
    WriteLastSettings();
    // What is private now may have been chosen or shown before, and settings told where one was.
    if (orv::FileExists(CPrivateFolderRoot::GetDataFolder()))
        orv::WipeOldSettings();
}

} // namespace

CMirellApp::CMirellApp(int& argc, char** argv)
    : QApplication(argc, argv)
    , m_commandLine(HandedOver::Own(argc, argv))
    , m_instance(u"MirellHemlar250-Instance"_s, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\ADE"_s)
{
    setQuitOnLastWindowClosed(false); // hidden frames keep the program going, the last closed group ends it
    CModeFrameWnd::s_restartProgram = [this] { Restart(); };
    CModeFrameWnd::s_smallWork = &m_smallWork;
    JoinFeatures();
    m_modes.onGroupClosed = [this] { OnGroupClosed(); };
    connect(this, &QGuiApplication::focusWindowChanged, this, &CMirellApp::ShowCatalogNotice, Qt::QueuedConnection);
    connect(this, &QGuiApplication::focusWindowChanged, this, &CMirellApp::TellOfCutOffWork, Qt::QueuedConnection);
    setDesktopFileName(u"MirellDesk"_s);
    setApplicationVersion(QLatin1String(orv::ProgramVersion));
    orv::KeepInputInOrder();
}

CMirellApp::~CMirellApp()
{
    m_port.Close();
}

int CMirellApp::Run()
{
    if (QString missing; !orv::ResourceLibrary::Has(1034) && !orv::ResourceLibrary::Load({}, &missing)) {
        QMessageBox::warning(nullptr, applicationName(), u"Failed to load %1"_s.arg(missing));
        return 1;
    }
    if (!BecomeRunningCopy())
        return m_instance.CouldNotHandOver() ? 1 : 0;
    JoinFeatures();
    const StartRequest request = ParseCommandLine(m_commandLine.arguments, m_commandLine.currentFolder, IsSwitch);
    if (request.action == StartRequest::Action::Kill)
        return 0; // nothing ran
    InitInstance(request);
#ifndef NDEBUG
    const Watchdog watchdog;
#endif
    const int code = exec();
    ExitInstance();
    if (orv::IsAnyThreadLeft()) { // it may go on now, and use all this
        CConnectionManager::Get().Stop();
        m_port.Close(); // who hands a command line over now comes too late
        orv::HandClipboardOver();
        orv::EndAtOnce(code);
    }
    return code;
}

bool CMirellApp::BecomeRunningCopy()
{
    std::unique_ptr<QMessageBox> busy;
    const bool isRunningCopy = m_instance.Begin(m_commandLine, [&](std::chrono::milliseconds waited) {
        if (waited > 5s && !busy) {
            StartTheme(orv::COptions().Get<orv::CGenericOptions>()->theme);
            busy = std::make_unique<QMessageBox>(
                QMessageBox::NoIcon, Str(218, "MirellDesk"), Str(59001, "MirellDesk is busy."), QMessageBox::Ok);
            busy->show();
        }
        processEvents();
    });
    if (isRunningCopy)
        m_mark.emplace(u"MirellDesk"_s);
    busy.reset();
    if (m_instance.CouldNotHandOver()) {
        qWarning().noquote() << Str(215044, "MirellDesk is running already, and can't be");
        StartTheme(orv::COptions().Get<orv::CGenericOptions>()->theme);
        MirellMessageBox(nullptr, Str(215044, "MirellDesk is running already, and can't be"));
    }
    return isRunningCopy;
}

void CMirellApp::InitInstance(const StartRequest& request)
{
    const orv::CStopwatch timer(u"Startup time:\ttotal_time:\t<total>\n"_s, orv::CStopwatch::Run::Now);
    m_globalOptions = orv::LockedRefPtr(std::make_unique<orv::CGlobalOptions>());
    const auto startCrashReports
        = [] { orv::StartCrashReports(u"Mirell Hemlar"_s, applicationVersion(), CrashMessageSwitch); };
    if (m_globalOptions->useExceptionFilter)
        startCrashReports();
    OnOptionsSaved([=, this](const OptionsChange& change) {
        m_globalOptions->Save();
        if (change.settings.contains(OptionsChange::KeyOf(&orv::CGlobalOptions::useExceptionFilter)))
            m_globalOptions->useExceptionFilter ? startCrashReports() : orv::StopCrashReports();
    });
    m_options = std::make_shared<orv::COptions>();
    if (request.action == StartRequest::Action::OpenManageWindow && m_commandLine.arguments.isEmpty()) {
        const QString theme = m_options.load()->Get<orv::CGenericOptions>()->theme;
        CMirellThemeManager::Get().SetCurrentTheme(theme.toStdString());
        m_splash.Show({Str(218, "MirellDesk"), Look::Frame().name(), Look::Text().name()});
    }
    InstallHostCallbacks(*this);
    orv::UseMakerNoteModule();
    orv::CArchives::Start();
    orv::CArchives::Get().SetSecretFolder(CPrivateFolderRoot::GetDataFolder());
    CDiscFiles::Start();
    CWPDDeviceManager::Start();
    CWPDStorageFolder::Join();
    InstallSaveDialogs();
    orv::CColorMgtOptions::s_findDefaultProfile
        = [] { return orv::GetColorProfilePath(QString::fromUtf16(orv::StandardProfileName)); };
    if (!request.catalog.isEmpty())
        SwitchCatalogFromCommandLine(request.catalog);
    const bool isFirstRun = IsFirstRun();
    OpenCatalog(!isFirstRun && request.catalog.isEmpty());
    StartTheme(m_options.load()->Get<orv::CGenericOptions>()->theme);
    if (isFirstRun)
        PrepareFirstRun(*m_globalOptions.Lock(), *m_options.load());
    const auto note = [] { NoteCutOffWork(FindWorkInHand()); };
    EndInOrderOnSignals(
        [this, note] {
            // A name that is half typed counts, and a busy catalog takes it late. That of a file may bring up a
            // question, which is cancelled like those before.
            QTimer::singleShot(
                10ms, this, [this, note] { DismissDialogsThen([this] { EndWithoutQuestions(); }, note); });
            if (QWidget* const field = focusWidget())
                field->clearFocus();
        },
        note);
    RescueWithoutDisplay([] {
        NoteCutOffWork(FindWorkThatKillCutsOff());
        orv::SaveOptionsOfAll();
        EndRun();
    });
    while (Services().StartNext(*this, ServiceStart::BeforeWindows)) { }

    RunRequest(request);
    m_port.Post([this] { m_splash.Close(); }); // when the window has been painted
    NoteCrashOfLastRun();
    StartServicesAfterFirstPaint();
    m_instance.Listen([this] { m_port.Post([this] { TakeHandedOver(); }); });
}

void CMirellApp::StartServicesAfterFirstPaint()
{
    const QPointer<CModeFrameWnd> frame = GetFrontFrame();
    auto* look = new QTimer(this);
    look->callOnTimeout(this, [this, look, frame, latest = QDeadlineTimer(3s)] { // it may have begun minimised
        if (frame && !frame->windowHandle()->isExposed() && !latest.hasExpired())
            return;
        look->stop();
        StartNextService();
    });
    look->start(frame ? 250ms : 0ms); // its pictures come first, too
}

// One at a time, so that the window answers in between.
void CMirellApp::StartNextService()
{
    if (Services().StartNext(*this, ServiceStart::AfterFirstPaint))
        m_port.Post([this] { StartNextService(); });
}

// The last word of a logout, after everybody has saved: nobody is there any more who could answer.
bool CMirellApp::event(QEvent* event)
{
    if (event->type() != QEvent::Quit || m_modes.GetGroups().empty())
        return QApplication::event(event);
    return std::raise(SIGTERM) == 0;
}

// Somebody is waiting.
void CMirellApp::EndWithoutQuestions()
{
    m_isToldToEnd = m_modes.GetGroups().empty();
    if (m_isToldToEnd) {
        m_handedOver.push_back({{.action = StartRequest::Action::Kill}, {}}); // what waits would begin a new session
        return exit();
    }
    if (!CMirellStatusBarAnimation::FindWorkThatHoldsEnd().isEmpty()) // it is seen, can be cancelled, and may ask
        return QTimer::singleShot(50ms, this, [this] { DismissDialogsThen([this] { EndWithoutQuestions(); }); });
    const auto group = m_modes.GetGroups().front();
    auto* seen = dynamic_cast<IModeFrame*>(group->GetFrames().front());
    for (IModeInterface* frame : group->GetFrames())
        if (auto* const mode = dynamic_cast<IModeFrame*>(frame); mode && frame->GetFrameWnd()->isVisible())
            seen = mode; // a window that compares pictures has nothing to save
    seen->PrepareToEnd([this, first = group->GetFrames().front()] {
        m_modes.CloseGroup(first);
        EndWithoutQuestions();
    });
}

// No window is there any more that would seem to hang.
void CMirellApp::EndSmallWork()
{
    CModeFrameWnd::s_smallWork = nullptr;
    if (!m_smallWork.AwaitAll(2s) && orv::IsAnyDiskSilent())
        orv::LeaveThread();
    else
        m_smallWork.QuitAll(true);
}

void CMirellApp::ExitInstance()
{
    EndSmallWork();
    CDatabaseAccess::HurryToEnd(); // what people have said is stored
    Services().StopAll();
    m_catalogOpener.join();
    WriteCatalogReport(*m_pDataManager);
    m_options.load()->SaveAll();
    m_globalOptions->Save();
    EndRun();
    orv::WriteFileLog(orv::GetLogPath(u"exit.tsv"_s),
        u"\nProgram exited successfully at: "_s
            + QDateTime::currentDateTimeUtc().toString(u"ddd MMM d hh:mm:ss yyyy\n"));
    // Only now may another start take this copy's place: it would read old settings, and take this end for a crash.
    m_mark.reset();
    m_instance.Stop();
    StartWhatIsWanted();
}

void CMirellApp::NoteCrashOfLastRun()
{
    const orv::RegKey settings = SettingsKey();
    // Nothing is cleaned up: the catalog repairs its own files when it is opened.
    const QString workInHand = QString::fromUtf8(orv::ReadWholeFile(MarkOfRun()).value_or(QByteArray()));
    const bool wasLeft = orv::DeleteFile(MarkOfRun()).has_value(); // not in a home that can't be written
    if (wasLeft && settings.GetDWORD(s_crashFlag, 0) != 0) {
        Say(Str(59002, "MirellDesk wasn't closed properly last time."));
        NoteCutOffWork(workInHand.split(u'\n'));
    }
    settings.SetDWORD(s_crashFlag, 1);
    MarkRun({});
    s_keepWorkInHand = [marked = QStringList()]() mutable {
        if (const QStringList works = FindWorkThatKillCutsOff(); works != marked)
            MarkRun(marked = works);
    };
    auto* const look = new QTimer(this);
    look->callOnTimeout([] { s_keepWorkInHand(); });
    look->start(1s);

    m_cutOffWork = GetCutOffWork();
    TellOfCutOffWork();
    if (const QString keptAs = orv::TakeDamagedStoreNotice(); !keptAs.isEmpty())
        Say(Str(59003, "The settings couldn't be read, so MirellDesk").arg(keptAs));
    if (!orv::AreSettingsKept())
        Say(Str(59019, "Changed settings won't be kept: “%1” can't be written")
                .arg(orv::ToDisplayName(orv::GetKnownFolder(orv::KnownFolder::Settings))));
    if (const auto [path, reason] = TakeDamagedThemeFile(); !path.isEmpty())
        Say(Str(288023, "The colours in “%1” can't be used: %2").arg(orv::ToDisplayName(path), reason));
}

// It waits for the first window that is seen, and stays: who believes that a card has been copied may wipe it next.
void CMirellApp::TellOfCutOffWork()
{
    CModeFrameWnd* const frame = m_cutOffWork.isEmpty() ? nullptr : GetFrontFrame();
    if (!frame)
        return;
    const QStringList works = std::exchange(m_cutOffWork, {});
    const QPointer bar
        = new CNoticeBar(frame, Str(59020, "%1: this wasn't finished when the last session").arg(works.join(u", "_s)));
    // Whose session soon ends again, or who looks at a full screen or another mode, hasn't read it yet.
    auto* const look = new QTimer(frame);
    look->callOnTimeout([=] {
        if (bar && !bar->isVisible())
            return;
        ForgetCutOffWork(works);
        look->stop();
    });
    look->start(10s);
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
