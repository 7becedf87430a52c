#include "Products/Mirell/Shell/Services.h"

#include <algorithm>

CServices& Services()
{
    static auto* const services = new CServices; // When the display goes, Qt calls exit(), and they still run.
    return *services;
}

void CServices::Add(std::type_index type, ServiceStart start, Factory make, Pause pause)
{
    m_entries.push_back({type, start, std::move(make), pause});
}

bool CServices::StartNext(IApplication& application, ServiceStart now)
{
    m_pApplication = &application;
    for (size_t i = 0; i < m_entries.size(); ++i)
        if (m_entries[i].make && m_entries[i].start <= now) {
            Start(i);
            return true;
        }
    return false;
}

void CServices::Start(size_t entry)
{
    auto service = std::exchange(m_entries[entry].make, {})(*m_pApplication); // may start others
    if (m_pauses > 0)
        m_entries[entry].pause(service.get(), true);
    m_running.emplace_back(m_entries[entry].type, std::move(service));
}

void* CServices::Get(std::type_index type)
{
    for (size_t i = 0; m_pApplication && i < m_entries.size(); ++i)
        if (m_entries[i].type == type && m_entries[i].make)
            Start(i);
    for (const auto& [kind, service] : m_running)
        if (kind == type)
            return service.get();
    return nullptr;
}

void CServices::SetPaused(bool paused)
{
    m_pauses += paused ? 1 : -1;
    if (m_pauses != (paused ? 1 : 0))
        return;
    for (const auto& [type, service] : decltype(m_running)(m_running)) // one may start another
        if (const auto entry = std::ranges::find(m_entries, type, &Entry::type); entry != m_entries.end())
            entry->pause(service.get(), paused);
}

void CServices::StopAll()
{
    m_pApplication = nullptr;
    m_entries.clear();
    while (!m_running.empty()) {
        const auto last = std::move(m_running.back()); // it goes when nobody can find it any more
        m_running.pop_back();
    }
}
