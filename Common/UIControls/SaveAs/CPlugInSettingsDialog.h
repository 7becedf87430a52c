// CPlugInSettingsDialog: which modules there are and what they read and write, and how pictures are opened.
#pragma once

#include "Common/PlugIns/PlugInSettings.h"
#include "Common/ThemeLib/CMirellDialog.h"

class QCheckBox;
class QLabel;
class QTreeWidget;

class CPlugInSettingsDialog : public CMirellDialog {
public:
    explicit CPlugInSettingsDialog(QWidget* owner);

    bool Store(); // true: the program has to start again for it

private:
    void ListModules();
    void ShowDetails();

    orv::PlugInSettings m_before;
    QTreeWidget* m_list;
    QLabel* m_details;
    QCheckBox *m_turnsUpright, *m_ignoresExtension;
};
