// CScanWizard: people choose folders, and the catalog reads what is in them.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Products/Mirell/Indexing/Wizard/ScanSettings.h"

class CFolderRows;
class CModeFrameWnd;

// Without folders: those of the last time. False: no scan was begun.
bool RunScanWizard(CModeFrameWnd& frame, CDataManager& data, const CDirRefTable& folders = {});

class CScanWizard : public CMirellWizard {
    Q_OBJECT

public:
    CScanWizard(CModeFrameWnd& frame, CDataManager& data, const CDirRefTable& folders);

    [[nodiscard]] bool HasBegun() const { return m_hasBegun; }

private:
    void AddFoldersPage();
    [[nodiscard]] bool TakeFolders();

    CModeFrameWnd& m_frame;
    CDataManager& m_data;
    ScanSettings m_settings;
    CFolderRows* m_folders = nullptr;
    std::vector<std::pair<QCheckBox*, bool ScanSettings::*>> m_switches;
    bool m_hasBegun = false;
};
