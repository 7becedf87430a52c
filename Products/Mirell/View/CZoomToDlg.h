// CZoomToDlg: asks for a zoom, as a way to fit or as a number.
#pragma once

#include "Common/RImage/View/ImageView.h"
#include "Common/ThemeLib/CMirellDialog.h"

class QButtonGroup;
class QComboBox;

// The next of the usual zooms in this direction; at the ends the last one.
[[nodiscard]] double NextZoomStep(double zoom, int direction);

class CZoomToDlg : public CMirellDialog {
    Q_OBJECT
public:
    CZoomToDlg(QWidget* owner, double zoom, bool keepsZoom);

    [[nodiscard]] orv::ZoomMode GetMode() const; // Locked: the number
    [[nodiscard]] double GetZoom() const;
    [[nodiscard]] bool KeepsZoom() const; // for the next pictures

    void accept() override;

private:
    QButtonGroup* m_modes;
    QComboBox* m_percent;
    QCheckBox* m_keep;
};
