// How CORVPresetManager reads its folders, and what it takes over on the first run.
#include "Common/Platform/Files.h"
#include "Common/Presets/CORVPresetManager.h"
#include "Common/Presets/Private/PresetFiles.h"
#include "Common/Utils/PathUtils.h"

#include <QLoggingCategory>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

Q_LOGGING_CATEGORY(s_log, "orv.presets")

} // namespace

void CORVPresetManager::LoadAll()
{
    const Lock lock(m_lock);
    m_isFirstRun = !FileExists(CategoriesPath()); // which the first run writes
    for (const auto& entry : m_classes)
        LoadType(entry.first);
    LoadCategories(CategoriesPath());

    QString shortcutsRoot = m_root;
    if (m_isFirstRun) {
        LoadCategories(CategoriesPath(u"Installed_Categories"_s));
        (void)SaveCategories(); // where nothing can be written, every run is the first
        for (const QString& older : m_olderRoots)
            if (!FileExists(ShortcutsPath(shortcutsRoot)))
                shortcutsRoot = older;
    }
    LoadShortcuts(shortcutsRoot);
    if (shortcutsRoot != m_root && FileExists(ShortcutsPath(shortcutsRoot)))
        (void)SaveShortcuts();
    m_isLoaded = true;
}

void CORVPresetManager::LoadType(Type type)
{
    const PresetClass& presetClass = m_classes[type];
    for (const PresetPtr& preset : ScanFolder(m_root, type)) {
        if (Find(preset->m_name, type))
            continue;
        if (std::ranges::count(m_presets, preset->m_guid, &CORVPreset::GetGuid)) { // a copied file
            preset->NewGuid();
            (void)Write(*preset); // its categories and keys are stored under it
        }
        m_presets.push_back(preset);
    }
    if (presetClass.hasBuiltInPreset && !Find(GetBuiltInName(), type))
        if (PresetPtr builtIn = Create(GetBuiltInName(), type))
            m_presets.push_back(std::move(builtIn));
    if (!m_isFirstRun)
        return;
    Install(type);
    if (!ImportFromOlderRoot(type))
        MigrateLegacyPresets(type);
    if (presetClass.afterLegacyImport)
        presetClass.afterLegacyImport();
}

bool CORVPresetManager::ReadDocument(const QString& path, QJsonObject& document)
{
    const PresetResult read = ReadPresetFile(path, document);
    if (!Succeeded(read) && read != PresetResult::NotFound) {
        qCWarning(s_log) << path << "is damaged or of a newer program";
        m_refusedFiles << path;
    }
    return Succeeded(read);
}

std::vector<PresetPtr> CORVPresetManager::ScanFolder(const QString& root, Type type)
{
    std::vector<PresetPtr> presets;
    QStringList paths = ListFolderFiles(root + u'/' + CORVPreset::GetFolderName(type), u".json"_s);
    paths.sort();
    for (const QString& path : paths) {
        const PresetPtr preset = Create(GetFileNamePart(path).chopped(5), type);
        QJsonObject document;
        if (!preset || !ReadDocument(path, document))
            continue;
        if (Succeeded(preset->FromJson(document))) {
            presets.push_back(preset);
        } else {
            qCWarning(s_log) << path << "is no preset of its kind";
            m_refusedFiles << path;
        }
    }
    return presets;
}

void CORVPresetManager::Install(Type type)
{
    if (!m_classes[type].installed)
        return;
    for (const auto& [name, category, made] : m_classes[type].installed()) {
        PresetPtr preset = Find(name, type);
        if (!preset) {
            preset = m_presets.emplace_back(made);
            preset->m_name = name;
            preset->m_isInstalled = true;
            preset->TakeCommandIds();
            (void)Write(*preset);
        }
        if (category.isEmpty())
            continue;
        preset->m_categories << category;
        if (!m_categories.contains(category))
            m_categories << category;
    }
}

bool CORVPresetManager::ImportFromOlderRoot(Type type)
{
    const auto root = std::ranges::find_if(
        m_olderRoots, [&](const QString& older) { return IsFolder(older + u'/' + CORVPreset::GetFolderName(type)); });
    if (root == m_olderRoots.end())
        return false;
    for (const PresetPtr& preset : ScanFolder(*root, type)) {
        const auto twin = std::ranges::find(m_presets, preset->m_guid, &CORVPreset::GetGuid);
        if (twin != m_presets.end()) {
            if (!preset->m_isInstalled)
                continue;
            (void)DeleteFile(PathOf((*twin)->m_type, (*twin)->m_name));
            m_presets.erase(twin);
        }
        if (!Find(preset->m_name, type))
            (void)Write(*m_presets.emplace_back(preset)); // else it serves this run, and stays in its old place
    }
    return true;
}

void CORVPresetManager::MigrateLegacyPresets(Type type)
{
    const PresetClass& presetClass = m_classes[type];
    for (const QString& oldName : presetClass.legacyNames ? presetClass.legacyNames() : QStringList()) {
        QString name = CORVPreset::MakeValidName(oldName);
        if (presetClass.reservedNames.contains(name, Qt::CaseInsensitive))
            name += u" 1";
        const PresetPtr preset = Create(name, type);
        if (!preset || !Succeeded(preset->ImportLegacyPreset(oldName)))
            continue;

        // What the person made keeps its name before what we installed.
        if (const PresetPtr ours = Find(name, type); ours && ours->m_isInstalled) {
            (void)DeleteFile(PathOf(type, ours->m_name));
            if (name.endsWith(u" ORV") || Find(ours->m_name + u" ORV"_s, type)) {
                std::erase(m_presets, ours);
            } else {
                ours->m_name += u" ORV";
                (void)Write(*ours);
            }
        }
        for (int number = 1; Find(preset->m_name, type); ++number)
            preset->m_name = u"%1 (%2)"_s.arg(name, QString::number(number));
        (void)Write(*m_presets.emplace_back(preset));
    }
}

} // namespace orv
