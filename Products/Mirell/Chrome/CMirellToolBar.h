// CMirellToolBar: a tool bar whose buttons people choose themselves. What else stands in it comes after them.
#pragma once

#include "Common/Utils/RegKey.h"

#include <QToolBar>

#include <vector>

class CommandActions;

class CMirellToolBar : public QToolBar {
    Q_OBJECT

public:
    // 0 is a separator. These are the buttons until somebody chooses others.
    CMirellToolBar(const QString& title, CommandActions& actions, std::vector<int> commands, QWidget* frame);

    void SetCommands(const std::vector<int>& commands);
    [[nodiscard]] const std::vector<int>& GetCommands() const { return m_commands; }
    [[nodiscard]] const std::vector<int>& GetUsualCommands() const { return m_usual; }

    // What people chose, as one value of the settings. Without a choice the usual buttons stay.
    void RestoreButtons(const orv::RegKey& key, const QString& value);
    void KeepButtons(const orv::RegKey& key, const QString& value) const;

private:
    CommandActions& m_actions;
    const std::vector<int> m_usual;
    std::vector<int> m_commands;
    QAction* m_end; // where the buttons end
    // What stands behind them by itself, but was chosen as one of them. It goes back before `next`; null: to the end.
    struct Taken {
        QAction *action, *next;
    };
    std::vector<Taken> m_taken;
};
