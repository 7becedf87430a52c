// IApplication: what windows and features ask of the main program, which stands above them all.
#pragma once

#include "Common/Utils/LockedRefPtr.h"
#include "Products/Mirell/Shell/ModeRegistry.h"

#include <QCoreApplication>

class IManageHost;

namespace orv {
class CGlobalOptions;
class UiPort;
} // namespace orv

class IApplication {
public:
    [[nodiscard]] virtual ModeRegistry& GetModeRegistry() = 0;
    [[nodiscard]] virtual CDataManager& GetDataManager() = 0;
    [[nodiscard]] virtual const orv::LockedRefPtr<orv::CGlobalOptions>& GetGlobalOptions() const = 0;
    [[nodiscard]] virtual std::shared_ptr<orv::COptions> GetOptions() const = 0; // of the oldest window; any thread
    [[nodiscard]] virtual const orv::UiPort& Port() const = 0;

    // In a group of its own. Without a folder it shows what it showed last.
    virtual IManageHost* OpenManageWindow(const DirEntryRefCountPtr& startFolder = {}) = 0;
    // As if a command line had named them: in View, Edit or Develop.
    virtual CModeFrameWnd* ShowFiles(const CDirRefTable& files, AppMode subMode = AppMode::View) = 0;
    virtual std::shared_ptr<CAssociatedModes> CreateViewGroup() = 0; // with a View window; not shown yet

    virtual void CloseAll() = 0; // windows may refuse
    virtual void Restart() = 0;  // likewise

protected:
    ~IApplication() = default;
};

// Not there in tests and in the small programs.
inline IApplication* Application()
{
    return dynamic_cast<IApplication*>(QCoreApplication::instance());
}
