// CORVKeyboardCustomize: a page where people give the commands of a frame their own keys.
//
// It works on a copy: Apply hands the keys to the frame.
#pragma once

#include <QHash>
#include <QKeySequence>
#include <QWidget>

class CommandActions;
class QKeySequenceEdit;
class QLabel;
class QLineEdit;
class QPushButton;
class QTreeWidget;
class QTreeWidgetItem;

// Of a command, or an empty one that keeps the names in one line.
[[nodiscard]] QIcon IconInList(CommandActions& actions, int command);

class CORVKeyboardCustomize : public QWidget {
    Q_OBJECT

public:
    CORVKeyboardCustomize(CommandActions& actions, int menu, QWidget* parent = nullptr);

    // Things that aren't commands and have one key each. Apply calls `setKeys` of those that were changed, and tells
    // the person when one answers false: it couldn't be stored.
    struct Other {
        QString name;
        QKeySequence keys;
        std::function<bool(const QKeySequence&)> setKeys;
        bool (*canKeep)(const QKeySequence&) = nullptr; // set by AddOthers
    };
    void AddOthers(const QString& heading, const std::vector<Other>& others, bool (*canKeep)(const QKeySequence&));

    void Apply();

private:
    void ShowFound();
    void AddCommands();
    QTreeWidgetItem* AddHeading(const QString& text);
    [[nodiscard]] QString NameOf(int id) const;
    void ShowKeys(QTreeWidgetItem* item);
    void OnCurrentChanged();
    void OnKeysPressed(const QKeySequence& keys);
    void Assign();
    void Remove();
    void ResetAll();
    [[nodiscard]] int Current() const; // 0: no command is chosen
    [[nodiscard]] int FindUser(const QKeySequence& keys) const;

    CommandActions& m_actions;
    const int m_menu;
    QHash<int, QList<QKeySequence>> m_keys;
    QHash<int, Other> m_others; // by numbers below 0
    QLineEdit* m_find;
    QTreeWidget* m_list;
    QKeySequenceEdit* m_pressed;
    QLabel* m_note;
    QPushButton *m_assign, *m_remove;
};
