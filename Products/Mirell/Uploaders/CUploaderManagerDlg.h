// CUploaderManagerDlg: the modules that send pictures to a service: which are installed, which can be had, and using
// one.
//
// The list of them comes from an address that people type; there is none at first. A module runs inside the program, so
// it is installed only after a question that names where it comes from.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/CommandModules/CCmdExtList.h"
#include "Products/Mirell/Uploaders/UploaderCatalog.h"

class QLineEdit;
class QListWidget;
class QPushButton;

class CUploaderManagerDlg final : public CMirellDialog {
    Q_OBJECT

public:
    CUploaderManagerDlg(IBrowser& browser, CDirRefTable entries);

private:
    void LoadCatalog();
    void ReadInstalledVersions();
    void FillLists();
    void UpdateButtons();
    [[nodiscard]] UploaderPlugInInfo* GetSelected() const; // null: nothing is
    bool Install(UploaderPlugInInfo& entry); // false: it wasn't, and the person knows why
    void UpdateOrUse();

    IBrowser& m_browser;
    const CDirRefTable m_entries; // to upload
    std::vector<UploaderPlugInInfo> m_catalog;
    QLineEdit* m_address;
    QListWidget *m_installed, *m_available;
    QPushButton *m_use, *m_install, *m_info, *m_help;
};
