// CPixelTargetingPopupDlg: the controls of pixel targeting in a dialog of their own.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/UIControls/Targeting/CPixelTargetingControls.h"

class CPixelTargetingPopupDlg : public CMirellDialog {
public:
    CPixelTargetingPopupDlg(QWidget* owner, const QString& title, const QString& action, const orv::CDIBPtr& image);

    [[nodiscard]] CPixelTargetingControls& Controls() const { return *m_controls; }
    // The mask at the picture's own size, made while the person waits. Empty when that was cancelled or failed.
    [[nodiscard]] orv::CDIBPtr GetResult();

private:
    const orv::CDIBPtr m_image;
    CPixelTargetingControls* m_controls;
};
