// CFrameOptionsDlg: how a frame looks and what it shows. While it is open the frame pauses, and shows its new opacity.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "reel/FrameSettings.h"

class CHideWnd;
class CMirellFancySlider;
class CTFrameWnd;
class QComboBox;
class QLineEdit;

class CFrameOptionsDlg : public CMirellDialog {
    Q_OBJECT
public:
    CFrameOptionsDlg(CTFrameWnd& frame, CHideWnd& owner);

    void accept() override; // nothing has changed before
    void done(int result) override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    QWidget* MakeFolderField();
    void AddPictures(CFormPage& page);
    void AddSlideShow(CFormPage& page);
    void AddAppearance(CFormPage& page);
    void SaveAsDefaults();

    [[nodiscard]] FrameFolder GetFolder() const;
    [[nodiscard]] FrameTiming GetTiming() const;
    [[nodiscard]] FrameAppearance GetAppearance() const;

    CTFrameWnd& m_frame;
    CHideWnd& m_owner;
    const bool m_wasPaused;

    QString m_path; // as the field shows it
    QLineEdit* m_folder = nullptr;
    QCheckBox *m_withSubfolders = nullptr, *m_skipsHidden = nullptr;
    CMirellFancySlider *m_time = nullptr, *m_opacity = nullptr;
    QComboBox *m_order = nullptr, *m_transition = nullptr, *m_size = nullptr, *m_theme = nullptr;
    QCheckBox *m_timingForAll = nullptr, *m_isOnTop = nullptr, *m_appearanceForAll = nullptr,
              *m_startsAtLogin = nullptr;
};
