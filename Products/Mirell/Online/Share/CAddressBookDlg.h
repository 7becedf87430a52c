// CAddressBookDlg: chooses people from the desktop's address books.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Products/Mirell/Online/Share/IAddressBook.h"
#include "Products/Mirell/Online/Share/Recipients.h"

class QLineEdit;
class QListWidget;

class CAddressBookDlg final : public CMirellDialog {
    Q_OBJECT

public:
    CAddressBookDlg(QWidget* owner, const std::vector<Contact>& contacts);

    // Reads them first, and says so when it can't. Nobody: cancelled.
    [[nodiscard]] static std::vector<Recipient> Choose(QWidget* owner);
    [[nodiscard]] std::vector<Recipient> GetChosen() const;

private:
    void TickOnlyOne();

    std::vector<Contact> m_contacts;
    QLineEdit* m_search;
    QListWidget* m_list;
};
