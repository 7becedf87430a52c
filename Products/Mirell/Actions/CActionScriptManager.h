// CActionScriptManager: all actions that the program has, each in a file of its own.
//
// They lie in two folders: that of the person, and one for those that come with the program. What lies there counts: a
// file that somebody copies into a folder, renames or deletes is noticed, whoever does it. A damaged file is left out
// and stays as it is.
//
//     const auto actions = Service<CActionScriptManager>();           any thread may ask it
//     if (const ActionPtr action = actions->Find(guid))
//         RunOnDocument(*action->script, …);
//
// Whatever changes files waits for the disk, and isn't called on the window's thread.
#pragma once

#include "Common/Catalog/Folders/CFolderWatch.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/Parallel.h"
#include "Common/Threads/UiPort.h"
#include "Common/ZozuDez/Actions/CActionScript.h"
#include "Products/Mirell/Actions/ActionFile.h"

#include <QTimer>

#include <mutex>
#include <shared_mutex>

class CActionCategoryManager;
class CDataManager;
class IApplication;

// Where an action lies. The numbers are stored, and added where something belongs to both.
enum class ActionOrigin { User = 1, Program = 2 };

// It never changes: one with another name is another object, with the same GUID.
struct Action {
    orv::ActionScriptPtr script;
    ActionOrigin origin;
    QString path;

    [[nodiscard]] const QString& GetName() const { return script->GetName(); }
    [[nodiscard]] const QString& GetGuid() const { return script->GetGUID(); }
    // Greyed in lists and menus: it has no steps, or one that plays only where the layers are those of its recording.
    [[nodiscard]] bool CanPlay() const
    {
        return !script->GetSteps().empty() && !script->GetAnalysis().hasLayerBoundStep;
    }
};
using ActionPtr = std::shared_ptr<const Action>;
using Actions = std::vector<ActionPtr>;

class CActionScriptManager final : public QObject {
    Q_OBJECT

public:
    explicit CActionScriptManager(IApplication& application); // begins to load
    CActionScriptManager(QString userFolder, QString programFolder);
    ~CActionScriptManager() override;

    [[nodiscard]] CActionCategoryManager& Categories() const { return *m_pCategories; }

    void StartLoading();
    [[nodiscard]] bool IsLoaded() const { return m_isLoaded; }

    [[nodiscard]] Actions GetActions() const; // as people sort their names
    [[nodiscard]] ActionPtr Find(const QString& guid) const;
    [[nodiscard]] ActionPtr FindByName(const QString& name) const; // letter case doesn't count
    [[nodiscard]] QString GetFolder(ActionOrigin origin) const;

    // All of these may wait for the disk.
    void Rescan();
    orv::Result<ActionPtr> Add(const QString& name, const orv::ActionSteps& steps); // EEXIST: the name is taken
    orv::Result<> Rename(const QString& guid, const QString& name);
    orv::Result<> Remove(const QString& guid); // the file goes to the trash

    // One that came from elsewhere, as a file in memory. Its name may get a number.
    enum class Import { Added, Renamed, IsThere };
    struct Imported {
        Import outcome = Import::Added;
        QString sourceGuid, guid; // as the file named it, and here
    };
    orv::Result<Imported> ImportActionFile(const QByteArray& file, const QString& fileName);

    // The actions of the person and their categories. `progress` answers false to stop: then all stays where it was.
    orv::Result<> MoveActionsFolder(const QString& folder, const orv::Progress& progress = {});
    void SetActionsFolder(const QString& folder);     // without what is in the old one
    void SetActionsFolderSoon(const QString& folder); // the same on a worker, for the window's thread

Q_SIGNALS:
    // On the thread that made the change; a window gets them on its own.
    void Loaded();
    void ActionsChanged();

private:
    struct File;
    using Files = std::vector<File>;

    void WatchFolders();
    void SwitchFolder(const QString& folder);
    void ScanFolder(ActionOrigin origin, Files& files) const;
    QHash<QString, QString> InstallShippedActions(
        const std::stop_token& quit); // the categories of the new ones, by GUID
    void PruneOptions() const;

    const std::unique_ptr<CActionCategoryManager> m_pCategories;

    std::mutex m_fileLock;            // held while files are changed or read; taken before the next one
    mutable std::shared_mutex m_lock; // guards the four below
    QString m_userFolder;
    const QString m_programFolder;
    Files m_files;
    Actions m_actions;

    std::atomic<bool> m_isLoaded = false;
    CDataManager* m_pData = nullptr; // null in tests: then nobody watches the folders
    QTimer m_rescan;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
    std::optional<CFolderWatch> m_watch; // last: its thread ends first
};
