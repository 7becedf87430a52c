// Manage and View take pictures of the screen.
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/ClipboardImage.h"
#include "Products/Mirell/ScreenCapture/Commands.h"
#include "Products/Mirell/ScreenCapture/CScreenCapture.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

namespace {

class CCaptureInManage final : public IManageFeature {
public:
    explicit CCaptureInManage(IManageHost& host)
    {
        On(Cmd::CaptureScreen, [&host] {
            const DirEntryRefCountPtr folder = host.GetSingleFolder();
            CScreenCapture::Begin(host.GetFrameWnd(), folder ? GetFolderForPictures(folder) : QString());
        });
    }
};

class CCaptureInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CCaptureInView(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(Cmd::CaptureScreen, [this] {
            const DirEntryRefCountPtr entry = Listing().GetCurrent();
            CScreenCapture::Begin(&Frame(), entry ? orv::GetParentPath(entry->GetPath()) : QString());
        });
    }
};

} // namespace

void JoinScreenCapture()
{
    AddManageFeature<CCaptureInManage>();
    AddViewerFeature<CCaptureInView>();
}
