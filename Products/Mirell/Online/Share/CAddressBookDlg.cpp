#include "Products/Mirell/Online/Share/CAddressBookDlg.h"

#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/Controls/SearchField.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

QString Describe(const Contact& contact)
{
    QStringList addresses;
    for (const std::string& address : contact.addresses)
        addresses << QString::fromStdString(address);
    const QString name = QString::fromStdString(contact.name);
    return name.isEmpty() ? addresses.join(u", "_s) : u"%1  –  %2"_s.arg(name, addresses.join(u", "_s));
}

} // namespace

CAddressBookDlg::CAddressBookDlg(QWidget* owner, const std::vector<Contact>& contacts)
    : CMirellDialog(owner, Str(5373, "Address book"), 460)
    , m_contacts(contacts)
    , m_search(new QLineEdit)
    , m_list(new QListWidget)
{
    MakeSearchField(*m_search, Str(295196, "Search"));
    m_list->setAccessibleName(Str(5370, "Choose a recipient"));
    m_list->setMinimumHeight(280);
    for (const Contact& contact : m_contacts) {
        auto* const row = new QListWidgetItem(Describe(contact), m_list);
        row->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsUserCheckable);
        row->setCheckState(Qt::Unchecked);
    }
    Body()->addWidget(m_search);
    Body()->addWidget(m_list, 1);
    QPushButton* const add = SetAction(Str(295197, "Add"));
    add->setEnabled(false);
    FilterByField(*m_list, *m_search);
    connect(m_search, &QLineEdit::returnPressed, this, &CAddressBookDlg::TickOnlyOne);
    connect(m_list, &QListWidget::itemChanged, this, [this, add] { add->setEnabled(!GetChosen().empty()); });
}

// A name and Enter are enough for one, as long as nobody else is meant.
void CAddressBookDlg::TickOnlyOne()
{
    QListWidgetItem* only = nullptr;
    for (int row = 0; row < m_list->count(); ++row)
        if (QListWidgetItem* const item = m_list->item(row); !item->isHidden() && std::exchange(only, item))
            return;
    if (only)
        only->setCheckState(Qt::Checked);
}

std::vector<Recipient> CAddressBookDlg::GetChosen() const
{
    std::vector<Recipient> chosen;
    for (int row = 0; row < m_list->count(); ++row)
        if (m_list->item(row)->checkState() == Qt::Checked)
            for (const std::string& address : m_contacts[size_t(row)].addresses) {
                const QString name = QString::fromStdString(m_contacts[size_t(row)].name);
                chosen.push_back(
                    {name.isEmpty() ? QString::fromStdString(address) : name, QString::fromStdString(address)});
            }
    return chosen;
}

std::vector<Recipient> CAddressBookDlg::Choose(QWidget* owner)
{
    std::vector<Contact> contacts;
    std::string failure = "no library";
    const auto result = CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(5373, "Address book"),
            .text = Str(295198, "Reading your contacts…"),
            .work = [&](MP_Callbacks& progress) {
                const IAddressBook* const book = GetAddressBook();
                if (!book)
                    return false;
                auto read = book->ReadContacts([&] { return !progress.IsCancelled(); });
                if (read)
                    contacts = std::move(*read);
                else
                    failure = read.error().message;
                return read.has_value();
            }});
    if (result == ORV_ProgressMarqueeResult::Cancelled)
        return {};
    if (result == ORV_ProgressMarqueeResult::Failed || contacts.empty()) {
        if (result == ORV_ProgressMarqueeResult::Failed)
            qWarning("No contacts: %s", failure.c_str());
        MirellMessageBox(owner, Str(295199, "No contacts were found on this computer. Type the addresses."),
            MessageButtons::Ok, MessageIcon::Information, {.title = Str(5373, "Address book")});
        return {};
    }
    CAddressBookDlg dialog(owner, contacts);
    return dialog.exec() == QDialog::Accepted ? dialog.GetChosen() : std::vector<Recipient>();
}
