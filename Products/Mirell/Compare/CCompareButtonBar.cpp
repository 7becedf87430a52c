#include "Products/Mirell/Compare/CCompareButtonBar.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/Compare/Commands.h"
#include "Products/Mirell/Shell/Commands.h"

#include <QAction>
#include <QHBoxLayout>
#include <QToolButton>

CCompareButtonBar::CCompareButtonBar(CommandActions& actions, std::function<void()> activatePane, QWidget* parent)
    : QWidget(parent)
{
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, Look::Step);
    row->setSpacing(2);
    row->addStretch();
    for (const int command : {Cmd::PreviousPicture, Cmd::NextPicture, 0, Cmd::ZoomIn, Cmd::ZoomOut, 0,
             Cmd::SavePictureAs, Cmd::DeletePicture, Cmd::ClosePicture, 0, Cmd::KeepPicture}) {
        if (command == 0) {
            row->addSpacing(Look::PaneMargin);
            continue;
        }
        QAction* const action = actions.Get(command);
        const QString icon = command == Cmd::ClosePicture ? QStringLiteral("x-lg") : QString();
        QToolButton* const button
            = IconButton(icon.isEmpty() ? QString::fromLatin1(FindCommand(command)->icon) : icon, CommandName(command));
        button->setFocusPolicy(Qt::NoFocus); // the picture has the keys for all of them
        button->setAutoRaise(true);
        connect(button, &QToolButton::clicked, this, [&actions, activatePane, action] {
            activatePane();
            actions.UpdateUI(); // for that pane
            action->trigger();
        });
        row->addWidget(button);
    }
    row->addStretch();
}
