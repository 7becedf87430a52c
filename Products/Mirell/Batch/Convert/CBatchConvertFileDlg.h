// CBatchConvertFileDlg: asks how pictures are to be written in another format. The values are the caller's.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Batch/Convert/CBatchFileConvertParams.h"

class CBatchFolderForm;
class CFormatChoice;
class CPresetControl;

class CBatchConvertFileDlg : public CMirellDialog {
    Q_OBJECT

public:
    CBatchConvertFileDlg(QWidget* owner, int count, CBatchFileConvertParams& params);

    void accept() override;

private:
    void ShowValues();
    void TakeValues();
    void ShowAdvancedSettings();

    CBatchFileConvertParams& m_params;
    CPresetControl* m_presets;
    CFormatChoice* m_format;
    CBatchFolderForm* m_folder;
    std::vector<std::pair<QCheckBox*, bool CBatchFileConvertParams::*>> m_options;
    bool m_isShowing = false; // values: the controls' news aren't the person's
};

// Pages and drawings. False: cancelled.
[[nodiscard]] bool EditAdvancedSettings(QWidget* owner, CBatchFileConvertParams& params);
