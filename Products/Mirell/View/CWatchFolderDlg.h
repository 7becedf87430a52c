// CWatchFolderDlg: which folder the View window watches, and what it does with the pictures that come.
#pragma once

#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Utils/LockedRefPtr.h"

class QComboBox;

class CWatchFolderDlg : public CMirellDialog {
public:
    CWatchFolderDlg(
        QWidget* owner, const orv::LockedRefPtr<orv::CViewerOptions>& options, const QString& proposedFolder);

    void accept() override;
    [[nodiscard]] const QString& GetFolder() const { return m_folder; } // in the form of FileName.h

private:
    const orv::LockedRefPtr<orv::CViewerOptions> m_options;
    QStringList m_history;
    QComboBox* m_list;
    QCheckBox *m_showsAtOnce, *m_ignoresOpen, *m_sorts;
    QString m_folder;
};
