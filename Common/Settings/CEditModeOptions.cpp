#include "Common/Settings/CEditModeOptions.h"

#include "Common/Platform/KnownFolders.h"

using namespace Qt::StringLiterals;

namespace orv {

QString CEditModeOptions::GetUserPluginFolder()
{
    return LocalDataPath(u"Orv Systems/3rd Party Plugins"_s);
}

QStringList CEditModeOptions::DefaultPluginFolders()
{
    return {GetUserPluginFolder(), u"/usr/lib/frei0r-1"_s};
}

void CDevelopModeOptions::SetDefaults()
{
    COptionsTemplate::SetDefaults();
    alwaysGenerateRIPs = false; // only until somebody has reset it are they always made
}

} // namespace orv
