// How actions join the program: the service with all of them, and the parts in the windows.
#include "Common/Settings/CGlobalOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Actions/CActionScriptManager.h"
#include "Products/Mirell/Actions/Panel/ActionDialogs.h"
#include "Products/Mirell/Actions/Panel/JoinParts.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/Shell/Services.h"

#include <QApplication>

using namespace orv;

namespace {

// The person has chosen another folder: the actions may go there too.
void OnActionsFolderChosen()
{
    CActionScriptManager* const actions = Service<CActionScriptManager>();
    IApplication* const application = Application();
    if (!actions || !application)
        return;
    const auto options = application->GetGlobalOptions();
    const QString before = actions->GetFolder(ActionOrigin::User), now = options->actions.GetActionsPath();
    if (now == before)
        return;
    QWidget* const owner = qApp->activeWindow();
    const bool moves = MirellMessageBox(owner,
                           Str(25834, "The folder for actions has changed. Move your actions to the new folder?"),
                           MessageButtons::YesNo, MessageIcon::Question,
                           {.action = Str(155041, "Move the actions"),
                               .title = Str(25835, "Actions"),
                               .refusal = Str(155042, "Leave them there")})
        == MessageAnswer::Yes;
    if (moves && !MoveActionsFolder(owner, *actions, now))
        options->actions.SetActionsPath(before);
    else if (!moves)
        actions->SetActionsFolderSoon(now);
}

} // namespace

void JoinActions()
{
    AddService<CActionScriptManager>();
    JoinActionsInManage();
    JoinActionsInView();
    JoinActionsElsewhere();
    OnOptionsSaved([](const OptionsChange&) { OnActionsFolderChosen(); });
}
