#include "Products/Mirell/App/AppServices.h"

#include "Common/Platform/Volumes.h"
#include "Common/Presets/CORVPresetManager.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/App/CTrayWnd.h"
#include "Products/Mirell/App/TrayCommands.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/Services.h"

namespace {

class CVolumeNews {
public:
    explicit CVolumeNews(IApplication& application)
    {
        m_watch.Start([&application](const Volumes& arrived, const Volumes& removed) {
            application.Port().Post([&application, arrived, removed] {
                const auto tell = [&](IBrowserNews& listener) {
                    for (const orv::Volume& volume : removed)
                        listener.OnVolumeChanged(volume, false);
                    for (const orv::Volume& volume : arrived)
                        listener.OnVolumeChanged(volume, true);
                };
                ForEachNewsListener(tell);
                application.GetModeRegistry().ForEachBrowser(tell);
            });
        });
    }
    ~CVolumeNews() { m_watch.Stop(); }

private:
    using Volumes = std::vector<orv::Volume>;
    orv::CVolumeWatch m_watch;
};

class CTrayIcon {
public:
    explicit CTrayIcon(IApplication& application)
    {
        const auto& options = application.GetGlobalOptions();
        if (options->runInTray || options->showTrayIcon || application.GetModeRegistry().GetGroups().empty())
            m_icon.emplace();
    }

private:
    std::optional<CTrayWnd> m_icon;
};

// Else the first window that wants some would wait.
class CPresetLoading {
public:
    explicit CPresetLoading(IApplication&) { orv::CORVPresetManager::Instance().StartLoading(); }
};

class CBackgroundTasks {
public:
    explicit CBackgroundTasks(IApplication& application)
        : m_engine(application.GetDataManager())
    {
        m_engine.RestoreTasks();
    }
    void SetPaused(bool paused)
    {
        if (paused)
            m_hold.emplace();
        else
            m_hold.reset();
    }

private:
    CBackgroundEngine m_engine;
    std::optional<CBackgroundEngine::CHold> m_hold;
};

} // namespace

void JoinAppServices()
{
    AddService<CBackgroundTasks>();
    AddService<CPresetLoading>();
    AddService<CVolumeNews>();
    AddService<CTrayIcon>();
    AddService<TrayCommands>();
}
