#include "Products/Mirell/Manage/CTaskPaneBar.h"

#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/ThemeLib/Widgets.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/Commands.h"

#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// A click leaves the keyboard where it is: the task is about the pane that has it.
QWidget* MakeTask(QAction* command)
{
    QToolButton* button = TextButton(u"dot"_s, {});
    const auto follow = [button, command] {
        if (!command->icon().isNull())
            button->setIcon(command->icon());
        button->setText(command->text().remove(u'&'));
        button->setStatusTip(command->statusTip());
        button->setEnabled(command->isEnabled());
    };
    follow();
    QObject::connect(command, &QAction::changed, button, follow);
    QObject::connect(button, &QToolButton::clicked, command, &QAction::trigger);
    return button;
}

} // namespace

CTaskPaneBar::CTaskPaneBar(CModeFrameWnd& frame)
    : CMirellDockingControlBar(Cmd::TasksPane, &frame)
    , m_frame(frame)
{
}

void CTaskPaneBar::SetContext(const QString& context)
{
    m_context = context;
    for (const Group& group : m_groups)
        group.window->setVisible(group.contexts.contains(context));
}

void CTaskPaneBar::OnFirstShow()
{
    std::vector<CPropsGroup*> windows;
    for (const MenuItem& group : ReadMenu(u"TaskPane"_s)) {
        auto* window = new CPropsGroup(group.text);
        window->Body()->setSpacing(0);
        for (const MenuItem& task : group.items)
            window->Body()->addWidget(MakeTask(m_frame.Actions().Get(task.command)), 0, Qt::AlignLeft);
        windows.push_back(window);
        m_groups.push_back({window, group.contexts});
    }
    auto* column = new CPropsColumn(this);
    column->SetGroups(windows);
    setWidget(column);
    SetContext(m_context);
}
