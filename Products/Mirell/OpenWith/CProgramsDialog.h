// Which other program has the key and the button, and programs that the desktop doesn't know.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/OpenWith/COtherPrograms.h"

class QComboBox;
class QLineEdit;
class QListWidget;

class CProgramsDialog : public CMirellDialog {
public:
    explicit CProgramsDialog(QWidget* owner);
    void accept() override; // stores what was chosen

private:
    void FillChoice(const orv::DesktopProgram& chosen);
    bool Add(); // what was typed; false: it can't be taken, and the person was told
    void Remove();

    std::vector<orv::DesktopProgram> m_own = COtherPrograms::GetOwn(), m_offered;
    QComboBox* m_preferred;
    QListWidget* m_list;
    QLineEdit *m_name, *m_command;
};
