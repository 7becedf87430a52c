#include "Products/Mirell/Shell/RunExclusive.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/CAssociatedModes.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Shell/Services.h"

#include <QApplication>
#include <QScopeGuard>

bool RunExclusive(CModeFrameWnd& frame, const std::function<void()>& work)
{
    if (std::ranges::any_of(QApplication::topLevelWidgets(), [&](const QWidget* window) {
            return window != frame.window() && window->isVisible() && qobject_cast<const CModeFrameWnd*>(window);
        })) {
        MirellMessageBox(&frame, orv::Str(1508, "Close the other MirellDesk windows first"), MessageButtons::Ok,
            MessageIcon::Information);
        return false;
    }
    // It would go on with a catalog that is exchanged meanwhile, and keep the program from starting again.
    if (const QString unfinished = CMirellStatusBarAnimation::FindUnfinishedWork(); !unfinished.isEmpty()) {
        MirellMessageBox(&frame, orv::Str(120161, "%1: this isn't finished yet. Wait until").arg(unfinished),
            MessageButtons::Ok, MessageIcon::Information);
        return false;
    }
    Services().SetPaused(true);
    const auto goOn = qScopeGuard([] { Services().SetPaused(false); });
    std::function<void()> run = work;
    const auto pause = [&run](CModeFrameWnd* window) {
        if (auto* const manage = dynamic_cast<IManageHost*>(window))
            run = [manage, inner = run] { manage->RunPaused(inner); };
    };
    if (const auto group = frame.GetGroup())
        for (IModeInterface* const each : group->GetFrames()) {
            pause(each->GetFrameWnd());
            for (CModeFrameWnd* const part : each->GetFrameWnd()->findChildren<CModeFrameWnd*>()) // see IManagePart
                pause(part);
        }
    run();
    return true;
}
