#include "Common/Settings/COptions.h"

#include "Common/Platform/RegistryStore.h"
#include "Common/Settings/LastOptions.h"

namespace orv {

namespace {

struct Living {
    std::recursive_mutex lock;                          // guards the list, and keeps its members alive
    std::map<COptions*, std::function<void()>> options; // with what saves them at their end
};

Living& All()
{
    static auto* all = new Living; // outlives static ones
    return *all;
}

} // namespace

COptions::COptions(const QString& keyPath)
    : m_keyPath(keyPath)
{
    const std::lock_guard lock(All().lock);
    All().options.emplace(this, [this] { Save(true); });
}

COptions::~COptions()
{
    {
        const std::lock_guard lock(All().lock);
        All().options.erase(this);
    }
    Save(true);
}

void COptions::HandChangesToAll()
{
    const std::scoped_lock lock(All().lock, m_lock);
    for (const auto& [other, save] : All().options)
        if (other != this && other->m_keyPath == m_keyPath)
            for (const auto& [name, group] : m_groups)
                group->HandChangesTo(*other, name.second);
    SaveAll();
}

std::vector<std::function<void(COptions&)>>& COptions::Resetters()
{
    static std::vector<std::function<void(COptions&)>> resetters; // filled before main()
    return resetters;
}

void COptions::Save(bool atEnd)
{
    std::lock_guard lock(m_lock);
    const CRegistryTransaction together;
    for (const auto& [type, group] : m_groups)
        group->Save(atEnd);
}

void COptions::SaveAll()
{
    Save(false);
}

void SaveOptionsOfAll()
{
    const std::lock_guard lock(All().lock);
    for (const auto& [options, save] : All().options)
        save();
}

void COptions::RestoreDefaults()
{
    for (const auto& reset : Resetters())
        reset(*this);
}

} // namespace orv
