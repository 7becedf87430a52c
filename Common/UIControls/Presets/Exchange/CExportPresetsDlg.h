// CExportPresetsDlg: which presets are to be exported or imported, and around it all that the two commands do.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/UIControls/Presets/Exchange/CPresetNode.h"

class CExportPresetsDlg : public CMirellDialog {
    Q_OBJECT
public:
    CExportPresetsDlg(QWidget* owner, const QString& title, const QString& text, const QString& action,
        const orv::CPresetNode& presets);

private:
    void Add(const orv::CPresetNode* parent, orv::CPresetNode& node);

    CMirellCheckboxTreeCtrl* m_tree;
};

// Presets for another computer, and from one. They ask and report.
void ExportPresets(QWidget* owner);
void ImportPresets(QWidget* owner);
