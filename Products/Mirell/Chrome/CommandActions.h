// CommandActions: the commands of one frame as actions, shared by its menus, tool bars and shortcuts.
//
// Names, icons and menus come from the resources: menus/commands.json, icons/commands.json, menus/<number>.json.
// A command that nobody takes isn't shown, so a menu may name what is built later.
#pragma once

#include <QBasicTimer>
#include <QHash>
#include <QKeySequence>
#include <QObject>

class CommandTarget;
class QAction;
class QJsonArray;
class QMenu;
class QMenuBar;
class QWidget;

// "Show as thumbnails"; with Mnemonic the "&" that marks its key in a menu stays in.
enum class NameStyle { Plain, Mnemonic };
[[nodiscard]] QString CommandName(int id, NameStyle style = NameStyle::Plain);
[[nodiscard]] QString CommandHint(int id); // one sentence for the status bar, or empty
[[nodiscard]] QHash<int, QString> ReadCommandTable(const QString& resource); // a text for each number
[[nodiscard]] QJsonArray ReadMenuResource(int number);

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

    // The usual keys of a menu bar stand in menus/<number>.keys.json. What people changed is a text for each command.
    using Shortcuts = QHash<int, QList<QKeySequence>>;
    [[nodiscard]] static Shortcuts ReadShortcuts(int menu);
    // Also an action that others gave the frame: its data is empty.
    [[nodiscard]] const QAction* FindUser(const QKeySequence& keys) const;
    void SetShortcuts(int id, const QList<QKeySequence>& keys);
    void LoadShortcuts(int menu, const QStringList& changed = {});
    [[nodiscard]] QStringList GetChangedShortcuts(int menu) const;

    // Menus of the resources. Their states are up to date whenever they open.
    void FillMenuBar(QMenuBar* bar, int number);
    QMenu* MakeMenu(int number, QWidget* parent);               // all entries of the file
    QMenu* MakeSubMenu(int number, int index, QWidget* parent); // one of its sub-menus, for a context menu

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
    void Fill(QMenu* menu, const QJsonArray& items);
    QMenu* MakeNamedMenu(const QJsonObject& entry, QWidget* parent);
    void Update(int id, QAction* action);

    QWidget* m_frame;
    CommandTarget* m_target;
    QHash<int, QAction*> m_actions;
    QBasicTimer m_updateGate;
};
