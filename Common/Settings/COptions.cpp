#include "Common/Settings/COptions.h"

namespace orv {

COptions::~COptions()
{
    Save(true);
}

std::vector<std::function<void(COptions&)>>& COptions::Resetters()
{
    static std::vector<std::function<void(COptions&)>> resetters; // filled before main()
    return resetters;
}

void COptions::Save(bool atEnd)
{
    std::lock_guard lock(m_lock);
    const CRegistryTransaction transaction;
    for (const auto& [type, group] : m_groups)
        group->Save(atEnd);
}

void COptions::SaveAll()
{
    Save(false);
}

void COptions::RestoreDefaults()
{
    for (const auto& reset : Resetters())
        reset(*this);
}

} // namespace orv
