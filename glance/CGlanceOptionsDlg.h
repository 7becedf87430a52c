// CGlanceOptionsDlg: how the small viewer shows pictures. Nothing changes before Save.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "glance/GlancerSettings.h"

class CMirellColorButton;
class QComboBox;

class CGlanceOptionsDlg : public CMirellDialog {
public:
    CGlanceOptionsDlg(QWidget* owner, GlancerSettings& settings);

    void accept() override; // stores what was chosen

private:
    QCheckBox* AddCheck(CFormPage& page, const QString& text, orv::Option<bool>& setting, bool isInverted = false);

    GlancerSettings& m_settings;
    std::vector<std::function<void()>> m_stores;
};
