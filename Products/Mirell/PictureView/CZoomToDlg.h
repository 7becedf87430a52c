// CZoomToDlg: asks for a zoom, as a way to fit or as a number.
#pragma once

#include "Common/RImage/View/ImageView.h"
#include "Common/RImage/View/ZoomSteps.h"
#include "Common/ThemeLib/CMirellDialog.h"

class QButtonGroup;
class QComboBox;

class CZoomToDlg : public CMirellDialog {
    Q_OBJECT
public:
    CZoomToDlg(QWidget* owner, double zoom, std::optional<bool> keepsZoom); // nothing: that isn't asked

    [[nodiscard]] orv::ZoomMode GetMode() const; // Locked: the number
    [[nodiscard]] double GetZoom() const;
    [[nodiscard]] bool KeepsZoom() const; // for the next pictures

    void accept() override;

private:
    QButtonGroup* m_modes;
    QComboBox* m_percent;
    QCheckBox* m_keep;
};
