// CMirellToolbarCustomize: the dialog where people choose the buttons of the tool bar, and the keys of all commands.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Utils/RegKey.h"

class CMirellToolBar;
class CORVKeyboardCustomize;
class CommandActions;
class QListWidget;
class QTreeWidget;

class CMirellToolbarCustomize : public CMirellDialog {
    Q_OBJECT

public:
    CMirellToolbarCustomize(QWidget* frame, CommandActions& actions, CMirellToolBar& bar, int menu);

    // What people chose, below this key of the settings. Without a choice the usual buttons and keys stay.
    static void Restore(const orv::RegKey& key, CommandActions& actions, CMirellToolBar& bar, int menu);
    static void Keep(const orv::RegKey& key, const CommandActions& actions, const CMirellToolBar& bar, int menu);

    void accept() override;

private:
    QWidget* MakeBarPage(int menu);
    void ShowButtons(const std::vector<int>& commands);
    void AddButton(int command);

    CommandActions& m_actions;
    CMirellToolBar& m_bar;
    QTreeWidget* m_commands;
    QListWidget* m_buttons;
    CORVKeyboardCustomize* m_keyboard;
};
