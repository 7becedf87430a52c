// CNewImageDlg: asks for the name, size, depth and background of a new picture. It can be run again with its answers.
#pragma once

#include "Common/Presets/CNewImageParams.h"
#include "Common/ThemeLib/CMirellDialog.h"

class CMirellColorButton;
class CMirellNumericEdit;
class CPresetControl;
class QComboBox;
class QLineEdit;
class QToolButton;

class CNewImageDlg final : public CMirellDialog {
public:
    explicit CNewImageDlg(QWidget* owner);

    [[nodiscard]] const orv::CNewImageParams& GetValues() const { return m_values; }
    void done(int result) override;

private:
    [[nodiscard]] CPresetControl* MakePresets();
    [[nodiscard]] QWidget* MakeRatios();
    void Listen();
    void ShowValues();
    void ShowSize();
    void OnChanged();
    void OnSideEdited(Qt::Orientation side);
    void OnRatioChosen();

    orv::CNewImageParams m_values;
    std::optional<double> m_ratio; // height to width
    CPresetControl* m_presets = nullptr;
    QLineEdit* m_name;
    CMirellNumericEdit *m_width, *m_height, *m_resolution;
    QComboBox *m_unit, *m_ratios, *m_depth;
    QToolButton* m_deleteRatio;
    CMirellColorButton* m_colour;
    QCheckBox* m_isTransparent = nullptr;
    QPushButton* m_action = nullptr;
};
