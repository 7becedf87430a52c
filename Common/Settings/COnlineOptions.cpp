#include "Common/Settings/COnlineOptions.h"

#include "Common/Platform/KnownFolders.h"

namespace orv {

QString COnlineOptions::GetTempFolder() const
{
    return tempFolder->isEmpty() ? LocalDataPath(QStringLiteral("Orv Systems/OrvOnline")) : tempFolder.Get();
}

} // namespace orv
