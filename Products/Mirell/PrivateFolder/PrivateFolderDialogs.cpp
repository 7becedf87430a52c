#include "Products/Mirell/PrivateFolder/PrivateFolderDialogs.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

using orv::Str;

namespace {

QLineEdit* PasswordField()
{
    auto* const field = new QLineEdit;
    field->setEchoMode(QLineEdit::Password);
    return field;
}

void NeedsText(QPushButton* action, const QLineEdit* field)
{
    action->setEnabled(false);
    QObject::connect(
        field, &QLineEdit::textChanged, action, [action](const QString& text) { action->setEnabled(!text.isEmpty()); });
}

} // namespace

CPrivateFolderPasswordDlg::CPrivateFolderPasswordDlg(QWidget* owner)
    : CMirellDialog(owner, Str(227206, "Open the private folder"), 460)
    , m_password(PasswordField())
{
    auto* const form = new CFormPage(80);
    form->AddRow(Str(227207, "Password"), m_password);
    Body()->addWidget(form);
    QPushButton* const create = PushButton(Str(227209, "New private folder…"));
    QPushButton* const cancel = PushButton(Str(17421, "Cancel"));
    QPushButton* const open = PushButton(Str(227208, "Open"), ButtonKind::Default);
    SetButtons({create, nullptr, cancel, open});
    NeedsText(open, m_password);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(open, &QPushButton::clicked, this, &QDialog::accept);
    connect(create, &QPushButton::clicked, this, [this] {
        m_wantsNewOne = true;
        accept();
    });
    m_password->setFocus();
}

QString CPrivateFolderPasswordDlg::GetPassword() const
{
    return m_password->text();
}

CCreatePrivateFolderDlg::CCreatePrivateFolderDlg(QWidget* owner)
    : CMirellDialog(owner, Str(227210, "New private folder"), 500)
    , m_password(PasswordField())
    , m_again(PasswordField())
{
    auto* const form = new CFormPage(80);
    form->AddNote(Str(227212, "Whoever knows this password can see what is"));
    form->AddRow(Str(227207, "Password"), m_password);
    form->AddRow(Str(227211, "Again"), m_again);
    Body()->addWidget(form);
    NeedsText(SetAction(Str(227213, "Create")), m_password);
    m_password->setFocus();
}

QString CCreatePrivateFolderDlg::GetPassword() const
{
    return m_password->text();
}

void CCreatePrivateFolderDlg::accept()
{
    if (m_password->text() == m_again->text())
        return CMirellDialog::accept();
    MirellMessageBox(this, Str(227214, "The two passwords differ."));
    m_again->selectAll();
    m_again->setFocus();
}
