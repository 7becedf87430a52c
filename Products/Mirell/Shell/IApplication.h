// IApplication: what windows and features ask of the main program, which stands above them all.
#pragma once

#include "Products/Mirell/Shell/ModeRegistry.h"

#include <QCoreApplication>

class IManageHost;

class IApplication {
public:
    [[nodiscard]] virtual ModeRegistry& GetModeRegistry() = 0;
    [[nodiscard]] virtual CDataManager& GetDataManager() = 0;

    // In a group of its own. Without a folder it shows what it showed last.
    virtual IManageHost* OpenManageWindow(const DirEntryRefCountPtr& startFolder = {}) = 0;
    virtual IManageHost* AddManageWindow(const IModeInterface& beside) = 0; // to that one's group; not shown yet
    virtual std::shared_ptr<CAssociatedModes> CreateViewGroup() = 0;        // with a View window; not shown yet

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
