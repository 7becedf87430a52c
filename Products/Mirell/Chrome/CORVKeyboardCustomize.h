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
class QPushButton;
class QTreeWidget;
class QTreeWidgetItem;

class CORVKeyboardCustomize : public QWidget {
    Q_OBJECT

public:
    CORVKeyboardCustomize(CommandActions& actions, int menu, QWidget* parent = nullptr);

    void Apply();

private:
    void AddCommands();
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
    QTreeWidget* m_list;
    QKeySequenceEdit* m_pressed;
    QLabel* m_note;
    QPushButton *m_assign, *m_remove;
};
