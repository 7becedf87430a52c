// CBatchResizeFileDlg: asks for the new size of pictures, and where they go. The values are the caller's.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Batch/Resize/CBatchResizeParams.h"

class CPresetControl;
class QComboBox;
class QStackedWidget;

// The rows of one way to say a size. They change the values at once.
class CBatchResizePage : public CFormPage {
    Q_OBJECT

public:
    virtual void ShowValues() = 0;

Q_SIGNALS:
    void Changed();
};

class CBatchResizeFileDlg : public CMirellDialog {
    Q_OBJECT

public:
    CBatchResizeFileDlg(QWidget* owner, int count, CBatchResizeParams& params);

    void accept() override;

private:
    void ShowValues();
    void ShowOptions();

    CBatchResizeParams& m_params;
    CPresetControl* m_presets;
    QComboBox* m_types;
    QStackedWidget* m_stack;
    std::vector<CBatchResizePage*> m_pages; // in the order of ResizeType
};

// Folder, existing files, what comes along, the method. False: cancelled.
[[nodiscard]] bool EditResizeOptions(QWidget* owner, CBatchResizeParams& params);
