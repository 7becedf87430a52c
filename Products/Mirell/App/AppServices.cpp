#include "Products/Mirell/App/AppServices.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDiscFiles.h"
#include "Common/Platform/CTemporaryFolder.h"
#include "Common/Platform/Volumes.h"
#include "Common/Presets/CORVPresetManager.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/App/CTrayWnd.h"
#include "Products/Mirell/App/TrayCommands.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/Devices/Cameras/CWPDDeviceManager.h"
#include "Products/Mirell/FileOperations/CTurnNote.h"
#include "Products/Mirell/Places/CFolderTree.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/Shell/Services.h"

#include <thread>

namespace {

using Volumes = std::vector<orv::Volume>;

void TellOfVolumes(IBrowserNews& listener, const Volumes& arrived, const Volumes& removed)
{
    for (const orv::Volume& volume : removed)
        listener.OnVolumeChanged(volume, false);
    for (const orv::Volume& volume : arrived)
        listener.OnVolumeChanged(volume, true);
}

// The files of a photo disc have other paths than those on the volume.
void AddPhotoDiscs(Volumes& volumes)
{
    for (size_t i = volumes.size(); i > 0; --i)
        if (const auto disc = CDiscFiles::Get().Find(volumes[i - 1]))
            volumes.push_back({.mountPoint = CDiscFiles::GetPath(disc->NAME), .label = disc->NAME});
}

class CVolumeNews {
public:
    explicit CVolumeNews(IApplication& application)
    {
        m_watch.Start([&application](Volumes arrived, Volumes removed) {
            CDiscFiles::Get().LookAtDrives();
            AddPhotoDiscs(arrived);
            AddPhotoDiscs(removed);
            application.Port().Post([&application, arrived, removed] {
                const auto tell = [&](IBrowserNews& listener) { TellOfVolumes(listener, arrived, removed); };
                ForEachNewsListener(tell);
                application.GetModeRegistry().ForEachBrowser(tell);
            });
        });
    }
    ~CVolumeNews() { m_watch.Stop(); }

private:
    orv::CVolumeWatch m_watch;
};

// Cameras and phones come and go like volumes.
class CDeviceNews {
public:
    explicit CDeviceNews(IApplication& application)
    {
        using Storages = std::vector<CWPDDeviceManager::Storage>;
        const auto toVolumes = [](const Storages& storages) {
            Volumes volumes;
            for (const auto& [path, name, id] : storages)
                volumes.push_back({.mountPoint = path, .label = name, .type = orv::VolumeType::Removable});
            return volumes;
        };
        CWPDDeviceManager::Get().Watch(
            [&application, toVolumes, isFirst = true](const Storages& arrived, const Storages& removed) mutable {
                application.Port().Post([&application, isNew = !std::exchange(isFirst, false),
                                            came = toVolumes(arrived), went = toVolumes(removed)] {
                    const auto tell = [&](IBrowserNews& listener) { TellOfVolumes(listener, came, went); };
                    if (isNew) // nobody has to hear of what was connected before
                        ForEachNewsListener(tell);
                    application.GetModeRegistry().ForEachBrowser(tell);
                    CDirRefTable gone; // windows leave what they can't show any more
                    for (const orv::Volume& volume : went) {
                        const auto entry = application.GetDataManager().GetEntryForPath(volume.mountPoint);
                        application.GetDataManager().RemoveEntry(entry, false);
                        gone.Add(entry);
                    }
                    if (!gone.IsEmpty())
                        application.GetModeRegistry().ForEachBrowser(
                            [&](IBrowserNews& listener) { listener.OnDirEntriesDeleted(gone); });
                    CFolderTree::RefreshEverywhere({});
                });
            });
    }
    ~CDeviceNews() { CWPDDeviceManager::Get().StopWatching(); }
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

// What killed programs left: the next one to use the folder deletes it.
class CLeftovers {
public:
    explicit CLeftovers(IApplication&)
        : m_thread([] { const orv::CTemporaryFolder cleaned, cleanedOfSecrets(orv::GetFolderInMemory()); })
    {
    }

private:
    std::jthread m_thread;
};

// There from the first window on, which may save settings or begin an import at once.
class CBackgroundTasks {
public:
    explicit CBackgroundTasks(IApplication& application)
        : m_engine(application.GetDataManager())
    {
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

struct CTasksOfLastRun {
    explicit CTasksOfLastRun(IApplication&) { CBackgroundEngine::Instance()->RestoreTasks(); }
};

} // namespace

void JoinAppServices()
{
    AddService<CBackgroundTasks>(ServiceStart::BeforeWindows);
    AddService<CTasksOfLastRun>();
    AddService<CPresetLoading>();
    AddService<CVolumeNews>();
    AddService<CDeviceNews>();
    AddService<CTrayIcon>();
    AddService<TrayCommands>();
    AddService<CLeftovers>();
    JoinUnfinishedTurns();
    OnOptionsSaved([](const OptionsChange& change) {
        if (change.wasReset || (change.mask & OptionsChanged::Companions))
            if (auto* const tray = Service<TrayCommands>())
                tray->Queue(TrayCommand::OptionsChanged);
    });
}
