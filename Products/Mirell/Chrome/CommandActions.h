// CommandActions: the commands of one frame as actions, shared by its menus, tool bars and shortcuts.
//
// What they are called stands in CommandInfo.h, where they stand in Menus.h. A command that nobody takes isn't shown.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"
#include "Products/Mirell/Chrome/Menus.h"

#include <QBasicTimer>
#include <QHash>
#include <QKeySequence>
#include <QObject>

class CommandTarget;
class QAction;
class QMenu;
class QMenuBar;
class QWidget;

class CommandActions : public QObject {
    Q_OBJECT
public:
    // Shortcuts work in the whole window of the frame.
    CommandActions(QWidget* frame, CommandTarget* target);

    QAction* Get(int id);

    // The commands that the menu bar of this number names, each once, with the way to the menu that holds it; those
    // that nobody takes left out. A menu marked "keysOnly" stands in no bar.
    struct MenuCommand {
        int id;
        QString menu;
    };
    [[nodiscard]] std::vector<MenuCommand> GetMenuCommands(int menu);

    // A window begins with the keys of ReadShortcuts. What people changed is a text for each command.
    // Also an action that others gave the frame: its data is empty.
    [[nodiscard]] const QAction* FindUser(const QKeySequence& keys) const;
    void SetShortcuts(int id, const QList<QKeySequence>& keys);
    void LoadShortcuts(int menu, const QStringList& changed = {}); // in place of all that it had
    [[nodiscard]] int GetKeysMenu() const { return m_keysMenu; }   // whose keys were loaded last
    [[nodiscard]] QStringList GetChangedShortcuts(int menu) const;

    // Menus of the resources. Their states are up to date whenever they open.
    void FillMenuBar(QMenuBar* bar, int number);
    QMenu* MakeMenu(const QString& list, QWidget* parent);      // a context menu
    QMenu* MakeMenu(int number, QWidget* parent);               // all entries of the file
    QMenu* MakeSubMenu(int number, int index, QWidget* parent); // one of its sub-menus
    // Brings the sub-menus with this "provider" up to date, each time a moment before they can be opened: when their
    // parent opens. What it added the last time is still there.
    void Provide(const QString& provider, std::function<void(QMenu&)> fill);

    void UpdateUI();
    // Soon, once for many calls: after changes of the selection.
    void ScheduleUpdate();

Q_SIGNALS:
    // Before a menu opens, so that the frame can fill in what depends on the moment.
    void MenuAboutToShow(QMenu* menu);
    void Updated(); // all actions

protected:
    void timerEvent(QTimerEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    QMenu* MakeMenu(const MenuItem& source, QWidget* parent);
    void OnAboutToShow(QMenu* menu);
    void Update(int id, QAction* action);

    QWidget* m_frame;
    CommandTarget* m_target;
    QHash<int, QAction*> m_actions;
    QHash<QString, std::function<void(QMenu&)>> m_providers;
    QBasicTimer m_updateGate;
    int m_keysMenu = 0;
};
