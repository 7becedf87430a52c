// CORVPresetManager: all presets of the program, with their categories and keys.
//
// They load once, on a worker; whoever asks earlier waits. Any thread may look presets up; the window's thread changes
// them. Names of presets and categories are the same in any letter case, and lists come sorted by them.
// A change that can't be written changes nothing: ReportPresetResult (UIControls) tells the person.
#pragma once

#include "Common/Presets/CORVPreset.h"

#include <QHash>
#include <QObject>

#include <atomic>
#include <functional>
#include <future>
#include <mutex>

namespace orv {

// A line of the class table.
struct PresetClass {
    struct Installed {
        QString name, category;
        PresetPtr preset;
    };

    std::function<PresetPtr()> create;
    bool hasBuiltInPreset = true; // one named "Default" is always there, with the values of a new object

    // For the first run; each may be missing.
    std::function<std::vector<Installed>()> installed = {};
    std::function<QStringList()> legacyNames = {};
    QStringList reservedNames = {}; // that a preset of an older release can't keep
    std::function<void()> afterLegacyImport = {};
};

enum class PresetChange { Added, Applied, Deleted, Saved, Renamed, CategoryChanged };

class CORVPresetManager : public QObject {
    Q_OBJECT
public:
    using Type = CORVPreset::PresetTypes;
    using Group = CORVPreset::CategoryGroup;
    using Shortcuts = QHash<int, QList<QKeySequence>>; // by command

    // That of the user's folder; it knows the develop presets.
    [[nodiscard]] static CORVPresetManager& Instance();

    explicit CORVPresetManager(QString root, QStringList olderRoots = {}); // the newest first
    ~CORVPresetManager() override;

    void RegisterClass(Type type, PresetClass presetClass); // at any time
    void StartLoading();
    [[nodiscard]] bool IsLoaded() const { return m_isLoaded; } // else questions wait
    [[nodiscard]] QStringList GetRefusedFiles();               // damaged or newer ones; they stay where they are
    [[nodiscard]] QStringList GetRefusedNames(Type type);
    PresetResult DeleteRefused(const QString& name, Type type);

    [[nodiscard]] std::vector<Type> GetTypes();
    [[nodiscard]] std::vector<PresetPtr> GetPresets(Type type);
    [[nodiscard]] std::vector<PresetPtr> GetPresetsOfGroup(Group group);
    [[nodiscard]] QStringList GetPresetNames(Type type);
    [[nodiscard]] PresetPtr FindPresetByName(const QString& name, Type type);
    [[nodiscard]] static QString GetBuiltInName();
    [[nodiscard]] static QString GetLastUsedName(); // menus list it first

    // A new one, not yet stored or listed; empty for a type without a class.
    [[nodiscard]] PresetPtr CreatePreset(const QString& name, Type type);

    // The sender is passed on with the signal, so that a window needn't hear of its own changes.
    PresetResult AddPreset(const PresetPtr& preset, const QObject* sender = nullptr);
    PresetResult SavePreset(const PresetPtr& preset, const QObject* sender = nullptr);
    // What a window was used with last. The file is written behind the window: nobody misses it when that fails.
    void KeepLastUsed(const PresetPtr& preset, const QObject* sender = nullptr);
    PresetResult DeletePreset(const PresetPtr& preset, const QObject* sender = nullptr);
    PresetResult RenamePreset(const PresetPtr& preset, const QString& name, const QObject* sender = nullptr);
    PresetResult AnnouncePresetApplied(const QString& name, Type type, const QObject* sender = nullptr);

    // For as long as the listener lives: changes of this type that others than itself have sent.
    QMetaObject::Connection Subscribe(
        Type type, const QObject* listener, std::function<void(PresetChange, const PresetPtr&)> heard);

    [[nodiscard]] QStringList GetCategories(Group group);
    [[nodiscard]] std::vector<PresetPtr> GetPresetsOfGroupInCategory(Group group, const QString& category);
    PresetResult AddCategory(const QString& name, Group group, const QObject* sender = nullptr);
    PresetResult RenameCategory(
        const QString& name, const QString& newName, Group group, const QObject* sender = nullptr);
    PresetResult RemoveCategory(const QString& name, Group group, const QObject* sender = nullptr);
    PresetResult AddPresetToCategory(const QString& category, const PresetPtr& preset, const QObject* sender = nullptr);
    PresetResult RemovePresetFromCategory(
        const QString& category, const PresetPtr& preset, const QObject* sender = nullptr);

    [[nodiscard]] PresetPtr FindPresetByCommand(PresetFrame frame, int command);
    void MergeShortcutsIntoAccelerators(PresetFrame frame, Shortcuts& table); // a preset takes its keys from others
    PresetResult SyncShortcutsFromAccelerators(PresetFrame frame, const Shortcuts& table);

Q_SIGNALS:
    void PresetChanged(orv::PresetChange change, const orv::PresetPtr& preset, const QObject* sender);
    // An added category has no old name, a removed one no new name.
    void CategoryChanged(const QString& oldName, const QString& newName, const QObject* sender);

private:
    using Lock = std::unique_lock<std::recursive_mutex>;
    [[nodiscard]] Lock LockLoaded();

    [[nodiscard]] QString PathOf(Type type, const QString& name) const;
    [[nodiscard]] std::vector<PresetPtr> Listed(const std::function<bool(const CORVPreset&)>& wanted = {}) const;
    [[nodiscard]] PresetPtr Create(const QString& name, Type type);
    [[nodiscard]] PresetPtr Find(const QString& name, Type type) const;
    PresetResult Write(const QString& path, const QJsonObject& document);
    PresetResult Write(const CORVPreset& preset)
    {
        return Write(PathOf(preset.m_type, preset.m_name), preset.ToJson());
    }

    // PresetLoading.cpp
    void LoadAll();
    void LoadType(Type type);
    [[nodiscard]] std::vector<PresetPtr> ScanFolder(const QString& root, Type type);
    void Install(Type type);
    bool ImportFromOlderRoot(Type type);
    void MigrateLegacyPresets(Type type);
    bool ReadDocument(const QString& path, QJsonObject& document);

    // PresetCategories.cpp
    [[nodiscard]] QString CategoriesPath(const QString& name = QStringLiteral("Categories")) const;
    void LoadCategories(const QString& path);
    PresetResult SaveCategories();
    PresetResult ChangeCategories(Group group, const std::function<void()>& change);

    // PresetShortcuts.cpp
    [[nodiscard]] static QString ShortcutsPath(const QString& root);
    void LoadShortcuts(const QString& root);
    PresetResult SaveShortcuts();

    const QString m_root;
    const QStringList m_olderRoots;
    std::once_flag m_started;
    std::shared_future<void> m_loading;

    std::recursive_mutex m_lock; // guards what follows, and names, categories and keys of the presets
    std::atomic<bool> m_isLoaded = false;
    bool m_isFirstRun = false;
    std::map<Type, PresetClass> m_classes;
    std::vector<PresetPtr> m_presets;
    QStringList m_categories; // only the develop presets have any
    QStringList m_refusedFiles;
    std::future<void> m_writing; // the last used values, one after the other
};

} // namespace orv
