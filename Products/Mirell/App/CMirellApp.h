// CMirellApp: the application object of the main program.
//
// It brings the program up and down in order and owns what lives for the whole run: the window groups, the open
// catalog, the settings of the oldest window, the services (Shell/Services.h). The catalog opens on a thread from the
// first moment, so the first window doesn't wait for it.
#pragma once

#include "Common/Platform/Programs.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/LockedRefPtr.h"
#include "Products/Mirell/App/CSplashFactory.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Start/SingleInstance.h"
#include "Products/Mirell/Start/StartRequest.h"

#include <QApplication>
#include <QPointer>

#include <atomic>
#include <deque>
#include <thread>

class CModeFrameWnd;
class Viewer;

class CMirellApp
    : public QApplication
    , public IApplication {
    Q_OBJECT
public:
    CMirellApp(int& argc, char** argv);
    ~CMirellApp() override;

    int Run();

    [[nodiscard]] ModeRegistry& GetModeRegistry() override { return m_modes; }
    [[nodiscard]] CDataManager& GetDataManager() override { return *m_pDataManager; }
    [[nodiscard]] const orv::LockedRefPtr<orv::CGlobalOptions>& GetGlobalOptions() const override
    {
        return m_globalOptions;
    }
    [[nodiscard]] std::shared_ptr<orv::COptions> GetOptions() const override { return m_options; }
    [[nodiscard]] const orv::UiPort& Port() const override { return m_port; }

    IManageHost* OpenManageWindow(const DirEntryRefCountPtr& startFolder = {}) override;
    std::shared_ptr<CAssociatedModes> CreateViewGroup() override;
    CModeFrameWnd* ShowFiles(const CDirRefTable& files, AppMode subMode) override;

    void CloseAll() override;
    void Restart() override;

    // For tests that drive the program: does anything still browse, scan or decode?
    Q_INVOKABLE bool IsBusy() const;

private:
    bool event(QEvent* event) override;
    bool BecomeRunningCopy(); // false: another one has taken the command line over
    void InitInstance(const StartRequest& request);
    void ExitInstance();
    void EndSmallWork();
    void StartServicesAfterFirstPaint();
    void StartNextService();
    void EndWithoutQuestions();

    // MirellAppCatalog.cpp
    void OpenCatalog(bool mustBeThere);
    bool SwitchCatalogFromCommandLine(const QString& descriptor); // false: another one is open
    void OfferNewCatalog();
    void ShowCatalogNotice();
    void ThenOpenCatalog(std::function<void()> open);
    void OnCatalogOpen();
    void BeginNewCatalog(CModeFrameWnd* frame);
    void OnNewCatalog(bool isOpen);

    // MirellAppWindows.cpp
    void OnGroupClosed();
    [[nodiscard]] CModeFrameWnd* GetFrontFrame() const; // null while no window is seen
    [[nodiscard]] std::shared_ptr<orv::COptions> GetOptionsForNewGroup();
    void RunRequest(const StartRequest& request);
    CModeFrameWnd* OpenWhatIsAsked(const StartRequest& request);
    IManageHost* SelectImageInManageWindow(const DirEntryRefCountPtr& entry);
    // The settings decide whether a View window that is open takes them.
    Viewer* OpenViewWindow(const CDirRefTable& files, const ViewerStartOptions& how, AppMode subMode = AppMode::View);
    Viewer* CreateViewWindow(); // in a group of its own; not shown yet
    void TakeHandedOver();
    void RunHandedOver();
    void EndWithoutWindows();

    void StartWhatIsWanted();
    void NoteCrashOfLastRun();
    void TellOfCutOffWork();
    void Say(const QString& sentence); // quietly, in the status bar of the window in front

    const HandedOver m_commandLine;
    CSplashFactory m_splash;
    SingleInstance m_instance;
    orv::UiPort m_port{this};
    std::optional<orv::CProgramMark> m_mark;                      // as long as this is the running copy
    std::deque<std::pair<StartRequest, HandedOver>> m_handedOver; // as they came; they wait while a dialog is open
    orv::LockedRefPtr<orv::CGlobalOptions> m_globalOptions;
    std::atomic<std::shared_ptr<orv::COptions>> m_options; // of the oldest window; workers read them too
    std::unique_ptr<CDataManager> m_pDataManager;
    std::thread m_catalogOpener;
    orv::CThreadStore m_smallWork; // of frames that have gone; it uses the catalog
    bool m_restarts = false;
    bool m_isClosingAll = false; // one may still be saving while others have gone
    bool m_isToldToEnd = false;  // not by whoever closes the last window
    QStringList m_cutOffWork;    // by the end of the last session; nobody has been told yet
    QPointer<QWidget> m_catalogNotice;
    QString m_catalogNoticeReason;
    bool m_owesCatalogNotice = false; // no window was seen yet
    ModeRegistry m_modes;
};
