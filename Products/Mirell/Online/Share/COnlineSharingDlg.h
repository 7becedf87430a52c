// COnlineSharingDlg: which pictures go into which new online folder, how large, and who gets the link.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Online/Model/IOnlineStorage.h"
#include "Products/Mirell/Online/Share/Recipients.h"

#include <QPointer>

class CChosenItems;
class CEmailEditCtrl;
class IBrowser;
class QComboBox;
class QLineEdit;
class QPushButton;

class COnlineSharingDlg final : public CMirellDialog {
    Q_OBJECT

public:
    COnlineSharingDlg(IBrowser& browser, IOnlineStorage& storage, const CDirRefTable& files);

    [[nodiscard]] CDirRefTable GetFiles() const;
    [[nodiscard]] OnlineFolder GetParentFolder() const;
    [[nodiscard]] QString GetFolderName() const;
    [[nodiscard]] UploadType GetUploadType() const;
    [[nodiscard]] QStringList GetAddresses() const { return m_addresses; }

protected:
    bool event(QEvent* event) override;
    void accept() override;

private:
    void ReadFolders();
    void ReadNeighbours(); // whose names are taken
    void ChooseRecipients();
    [[nodiscard]] bool CheckName();
    [[nodiscard]] bool CheckRecipients();

    IOnlineStorage& m_storage;
    std::vector<OnlineFolder> m_parents;
    orv::Result<std::vector<OnlineFolder>> m_neighbours; // or why they aren't known
    QLineEdit* m_name;
    QComboBox *m_parent, *m_type;
    CEmailEditCtrl* m_recipients;
    CChosenItems* m_files;
    QPushButton* m_share;
    QStringList m_addresses;
};
