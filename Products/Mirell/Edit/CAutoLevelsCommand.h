// CAutoLevelsCommand: Manage stretches the tones of a picture in its own file, page by page and at its own depth.
#pragma once

#include "Common/Threads/Parallel.h"
#include "Products/Mirell/Shell/IManageFeature.h"

namespace orv {
class IOriginalsController;
}

// Waits for the disk. The file is replaced whole or stays; answers 0 or a PlugInError.
int RewriteWithAutoLevels(
    const QString& path, orv::IOriginalsController* originals, const orv::Progress& progress = {});

class CAutoLevelsCommand final : public IManageFeature {
public:
    explicit CAutoLevelsCommand(IManageHost& host);

private:
    void Run(const DirEntryRefCountPtr& entry);

    IManageHost& m_host;
};
