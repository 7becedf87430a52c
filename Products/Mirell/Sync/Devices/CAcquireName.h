// CAcquireName: where the pictures of a card or drive go, and how they are named.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Sync/Devices/AcquireSyncSettings.h"

class CFolderField;
class CNameTemplateField;
class QComboBox;
class QRadioButton;

class CAcquireName : public CMirellDialog {
    Q_OBJECT

public:
    CAcquireName(QWidget* owner, AcquireSyncSettings& settings); // changes them when it is accepted

    void accept() override; // stays open when nothing can be saved in the folder

private:
    void ShowExample();

    AcquireSyncSettings& m_settings;
    QRadioButton* m_renames;
    CNameTemplateField* m_template;
    QLabel* m_example;
    CFolderField* m_folder;
    QComboBox* m_subfolder;
    QCheckBox *m_turnsUpright, *m_skipsFilms;
};
