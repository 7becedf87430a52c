// CFiltersDlg: the dialog where people choose which kinds of files the file list shows.
#pragma once

#include "Common/Settings/CFileListOptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Utils/LockedRefPtr.h"

#include <vector>

class QCheckBox;
class QRadioButton;

class CFiltersDlg : public CMirellDialog {
    Q_OBJECT

public:
    CFiltersDlg(QWidget* owner, orv::LockedRefPtr<orv::CFileListOptions> options);

    void accept() override; // ends as rejected when nothing was changed

private:
    using Setting = orv::Option<bool> orv::CFileListOptions::*;
    struct Kind {
        QCheckBox* box;
        Setting setting;
    };

    orv::LockedRefPtr<orv::CFileListOptions> m_options;
    QRadioButton* m_all;
    std::vector<Kind> m_kinds;
};
