#include "Common/Settings/CPropertiesOptions.h"

namespace orv {

void CPropertiesOptions::SetDefaults()
{
    constexpr int TabAfterReset = 2;
    COptionsTemplate::SetDefaults();
    defaultPropertyTab = TabAfterReset;
}

} // namespace orv
