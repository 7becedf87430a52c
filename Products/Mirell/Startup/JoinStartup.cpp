// What the program asks when it has started: at most one thing, and never before the pictures are there.
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Options/DefaultViewer.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/Startup/Commands.h"
#include "Products/Mirell/Startup/CWelcomeWizard.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"
#include "Products/Mirell/SubModes/IViewerHost.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QTimer>

using namespace orv;

namespace {

struct CWelcomeInManage : IManageFeature {
    explicit CWelcomeInManage(IManageHost& host)
    {
        On(Cmd::Welcome, [&host] { ShowStartupWizard(host); });
    }
};

struct CWelcomeInView : CViewerFeature {
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CWelcomeInView(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(Cmd::Welcome, [&host] { ShowStartupWizard(host); });
    }
};

void AskAboutDefaultViewer(IBrowser& browser)
{
    const auto options = browser.GetOptions()->Get<CDefaultPhotoViewerOptions>();
    if (!options->alwaysCheckDefaultPhotoViewerAtStartup || IsDefaultViewer())
        return;
    MessageAnswer remembered = MessageAnswer::None;
    const MessageAnswer answer = MirellMessageBox(browser.GetFrameWnd(),
        Str(223013, "Pictures that you open in the file manager open with another program."), MessageButtons::OkCancel,
        MessageIcon::Question,
        {.action = Str(222246, "Open pictures with MirellDesk"),
            .checkText = Str(223014, "Don't tell me again"),
            .remembered = &remembered});
    if (remembered != MessageAnswer::None)
        options->alwaysCheckDefaultPhotoViewerAtStartup = false;
    if (answer == MessageAnswer::Ok)
        BecomeDefaultViewer(browser.GetFrameWnd());
}

// Who started the program with a file or a folder wants to see that.
class CStartQuestions {
public:
    explicit CStartQuestions(IApplication& application)
    {
        if (QCoreApplication::arguments().size() > 1)
            return;
        IManageHost* host = nullptr;
        application.GetModeRegistry().ForEachBrowser([&](IBrowser& browser) {
            if (auto* manage = dynamic_cast<IManageHost*>(&browser); manage && !host)
                host = manage;
        });
        if (!host)
            return;
        auto* const look = new QTimer(host->GetFrameWnd());
        look->callOnTimeout(
            host->GetFrameWnd(), [look, host, isFirst = application.GetGlobalOptions()->showStartupWizard.Get()] {
                if (host->GetViewFilter()->IsBrowsing() || host->GetFileList().IsLoading())
                    return; // the pictures come first
                look->deleteLater();
                look->stop();
                isFirst ? ShowStartupWizard(*host) : AskAboutDefaultViewer(*host);
            });
        look->start(std::chrono::milliseconds(200));
    }
};

} // namespace

void JoinStartup()
{
    AddManageFeature<CWelcomeInManage>();
    AddViewerFeature<CWelcomeInView>();
    AddService<CStartQuestions>();
}
