// CMapImportedDrivesDlg: the disks of another machine, and where their files lie on this one.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Backup/Engine/OldDisks.h"

class QComboBox;

class CMapImportedDrivesDlg : public CMirellDialog {
    Q_OBJECT

public:
    // Changes the places when it is accepted.
    CMapImportedDrivesDlg(QWidget* owner, std::vector<OldDisk>& disks);

    void accept() override;

private:
    void Browse(QComboBox* places);

    std::vector<OldDisk>& m_disks;
    std::vector<QComboBox*> m_places;
};
