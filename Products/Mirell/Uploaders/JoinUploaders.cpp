// The uploaders' command, in Manage and View.
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"
#include "Products/Mirell/SubModes/CViewerListing.h"
#include "Products/Mirell/SubModes/IViewerHost.h"
#include "Products/Mirell/Uploaders/Commands.h"
#include "Products/Mirell/Uploaders/CUploaderManagerDlg.h"

namespace {

struct CUploadersInManage : IManageFeature {
    explicit CUploadersInManage(IManageHost& host)
    {
        On(Cmd::Uploaders, [&host] { CUploaderManagerDlg(host, host.GetEntries(EntrySource::Selection)).exec(); });
    }
};

struct CUploadersInView : CViewerFeature {
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CUploadersInView(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(Cmd::Uploaders, [&host] {
            const DirEntryRefCountPtr file = host.Listing().GetCurrentFile();
            CUploaderManagerDlg(host, file ? CDirRefTable({file}) : CDirRefTable()).exec();
        });
    }
};

} // namespace

void JoinUploaders()
{
    AddManageFeature<CUploadersInManage>();
    AddViewerFeature<CUploadersInView>();
}
