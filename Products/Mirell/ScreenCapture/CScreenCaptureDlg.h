// CScreenCaptureDlg: what a screenshot shows, when it is taken and where it goes.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/ScreenCapture/ScreenCaptureOptions.h"

class QComboBox;
class QKeySequenceEdit;
class QRadioButton;
class CMirellIntegerEdit;

class CScreenCaptureDlg : public CMirellDialog {
public:
    CScreenCaptureDlg(QWidget* owner, CScreenCaptureOptions& options);

    void accept() override;

private:
    void AddSource(CFormPage& page);
    void AddStart(CFormPage& page);
    void Update();
    void ShowSize(); // in the list, if it has it

    CScreenCaptureOptions& m_options;
    QComboBox *m_source, *m_destination, *m_sizes;
    CMirellIntegerEdit *m_width, *m_height, *m_delay;
    QRadioButton *m_byKey, *m_afterDelay;
    QKeySequenceEdit* m_key;
    QCheckBox* m_withPointer = nullptr;
};
