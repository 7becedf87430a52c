// CImageFlipperDlg: how the View window goes on by itself: how long each picture is shown, and which one follows.
#pragma once

#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Utils/LockedRefPtr.h"

class QComboBox;
class CMirellNumericEdit;
class QLabel;
class QSlider;

class CImageFlipperDlg : public CMirellDialog {
    Q_OBJECT

public:
    CImageFlipperDlg(QWidget* owner, const orv::LockedRefPtr<orv::CViewerOptions>& options);

    void accept() override;

    // The slider has the times that people use, from none at all to ten days.
    [[nodiscard]] static int NearestDelayPosition(int milliseconds);
    [[nodiscard]] static QString FormatDelay(int milliseconds); // empty below a second

private:
    void ShowDelay();
    [[nodiscard]] int GetDelay() const;

    const orv::LockedRefPtr<orv::CViewerOptions> m_options;
    QSlider* m_slider;
    CMirellNumericEdit* m_seconds;
    QLabel* m_inWords;
    QComboBox* m_order;
    QCheckBox *m_wraps = nullptr, *m_playsAudio = nullptr;
};
