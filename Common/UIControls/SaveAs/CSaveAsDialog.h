// CSaveAsDialog: asks for name, folder, format, the options of that format and what goes along, in one window.
#pragma once

#include "Common/PlugIns/PlugIn.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/ThemeLib/CMirellDialog.h"

class CEncodeOptionsForm;
class QCheckBox;
class QComboBox;
class QLineEdit;
class QPushButton;

class CSaveAsDialog : public CMirellDialog {
    Q_OBJECT
public:
    // Begins with what `params` propose; they get the choices when it is accepted.
    CSaveAsDialog(orv::SaveAsParams& params, const QString& profileName);

private:
    QWidget* MakeFolderField();
    QWidget* MakeChoices();
    void OnFormatChosen();
    void OnEdited();
    void Accept();
    bool ConfirmOtherFormat();
    bool MayWrite(const QString& target);
    [[nodiscard]] const orv::PlugInFormat& Format() const;
    [[nodiscard]] QString Target() const;

    orv::SaveAsParams& m_params;
    QString m_profileName;
    std::vector<orv::PlugInFormat> m_formats;
    QLineEdit *m_name, *m_folder = nullptr;
    QComboBox* m_format;
    CEncodeOptionsForm* m_options = nullptr; // made anew for each format
    QCheckBox *m_metadata = nullptr, *m_profile = nullptr, *m_catalogData = nullptr, *m_deepLayers = nullptr;
    QCheckBox* m_remember = nullptr;
    QPushButton* m_save;
};
