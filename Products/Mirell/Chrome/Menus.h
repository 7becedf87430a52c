// The menus of the resources.
//
// A menu bar is Resources/1033/menus/<number>.json. Everything else is a list with a name, which the menus.json of any
// folder may add to: a slot of a menu bar, a context menu, or items that several menus share.
//
//     {"Tools.Media": [{"text": "&Sound", "items": ["PlaySound", "StopSound", "-", "@Sound.More"]}]}
//
// An item is the name of a command, "-" for a separator, "@Name" for all items of that list, or a sub-menu. Folders add
// to a list in the order of their names; a list that nobody adds to is empty. A sub-menu with a "provider" is filled at
// run time, too: see CommandActions::Provide.
#pragma once

#include <QKeySequence>
#include <QStringList>

#include <vector>

class QJsonObject;

struct MenuItem {
    int command = 0;
    QString text = {}; // of a sub-menu. Without command and text it is a separator
    std::vector<MenuItem> items = {};
    QString provider = {};
    QStringList contexts = {}; // of a group in the task pane: when it is shown
    bool isKeysOnly = false;   // stands in no bar: its commands only get their keys
};
using MenuItems = std::vector<MenuItem>;

// Commands that the program doesn't know are left out; `unknown` gets their names.
[[nodiscard]] MenuItems ReadMenu(int number, QStringList* unknown = nullptr);
[[nodiscard]] MenuItems ReadMenu(const QString& list, QStringList* unknown = nullptr);
[[nodiscard]] QStringList GetMenuLists(); // that somebody adds to

// The keys that the commands of a menu bar are declared with. Where a window differs, <number>.keys.json says so:
// {"NextPicture": "PgDown; Space"}.
using Shortcuts = QHash<int, QList<QKeySequence>>;
[[nodiscard]] Shortcuts ReadShortcuts(int menuBar);

[[nodiscard]] QJsonObject ReadMenuTable(const QString& name); // menus/<name>.json; empty when there is none
