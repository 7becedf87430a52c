#include "Products/Mirell/FileList/CFileListToolBar.h"

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/Commands.h"

#include <QMenu>
#include <QMenuBar>
#include <QToolButton>

CFileListToolBar::CFileListToolBar(CModeFrameWnd& frame, QWidget* parent)
    : CMirellToolBar(CommandName(Cmd::BarAboveList), frame.Actions(), {}, parent)
    , m_frame(frame)
{
    setObjectName(QStringLiteral("FileListToolBar"));
}

// The menus are those of the window's menu bar, which is filled after the list was made. Each is known by one command.
void CFileListToolBar::showEvent(QShowEvent* event)
{
    QToolBar::showEvent(event);
    const auto* const bar = m_frame.findChild<QMenuBar*>();
    if (!bar || std::exchange(m_hasMenus, true))
        return;
    const QList<QMenu*> menus = bar->findChildren<QMenu*>();
    for (const int command : {Cmd::ShowAll, Cmd::NoGroups, Cmd::SortAscending, Cmd::ShowThumbnails, Cmd::SelectAll}) {
        const auto menu = std::ranges::find_if(menus,
            [action = m_frame.Actions().Get(command)](const QMenu* each) { return each->actions().contains(action); });
        if (menu == menus.end())
            continue;
        auto* button = new QToolButton(this);
        button->setText((*menu)->title().remove(u'&'));
        button->setMenu(*menu);
        button->setPopupMode(QToolButton::InstantPopup);
        button->setFocusPolicy(Qt::TabFocus);
        addWidget(button);
    }
}
