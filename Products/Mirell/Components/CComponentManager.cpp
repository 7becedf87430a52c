#include "Products/Mirell/Components/CComponentManager.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/RegKey.h"

#include <QDataStream>
#include <QDir>

#include <dlfcn.h>

using namespace Qt::StringLiterals;

namespace {

using GetGuids = void (*)(void*, void (*)(void*, const orv::Guid&));
using Query = void* (*)(void*);
using Free = void (*)(void*);

orv::RegKey InfoCache()
{
    return {orv::RegRoot::User, uR"(Software\Orv Systems\Components\V1\InfoCache)"_s};
}

// The file's time, then 16 bytes for each interface.
QByteArray Pack(qint64 modified, const std::vector<orv::Guid>& ids)
{
    QByteArray packed(reinterpret_cast<const char*>(&modified), sizeof modified);
    for (const orv::Guid& id : ids)
        packed.append(reinterpret_cast<const char*>(&id), sizeof id);
    return packed;
}

bool Unpack(const QByteArray& packed, qint64 modified, std::vector<orv::Guid>& ids)
{
    static_assert(sizeof(orv::Guid) == 16);
    if (packed.size() < qsizetype(sizeof modified) || (packed.size() - sizeof modified) % sizeof(orv::Guid)
        || std::memcmp(packed.data(), &modified, sizeof modified) != 0)
        return false;
    ids.resize((size_t(packed.size()) - sizeof modified) / sizeof(orv::Guid));
    std::memcpy(ids.data(), packed.data() + sizeof modified, ids.size() * sizeof(orv::Guid));
    return true;
}

} // namespace

CExternalComponentInfo::CExternalComponentInfo(QString path)
    : m_path(std::move(path))
{
    const qint64 modified = QFileInfo(m_path).lastModified().toMSecsSinceEpoch();
    const orv::RegKey cache = InfoCache();
    if (const auto known = cache.QueryValue(m_path); known && Unpack(*known, modified, m_ids))
        return;
    if (const auto get = reinterpret_cast<GetGuids>(Find("GetAllComponentInterfaceGUIDs")))
        get(&m_ids,
            [](void* table, const orv::Guid& id) { static_cast<std::vector<orv::Guid>*>(table)->push_back(id); });
    cache.SetBinary(m_path, Pack(modified, m_ids));
}

void* CExternalComponentInfo::Find(const char* function)
{
    if (!m_module && !m_isBroken) {
        m_module = dlopen(orv::ToFileBytes(m_path).c_str(), RTLD_NOW | RTLD_LOCAL);
        m_isBroken = !m_module;
        if (m_isBroken)
            qWarning("a component can't be loaded: %s", dlerror());
    }
    return m_module ? dlsym(m_module, function) : nullptr;
}

void* CExternalComponentInfo::QueryInterface(void* what)
{
    const auto query = reinterpret_cast<Query>(Find("QueryComponentInterface"));
    return query ? query(what) : nullptr;
}

void CExternalComponentInfo::FreeInterface(void* interface)
{
    if (const auto free = m_module ? reinterpret_cast<Free>(Find("FreeComponentInterface")) : nullptr)
        free(interface);
}

QStringList CComponentManager::GetFolders()
{
    return {orv::GetProgramFolder() + u"/Components"_s, orv::LocalDataPath(u"Orv Systems/Components"_s)};
}

void CComponentManager::ScanComponents(const QStringList& folders)
{
    for (const QString& folder : folders)
        for (const QFileInfo& file : QDir(folder).entryInfoList({u"*.so"_s}, QDir::Files, QDir::Name))
            m_components.push_back(std::make_unique<CExternalComponentInfo>(file.absoluteFilePath()));
}

std::vector<CExternalComponentInfo*> CComponentManager::FindComponents(const orv::Guid& id) const
{
    std::vector<CExternalComponentInfo*> found;
    for (const auto& component : m_components)
        if (std::ranges::count(component->GetInterfaceGUIDs(), id) > 0)
            found.push_back(component.get());
    return found;
}

void* CComponentConsumer::QueryInterface(const orv::Guid& id) const
{
    const auto found = m_providers.find(id);
    return found == m_providers.end() || !found->second ? nullptr : found->second->QueryInterface(id);
}

void CComponentConsumer::AddListener(const orv::Guid& id, IInterfaceListener* listener)
{
    auto& listeners = m_listeners[id];
    listeners.insert(listeners.begin(), listener);
}

void CComponentConsumer::RemoveListener(const orv::Guid& id, IInterfaceListener* listener)
{
    auto& listeners = m_listeners[id];
    if (const auto found = std::ranges::find(listeners, listener); found != listeners.end())
        listeners.erase(found);
}

void CComponentConsumer::Notify(const orv::Guid& id, intptr_t value)
{
    const auto found = m_listeners.find(id);
    const auto listeners = found == m_listeners.end() ? std::vector<IInterfaceListener*>() : found->second;
    for (IInterfaceListener* listener : listeners)
        listener->OnNotify(id, value);
}
