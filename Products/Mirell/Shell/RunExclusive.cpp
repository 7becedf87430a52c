#include "Products/Mirell/Shell/RunExclusive.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/CAssociatedModes.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Shell/Services.h"

#include <QApplication>
#include <QScopeGuard>

bool RunExclusive(CModeFrameWnd& frame, const std::function<void()>& work)
{
    if (std::ranges::any_of(QApplication::topLevelWidgets(), [&](const QWidget* window) {
            return window != &frame && window->isVisible() && qobject_cast<const CModeFrameWnd*>(window);
        })) {
        MirellMessageBox(&frame, orv::Str(1508, "Close the other MirellDesk windows first"), MessageButtons::Ok,
            MessageIcon::Information);
        return false;
    }
    Services().SetPaused(true);
    const auto goOn = qScopeGuard([] { Services().SetPaused(false); });
    const auto group = frame.GetGroup();
    if (auto* const manage = group ? group->Get<IManageHost>() : nullptr)
        manage->RunPaused(work);
    else
        work();
    return true;
}
