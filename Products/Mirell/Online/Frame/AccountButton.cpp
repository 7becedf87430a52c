#include "Products/Mirell/Online/Frame/AccountButton.h"

#include "Common/Settings/COnlineOptions.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Online/Frame/COnlineFrameWnd.h"

#include <QMenu>
#include <QPointer>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

std::vector<QPointer<QToolButton>> s_buttons;

void FillMenu(QMenu& menu, CModeFrameWnd& frame)
{
    menu.clear();
    const COnlineAccountInfo* const account = COnlineAccountInfo::GetOpen();
    if (!account || !account->IsSignedIn()) {
        menu.addAction(Str(6614, "Sign &in…"), &frame, [&frame] { COnlineFrameWnd::SignIn(frame); });
        return;
    }
    const QString name = account->GetProfile().screenName;
    menu.addAction(
            name.isEmpty() ? Str(6618, "Signed in") : Str(6617, "Signed in as %1").arg(name).replace(u'&', u"&&"_s))
        ->setEnabled(false);
    menu.addAction(Str(6615, "Sign &out"), &frame, [&frame] { COnlineFrameWnd::SignOut(&frame); });
}

} // namespace

void AddAccountButton(CModeFrameWnd& frame)
{
    if (!dynamic_cast<IModeFrame*>(&frame))
        return; // one that only belongs to another
    QToolButton* const button = IconButton(u"person-circle"_s, Str(6611, "Your account"));
    auto* const menu = new QMenu(button);
    QObject::connect(menu, &QMenu::aboutToShow, button, [menu, &frame] { FillMenu(*menu, frame); });
    button->setObjectName(u"OnlineAccountButton"_s);
    button->setPopupMode(QToolButton::InstantPopup);
    button->setMenu(menu);
    button->setVisible(OnlineService::Load().has_value());
    frame.GetMenuCaptionBar()->AddButton(button);
    std::erase(s_buttons, nullptr);
    s_buttons.emplace_back(button);
}

void UpdateAccountButtons()
{
    const bool hasAddress = OnlineService::Load().has_value();
    for (const QPointer<QToolButton>& button : s_buttons)
        if (button)
            button->setVisible(hasAddress);
}
