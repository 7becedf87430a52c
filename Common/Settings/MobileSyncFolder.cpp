#include "Common/Settings/MobileSyncFolder.h"

#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

namespace orv {

QString GetMobileSyncFolder()
{
    COptions options;
    return GetMobileSyncFolder(options);
}

QString GetMobileSyncFolder(COptions& options)
{
    const QString chosen = options.Get<CMirellSyncOptions>()->rootFolder.Get().Path();
    return chosen.isEmpty() ? GetDefaultMobileSyncFolder() : chosen;
}

QString GetDefaultMobileSyncFolder()
{
    return PathCombine(GetKnownFolder(KnownFolder::Pictures), Str(291001, "MirellDesk Mobile Sync"));
}

} // namespace orv
