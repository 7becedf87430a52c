#include "Common/Presets/CORVPresetManager.h"

#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Presets/CDevelopPreset.h"
#include "Common/Presets/Private/PresetFiles.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;

namespace orv {

CORVPresetManager& CORVPresetManager::Instance()
{
    const auto root = [](int release) { return LocalDataPath(u"Orv Systems/Presets/%1Hemlar"_s.arg(release)); };
    static CORVPresetManager s_manager(root(250), {root(240), root(230)});
    static std::once_flag s_registered;
    std::call_once(s_registered, CDevelopPreset::RegisterClasses, s_manager);
    return s_manager;
}

CORVPresetManager::CORVPresetManager(QString root, QStringList olderRoots)
    : m_root(std::move(root))
    , m_olderRoots(std::move(olderRoots))
{
}

CORVPresetManager::~CORVPresetManager()
{
    if (m_loading.valid())
        m_loading.wait();
    if (m_writing.valid())
        m_writing.wait();
}

void CORVPresetManager::RegisterClass(Type type, PresetClass presetClass)
{
    const Lock lock(m_lock);
    if (m_classes.emplace(type, std::move(presetClass)).second && m_isLoaded)
        LoadType(type);
}

void CORVPresetManager::StartLoading()
{
    std::call_once(m_started, [this] { m_loading = std::async(std::launch::async, [this] { LoadAll(); }); });
}

CORVPresetManager::Lock CORVPresetManager::LockLoaded()
{
    StartLoading();
    m_loading.wait();
    return Lock(m_lock);
}

QStringList CORVPresetManager::GetRefusedFiles()
{
    const Lock lock = LockLoaded();
    return m_refusedFiles;
}

QStringList CORVPresetManager::GetRefusedNames(Type type)
{
    const Lock lock = LockLoaded();
    QStringList names;
    for (const QString& path : m_refusedFiles)
        if (const QString name = GetFileNamePart(path).chopped(5); path == PathOf(type, name))
            names << name;
    return names;
}

PresetResult CORVPresetManager::DeleteRefused(const QString& name, Type type)
{
    const Lock lock = LockLoaded();
    const QString path = PathOf(type, name);
    if (!m_refusedFiles.contains(path) || (FileExists(path) && !MoveToTrash(path) && !DeleteFile(path)))
        return PresetResult::CantDelete;
    m_refusedFiles.removeAll(path);
    return PresetResult::Done;
}

QString CORVPresetManager::GetBuiltInName()
{
    return Str(41321, "Default");
}

QString CORVPresetManager::GetLastUsedName()
{
    return Str(32823, "Last used");
}

QString CORVPresetManager::PathOf(Type type, const QString& name) const
{
    return u"%1/%2/%3.json"_s.arg(m_root, CORVPreset::GetFolderName(type), name);
}

std::vector<PresetPtr> CORVPresetManager::Listed(const std::function<bool(const CORVPreset&)>& wanted) const
{
    std::vector<PresetPtr> presets = m_presets;
    std::erase_if(presets, [&](const PresetPtr& preset) { return wanted && !wanted(*preset); });
    std::ranges::stable_sort(presets,
        [](const PresetPtr& a, const PresetPtr& b) { return a->m_name.compare(b->m_name, Qt::CaseInsensitive) < 0; });
    return presets;
}

PresetPtr CORVPresetManager::Find(const QString& name, Type type) const
{
    const auto found = std::ranges::find_if(m_presets, [&](const PresetPtr& preset) {
        return preset->m_type == type && preset->m_name.compare(name, Qt::CaseInsensitive) == 0;
    });
    return found == m_presets.end() ? nullptr : *found;
}

PresetPtr CORVPresetManager::Create(const QString& name, Type type)
{
    PresetPtr preset = m_classes.contains(type) ? m_classes[type].create() : nullptr;
    if (preset) {
        preset->m_name = name;
        preset->TakeCommandIds();
    }
    return preset;
}

PresetResult CORVPresetManager::Write(const QString& path, const QJsonObject& document)
{
    const PresetResult result = WritePresetFile(path, document, !m_refusedFiles.contains(path));
    if (Succeeded(result))
        m_refusedFiles.removeAll(path);
    return result;
}

std::vector<CORVPresetManager::Type> CORVPresetManager::GetTypes()
{
    const Lock lock(m_lock);
    std::vector<Type> types;
    for (const auto& entry : m_classes)
        types.push_back(entry.first);
    return types;
}

std::vector<PresetPtr> CORVPresetManager::GetPresets(Type type)
{
    const Lock lock = LockLoaded();
    return Listed([&](const CORVPreset& preset) { return preset.m_type == type; });
}

std::vector<PresetPtr> CORVPresetManager::GetPresetsOfGroup(Group group)
{
    const Lock lock = LockLoaded();
    return Listed([&](const CORVPreset& preset) { return CORVPreset::GetCategoryGroup(preset.m_type) == group; });
}

QStringList CORVPresetManager::GetPresetNames(Type type)
{
    const Lock lock = LockLoaded();
    QStringList names;
    for (const PresetPtr& preset : GetPresets(type))
        names << preset->m_name;
    return names;
}

PresetPtr CORVPresetManager::FindPresetByName(const QString& name, Type type)
{
    const Lock lock = LockLoaded();
    return Find(name, type);
}

PresetPtr CORVPresetManager::CreatePreset(const QString& name, Type type)
{
    const Lock lock(m_lock);
    return Create(CORVPreset::MakeValidName(name), type);
}

PresetResult CORVPresetManager::AddPreset(const PresetPtr& preset, const QObject* sender)
{
    {
        const Lock lock = LockLoaded();
        if (Find(preset->m_name, preset->m_type))
            return PresetResult::NameTaken;
        if (std::ranges::count(m_presets, preset->m_guid, &CORVPreset::GetGuid)) // imported under a second name
            preset->NewGuid();
        if (const PresetResult written = Write(*preset); !Succeeded(written))
            return written;
        m_presets.push_back(preset);
    }
    Q_EMIT PresetChanged(PresetChange::Added, preset, sender);
    return PresetResult::Done;
}

PresetResult CORVPresetManager::SavePreset(const PresetPtr& preset, const QObject* sender)
{
    Lock lock = LockLoaded();
    const PresetResult written = Write(*preset);
    lock.unlock();
    if (Succeeded(written))
        Q_EMIT PresetChanged(PresetChange::Saved, preset, sender);
    return written;
}

void CORVPresetManager::KeepLastUsed(const PresetPtr& preset, const QObject* sender)
{
    {
        const Lock lock = LockLoaded();
        if (!std::ranges::count(m_presets, preset))
            m_presets.push_back(preset);
        const QString path = PathOf(preset->m_type, preset->m_name);
        // Without another thread it is written when somebody waits for it.
        m_writing = std::async([before = std::move(m_writing), path, document = preset->ToJson(),
                                   isKnown = !m_refusedFiles.removeAll(path)]() mutable {
            if (before.valid())
                before.get();
            (void)WritePresetFile(path, document, isKnown);
        });
    }
    Q_EMIT PresetChanged(PresetChange::Saved, preset, sender);
}

PresetResult CORVPresetManager::DeletePreset(const PresetPtr& preset, const QObject* sender)
{
    {
        const Lock lock = LockLoaded();
        const QString path = PathOf(preset->m_type, preset->m_name);
        if (!std::ranges::count(m_presets, preset) || (FileExists(path) && !MoveToTrash(path) && !DeleteFile(path)))
            return PresetResult::CantDelete;
        std::erase(m_presets, preset);
        if (!preset->m_shortcuts.empty())
            (void)SaveShortcuts(); // keys of a preset that is gone do no harm
    }
    Q_EMIT PresetChanged(PresetChange::Deleted, preset, sender);
    return PresetResult::Done;
}

PresetResult CORVPresetManager::RenamePreset(const PresetPtr& preset, const QString& name, const QObject* sender)
{
    {
        const Lock lock = LockLoaded();
        const QString valid = CORVPreset::MakeValidName(name);
        if (const PresetPtr other = Find(valid, preset->m_type); other && other != preset)
            return PresetResult::NameTaken;
        if (!std::ranges::count(m_presets, preset)
            || (valid != preset->m_name
                && !RenameFile(PathOf(preset->m_type, preset->m_name), PathOf(preset->m_type, valid))))
            return PresetResult::NotFound;
        preset->m_name = valid;
    }
    Q_EMIT PresetChanged(PresetChange::Renamed, preset, sender);
    return PresetResult::Done;
}

PresetResult CORVPresetManager::AnnouncePresetApplied(const QString& name, Type type, const QObject* sender)
{
    const PresetPtr preset = FindPresetByName(name, type);
    if (!preset)
        return PresetResult::NotFound;
    Q_EMIT PresetChanged(PresetChange::Applied, preset, sender);
    return PresetResult::Done;
}

QMetaObject::Connection CORVPresetManager::Subscribe(
    Type type, const QObject* listener, std::function<void(PresetChange, const PresetPtr&)> heard)
{
    return connect(this, &CORVPresetManager::PresetChanged, listener,
        [=](PresetChange change, const PresetPtr& preset, const QObject* sender) {
            if (preset->GetType() == type && sender != listener)
                heard(change, preset);
        });
}

} // namespace orv
