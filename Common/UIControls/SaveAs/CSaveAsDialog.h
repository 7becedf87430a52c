// CSaveAsDialog: asks for name, folder, format and the options of that format, in one window.
#pragma once

#include "Common/PlugIns/PlugIn.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/ThemeLib/CMirellDialog.h"

class QCheckBox;
class QComboBox;
class QLineEdit;
class QPushButton;

class CSaveAsDialog : public CMirellDialog {
    Q_OBJECT
public:
    // Begins with the picture's own name and folder. `keyPath`: where the options of formats are kept.
    CSaveAsDialog(QWidget* owner, const QString& picture, const QString& keyPath);

    [[nodiscard]] orv::SaveAsParams GetParams() const;

private:
    void OnFormatChosen();
    void OnEdited();
    void Accept();
    [[nodiscard]] const orv::PlugInFormat& Format() const;
    [[nodiscard]] QString Target() const;

    QString m_picture, m_keyPath;
    std::vector<orv::PlugInFormat> m_formats;
    QLineEdit *m_name, *m_folder;
    QComboBox* m_format;
    QCheckBox* m_metadata;
    QWidget* m_optionsArea = nullptr; // made anew for each format
    QByteArray m_options;             // as the fields have them
    QPushButton* m_save;
};
