// The second screen joins Manage and View. Media has its commands by itself.
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/SecondMonitor/CSecondMonitorBar.h"
#include "Products/Mirell/SecondMonitor/CSecondMonitorCommands.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

namespace {

class CSecondMonitorInManage final : public IManageFeature {
public:
    explicit CSecondMonitorInManage(IManageHost& host)
        : m_commands(*host.GetFrameWnd())
    {
        Include(m_commands);
    }

private:
    CSecondMonitorCommands m_commands;
};

class CSecondMonitorInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View, AppMode::Edit, AppMode::Develop};

    explicit CSecondMonitorInView(IViewerHost& host)
        : CViewerFeature(host)
        , m_commands(Frame())
    {
        Include(m_commands);
    }

private:
    CSecondMonitorCommands m_commands;
};

} // namespace

void JoinSecondMonitor()
{
    AddService<CSecondMonitorBar>();
    AddManageFeature<CSecondMonitorInManage>();
    AddViewerFeature<CSecondMonitorInView>();
}
