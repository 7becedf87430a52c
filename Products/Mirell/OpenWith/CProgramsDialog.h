// The programs that open pictures: their order, the one with the key and the button, and those that the desktop doesn't
// know.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/OpenWith/COtherPrograms.h"

class QComboBox;
class QLineEdit;
class QListWidget;
class QPushButton;
class QToolButton;

class CProgramsDialog : public CMirellDialog {
public:
    explicit CProgramsDialog(QWidget* owner);
    void accept() override; // stores what was chosen

private:
    QWidget* MakeList();
    QWidget* MakeForm();
    void ShowPrograms(int preferred, int selected);
    void ShowSelected();
    void UpdateButtons();
    [[nodiscard]] orv::DesktopProgram* GetSelectedOwn(); // null when nothing or one of the desktop's is selected
    [[nodiscard]] bool IsTyped();                        // something that isn't in the list yet
    void Move(int by);
    bool Add(); // what was typed; false: it can't be taken, and the person was told
    bool Change();
    void Remove();
    void ForgetTyped(); // else it would be added at the end
    [[nodiscard]] std::optional<orv::DesktopProgram> TakeTyped(const orv::DesktopProgram* changed);

    std::vector<orv::DesktopProgram> m_programs; // in their order
    std::map<QString, QString> m_namesBefore;    // of changed ones, by their new names
    QComboBox* m_preferred;
    QListWidget* m_list;
    QLineEdit *m_name, *m_command;
    QToolButton *m_up, *m_down;
    QPushButton *m_add, *m_change, *m_remove;
};
