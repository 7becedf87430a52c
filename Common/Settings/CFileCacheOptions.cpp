#include "Common/Settings/CFileCacheOptions.h"

#include "Common/Platform/KnownFolders.h"

using namespace Qt::StringLiterals;

namespace orv {

void CFileCacheOptions::Load()
{
    COptionsTemplate::Load();
    if (thumbCachePath->isEmpty())
        thumbCachePath = LocalDataPath(u"Orv Systems/Mirell/Cache"_s);
}

} // namespace orv
