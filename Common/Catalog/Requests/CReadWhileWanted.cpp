#include "Common/Catalog/Requests/CReadWhileWanted.h"

#include <utility>

thread_local const CReadWhileWanted* CReadWhileWanted::s_innermost = nullptr;

CReadWhileWanted::CReadWhileWanted(std::stop_token stop)
    : m_stop(std::move(stop))
    , m_outer(std::exchange(s_innermost, this))
{
}

CReadWhileWanted::~CReadWhileWanted()
{
    s_innermost = m_outer;
}

bool CReadWhileWanted::IsOver()
{
    return s_innermost && s_innermost->m_stop.stop_requested();
}
