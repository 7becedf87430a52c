#include "Products/Mirell/Chrome/CMirellToolBar.h"

#include "Products/Mirell/Chrome/CommandActions.h"

#include <QWidgetAction>

CMirellToolBar::CMirellToolBar(const QString& title, CommandActions& actions, std::vector<int> commands, QWidget* frame)
    : QToolBar(title, frame)
    , m_actions(actions)
    , m_usual(std::move(commands))
    , m_end(new QAction(this))
{
    setMovable(false);
    setIconSize({16, 16});
    m_end->setVisible(false);
    addAction(m_end);
    SetCommands(m_usual);
}

void CMirellToolBar::SetCommands(const std::vector<int>& commands)
{
    for (QAction* action : actions()) {
        if (action == m_end)
            break;
        if (qobject_cast<QWidgetAction*>(action)) // somebody has put it beside a button that stands here now
            continue;
        removeAction(action);
        if (action->isSeparator())
            delete action;
    }
    for (; !m_taken.empty(); m_taken.pop_back())
        insertAction(m_taken.back().next, m_taken.back().action);
    m_commands = commands;
    for (const int command : commands) {
        if (!command) {
            insertSeparator(m_end);
            continue;
        }
        QAction* const action = m_actions.Get(command);
        const qsizetype place = actions().indexOf(action);
        if (place > actions().indexOf(m_end))
            m_taken.push_back({action, actions().value(place + 1)});
        insertAction(m_end, action);
    }
}

void CMirellToolBar::RestoreButtons(const orv::RegKey& key, const QString& value)
{
    const auto buttons = key.GetString(value);
    if (!buttons)
        return;
    std::vector<int> commands;
    for (const QString& command : buttons->split(u',', Qt::SkipEmptyParts))
        commands.push_back(command.toInt());
    SetCommands(commands);
}

void CMirellToolBar::KeepButtons(const orv::RegKey& key, const QString& value) const
{
    QStringList buttons;
    for (const int command : m_commands)
        buttons.append(QString::number(command));
    if (m_commands == m_usual)
        key.DeleteValue(value);
    else
        key.SetString(value, buttons.join(u','));
}
