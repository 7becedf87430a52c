#include "Common/PlugIns/PlugIn.h"

#include "Common/PlugIns/ID_PlugIn.h"

namespace orv {

int PlugIn::FindFormat(uint32_t code) const
{
    for (size_t i = 0; i < m_formats.size(); ++i)
        if (m_formats[i].code == code)
            return int(i);
    return -1;
}

bool ID_PlugIn::IsRaw() const
{
    return m_name.contains(QLatin1String("RAW Plug-in"), Qt::CaseInsensitive)
        || m_name.contains(QLatin1String("GoZez Image Format"), Qt::CaseInsensitive);
}

} // namespace orv
