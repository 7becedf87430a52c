// CPhotoDiscDlg: which of the discs in the drives is meant, and what it is called in the catalog.
//
// A disc that is put in while the dialog is open comes into its list, and into the field unless
// another one is meant.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/PhotoDiscs/Engine/PhotoDiscs.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;

class CPhotoDiscDlg : public CMirellDialog {
    Q_OBJECT

public:
    enum class Purpose { Add, Update, TakeOver };
    struct Choice {
        FoundDisc disc;
        QString name;
        bool takesCatalog = false;
    };

    // `name`: of the disc that is updated. `path`: a folder on the disc that is proposed.
    CPhotoDiscDlg(QWidget* owner, Purpose purpose, const QString& name = {}, const QString& path = {});
    ~CPhotoDiscDlg() override;

    [[nodiscard]] Choice GetChoice() const;
    void accept() override;

private:
    void Look();
    void Show(const std::vector<FoundDisc>& discs);
    void ShowDisc();

    const Purpose m_purpose;
    const QString m_name, m_path;
    std::vector<FoundDisc> m_discs;
    bool m_isMeant = false; // the disc in the field: it was chosen by hand, or belongs to what was open
    QComboBox* m_list;
    QLineEdit* m_nameField;
    QCheckBox* m_takesCatalog;
    QLabel* m_note;
    QPushButton* m_action;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
    orv::CVolumeWatch m_watch;
};
