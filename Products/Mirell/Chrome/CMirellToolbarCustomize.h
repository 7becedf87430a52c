// CMirellToolbarCustomize: the dialog where people choose the buttons of tool bars, and the keys of all commands.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Utils/RegKey.h"

class CMirellToolBar;
class CORVKeyboardCustomize;
class CommandActions;
class QComboBox;
class QListWidget;
class QTreeWidget;

class CMirellToolbarCustomize : public CMirellDialog {
    Q_OBJECT

public:
    CMirellToolbarCustomize(QWidget* frame, CommandActions& actions, CMirellToolBar& bar, int menu);

    void AddBar(CMirellToolBar& bar); // a further one, known by its title
    [[nodiscard]] CORVKeyboardCustomize& GetKeyboardPage() const { return *m_keyboard; }
    // What people chose, below this key of the settings. Without a choice the usual buttons and keys stay.
    static void Restore(const orv::RegKey& key, CommandActions& actions, CMirellToolBar& bar, int menu);
    static void Keep(const orv::RegKey& key, const CommandActions& actions, const CMirellToolBar& bar, int menu);
    static void RestoreKeys(const orv::RegKey& key, CommandActions& actions, int menu);
    static void KeepKeys(const orv::RegKey& key, const CommandActions& actions, int menu);

    void accept() override;

private:
    QWidget* MakeBarPage(int menu);
    void ShowBar(int index);
    [[nodiscard]] std::vector<int> GetButtons() const;
    void ShowButtons(const std::vector<int>& commands);
    void AddButton(int command);

    CommandActions& m_actions;
    struct Bar {
        CMirellToolBar* bar;
        std::vector<int> commands; // as they will be
    };
    QList<Bar> m_bars;
    int m_shownBar = -1;
    QComboBox* m_barChoice;
    QTreeWidget* m_commands;
    QListWidget* m_buttons;
    CORVKeyboardCustomize* m_keyboard;
};
