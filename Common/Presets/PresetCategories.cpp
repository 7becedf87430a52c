// The categories of CORVPresetManager. One document holds their names, and by its GUID those of each preset.
#include "Common/Presets/CORVPresetManager.h"
#include "Common/Presets/Private/PresetFiles.h"

#include <QJsonArray>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

void Insert(QStringList& names, const QString& name)
{
    if (!name.isEmpty() && !names.contains(name, Qt::CaseInsensitive))
        names << name;
}

bool Erase(QStringList& names, const QString& name)
{
    return names.removeIf([&](const QString& one) { return one.compare(name, Qt::CaseInsensitive) == 0; }) > 0;
}

void InsertAll(QStringList& names, const QJsonValue& stored)
{
    for (const QJsonValue name : stored.toArray())
        Insert(names, name.toString());
}

} // namespace

QString CORVPresetManager::CategoriesPath(const QString& name) const
{
    return u"%1/DevelopPresets/%2.json"_s.arg(m_root, name);
}

void CORVPresetManager::LoadCategories(const QString& path)
{
    QJsonObject document;
    if (!ReadDocument(path, document))
        return;
    InsertAll(m_categories, document.value(u"Categories"));
    for (const PresetPtr& preset : m_presets)
        InsertAll(preset->m_categories, document.value(preset->m_guid));
}

PresetResult CORVPresetManager::SaveCategories()
{
    QJsonObject document = NewPresetDocument(0);
    document[u"Categories"] = QJsonArray::fromStringList(m_categories);
    for (const PresetPtr& preset : m_presets)
        if (!preset->m_categories.empty())
            document[preset->m_guid] = QJsonArray::fromStringList(preset->m_categories);
    const PresetResult written = Write(CategoriesPath(), document);
    return Succeeded(written) ? PresetResult::Done : written;
}

PresetResult CORVPresetManager::ChangeCategories(Group group, const std::function<void()>& change)
{
    if (group == Group::None)
        return PresetResult::NoCategories;
    const Lock lock = LockLoaded();
    QList<QStringList> before{m_categories};
    for (const PresetPtr& preset : m_presets)
        before << preset->m_categories;
    change();
    const PresetResult written = SaveCategories();
    if (!Succeeded(written)) {
        m_categories = before.takeFirst();
        for (const PresetPtr& preset : m_presets)
            preset->m_categories = before.takeFirst();
    }
    return written;
}

QStringList CORVPresetManager::GetCategories(Group group)
{
    const Lock lock = LockLoaded();
    QStringList names = group == Group::Develop ? m_categories : QStringList();
    names.sort(Qt::CaseInsensitive);
    return names;
}

std::vector<PresetPtr> CORVPresetManager::GetPresetsOfGroupInCategory(Group group, const QString& category)
{
    const Lock lock = LockLoaded();
    return Listed([&](const CORVPreset& preset) {
        return CORVPreset::GetCategoryGroup(preset.m_type) == group && preset.IsInCategory(category);
    });
}

PresetResult CORVPresetManager::AddCategory(const QString& name, Group group, const QObject* sender)
{
    return RenameCategory({}, name, group, sender);
}

PresetResult CORVPresetManager::RemoveCategory(const QString& name, Group group, const QObject* sender)
{
    return RenameCategory(name, {}, group, sender);
}

PresetResult CORVPresetManager::RenameCategory(
    const QString& name, const QString& newName, Group group, const QObject* sender)
{
    const PresetResult result = ChangeCategories(group, [&] {
        Erase(m_categories, name);
        Insert(m_categories, newName);
        for (const PresetPtr& preset : m_presets)
            if (Erase(preset->m_categories, name))
                Insert(preset->m_categories, newName);
    });
    if (Succeeded(result))
        Q_EMIT CategoryChanged(name, newName, sender);
    return result;
}

PresetResult CORVPresetManager::AddPresetToCategory(
    const QString& category, const PresetPtr& preset, const QObject* sender)
{
    const PresetResult result = ChangeCategories(
        CORVPreset::GetCategoryGroup(preset->m_type), [&] { Insert(preset->m_categories, category); });
    if (Succeeded(result))
        Q_EMIT PresetChanged(PresetChange::CategoryChanged, preset, sender);
    return result;
}

PresetResult CORVPresetManager::RemovePresetFromCategory(
    const QString& category, const PresetPtr& preset, const QObject* sender)
{
    const PresetResult result = ChangeCategories(
        CORVPreset::GetCategoryGroup(preset->m_type), [&] { Erase(preset->m_categories, category); });
    if (Succeeded(result))
        Q_EMIT PresetChanged(PresetChange::CategoryChanged, preset, sender);
    return result;
}

} // namespace orv
