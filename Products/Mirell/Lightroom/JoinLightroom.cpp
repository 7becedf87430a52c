// What people have said about their pictures in Lightroom comes along: the command of the Manage window.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Lightroom/CLightroomImportWizard.h"
#include "Products/Mirell/Lightroom/Commands.h"
#include "Products/Mirell/Shell/IManageFeature.h"

namespace {

struct CLightroomFeature : IManageFeature {
    explicit CLightroomFeature(IManageHost& host)
    {
        On(
            Cmd::ImportLightroom,
            [&host] {
                host.RunPaused([&] { CLightroomImportWizard(host.GetFrameWnd(), *host.GetDataManager()).exec(); });
                host.NotifyCollectionsRefresh();
                host.NotifyCategoriesRefresh();
            },
            [&host](CmdUI& ui) { ui.enabled = host.GetDataManager()->IsConnected(); });
    }
};

} // namespace

void JoinLightroom()
{
    AddManageFeature<CLightroomFeature>();
}
