// The keys of CORVPresetManager's presets. One document holds them all, by GUID and window.
#include "Common/Presets/CORVPresetManager.h"
#include "Common/Presets/Private/PresetFiles.h"

#include <QJsonArray>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QLatin1StringView NameOf(PresetFrame frame)
{
    constexpr std::array names{"MANAGE_MODE"_L1, "VIEW_MODE"_L1, "DEVELOP_MODE"_L1, "EDIT_MODE"_L1, "ONLINE_MODE"_L1,
        "MEDIA_MODE"_L1, "STATISTICS_MODE"_L1, "PEOPLE_MODE"_L1};
    return names[int(frame)];
}

} // namespace

QString CORVPresetManager::ShortcutsPath(const QString& root)
{
    return root + u"/ShortcutMappings.json"_s;
}

void CORVPresetManager::LoadShortcuts(const QString& root)
{
    QJsonObject document;
    if (!ReadDocument(ShortcutsPath(root), document))
        return;
    for (const PresetPtr& preset : m_presets)
        for (const auto [frame, command] : preset->m_commandIds)
            for (const QJsonValue stored : document.value(preset->m_guid)[NameOf(frame)].toArray())
                if (const QKeySequence keys = FromStoredKey(stored.toInt()); !keys.isEmpty())
                    preset->m_shortcuts[frame] << keys;
}

PresetResult CORVPresetManager::SaveShortcuts()
{
    QJsonObject document = NewPresetDocument(0);
    for (const PresetPtr& preset : m_presets) {
        QJsonObject frames;
        for (const auto& [frame, shortcuts] : preset->m_shortcuts) {
            QJsonArray stored;
            for (const QKeySequence& keys : shortcuts)
                stored << ToStoredKey(keys);
            frames[NameOf(frame)] = stored;
        }
        if (!frames.empty())
            document[preset->m_guid] = frames;
    }
    const PresetResult written = Write(ShortcutsPath(m_root), document);
    return Succeeded(written) ? PresetResult::Done : written;
}

PresetPtr CORVPresetManager::FindPresetByCommand(PresetFrame frame, int command)
{
    const Lock lock = LockLoaded();
    for (const PresetPtr& preset : m_presets)
        if (command != 0 && preset->GetCommandId(frame) == command)
            return preset;
    return nullptr;
}

void CORVPresetManager::MergeShortcutsIntoAccelerators(PresetFrame frame, Shortcuts& table)
{
    const Lock lock = LockLoaded();
    table.removeIf([](Shortcuts::iterator entry) {
        return entry.key() >= CORVPreset::s_firstCommandId && entry.key() <= CORVPreset::s_lastCommandId;
    });
    for (const PresetPtr& preset : m_presets) {
        for (const QKeySequence& keys : preset->GetShortcuts(frame)) {
            for (QList<QKeySequence>& others : table)
                others.removeAll(keys);
            table[preset->GetCommandId(frame)] << keys;
        }
    }
}

PresetResult CORVPresetManager::SyncShortcutsFromAccelerators(PresetFrame frame, const Shortcuts& table)
{
    const Lock lock = LockLoaded();
    for (const PresetPtr& preset : m_presets) {
        preset->m_shortcuts.erase(frame);
        if (const int command = preset->GetCommandId(frame); command && !table.value(command).empty())
            preset->m_shortcuts[frame] = table.value(command);
    }
    return SaveShortcuts();
}

} // namespace orv
