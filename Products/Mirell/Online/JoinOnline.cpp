// The online storage joins the program.
#include "Common/WebView/CWebViewerCtrl.h"
#include "Products/Mirell/Online/Commands.h"
#include "Products/Mirell/Online/Frame/CNimbrelProgressBar.h"
#include "Products/Mirell/Online/Frame/COnlineFrameWnd.h"
#include "Products/Mirell/Online/Frame/OnlineOptionsPage.h"
#include "Products/Mirell/Online/Share/ShareFilesOnline.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"
#include "Products/Mirell/SubModes/CViewerListing.h"
#include "Products/Mirell/SubModes/IViewerHost.h"

namespace {

struct COnlineInManage : IManageFeature {
    explicit COnlineInManage(IManageHost& host)
        : m_host(host)
    {
        On(
            Cmd::ShareOnline, [&host] { ShareFilesOnline(host, host.GetEntries(EntrySource::Selection)); },
            [&host](CmdUI& ui) {
                const CSelectionProperties selection = host.GetSelectionProperties();
                ui.isShown = bool(s_makeOnlineStorage);
                ui.enabled = selection.hasFiles || selection.hasFolders;
            });
        On(
            Cmd::OnlineTransfers, [&host] { ShowTransfers(*host.GetFrameWnd()); }, ShowTransfersState);
    }
    void OnStarted() override { new CNimbrelProgressBar(*m_host.GetFrameWnd()); }

    IManageHost& m_host;
};

struct CShareCommandInView : CViewerFeature {
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CShareCommandInView(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(
            Cmd::ShareOnline, [&host] { ShareFilesOnline(host, CDirRefTable({host.Listing().GetCurrentFile()})); },
            [&host](CmdUI& ui) {
                ui.isShown = bool(s_makeOnlineStorage);
                ui.enabled = bool(host.Listing().GetCurrentFile());
            });
    }
};

} // namespace

void JoinOnline()
{
    AddManageFeature<COnlineInManage>();
    AddViewerFeature<CShareCommandInView>();
    AddMode<COnlineFrameWnd>(AppMode::Online);
    JoinOnlineOptions();
    AddService<COnlineAccountInfo>(ServiceStart::OnDemand);
    COnlineAccountInfo::s_onOpened = &CNimbrelProgressBar::StartAll;
    OnOptionsSaved([](const OptionsChange& change) {
        COnlineAccountInfo* const account = COnlineAccountInfo::GetOpen();
        if (account && (change.mask & OptionsChanged::Online) && account->TakeSettings())
            CWebViewerCtrl::ForgetCookies();
    });
}
