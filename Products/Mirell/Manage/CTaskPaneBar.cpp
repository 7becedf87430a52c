#include "Products/Mirell/Manage/CTaskPaneBar.h"

#include "Common/ThemeLib/Theme.h"
#include "Common/ThemeLib/Widgets.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/CPropsGroup.h"

#include <QJsonArray>
#include <QJsonObject>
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
    : CMirellDockingControlBar(88, Id, &frame)
    , m_frame(frame)
{
}

void CTaskPaneBar::SetContext(TaskContext context)
{
    m_context = context;
    for (const Group& group : m_groups)
        group.window->setVisible(group.contexts.contains(static_cast<int>(context)));
}

void CTaskPaneBar::OnFirstShow()
{
    std::vector<CPropsGroup*> windows;
    for (const QJsonValue& entry : ReadMenuResource(Id)) {
        auto* window = new CPropsGroup(entry["text"_L1].toString());
        window->Body()->setSpacing(0);
        for (const QJsonValue& command : entry["items"_L1].toArray())
            window->Body()->addWidget(MakeTask(m_frame.Actions().Get(command.toInt())), 0, Qt::AlignLeft);
        windows.push_back(window);
        m_groups.push_back({window, {}});
        for (const QJsonValue& context : entry["contexts"_L1].toArray())
            m_groups.back().contexts.append(context.toInt());
    }
    auto* column = new CPropsColumn(this);
    column->SetGroups(windows);
    setWidget(column);
    SetContext(m_context);
}
