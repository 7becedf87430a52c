#include "Products/Mirell/ArchiveTools/CArcPasswordDlg.h"

#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

using orv::Str;

CArcPasswordDlg::CArcPasswordDlg(QWidget* owner, const QString& name)
    : CMirellDialog(owner, Str(227039, "Password of an archive"), 440)
    , m_password(new QLineEdit)
{
    m_password->setEchoMode(QLineEdit::Password);
    auto* form = new CFormPage(80);
    form->AddNote(Str(227036, "“%1” is protected with a password.").arg(name));
    form->AddRow(Str(227028, "Password"), m_password);
    Body()->addWidget(form);
    QPushButton* const open = SetAction(Str(227038, "Open"));
    open->setEnabled(false);
    connect(
        m_password, &QLineEdit::textChanged, open, [open](const QString& text) { open->setEnabled(!text.isEmpty()); });
    m_password->setFocus();
}

QString CArcPasswordDlg::GetPassword() const
{
    return m_password->text();
}

bool AskForArchivePassword(QWidget* owner, const QString& archive, const QString& secret)
{
    const QString name = orv::ToDisplayName(secret);
    for (;;) {
        CArcPasswordDlg dialog(owner, name);
        if (dialog.exec() != QDialog::Accepted)
            return false;
        bool isRight = false;
        const auto look = [&, password = dialog.GetPassword()](MP_Callbacks& progress) {
            isRight = orv::CArchives::Get().SetPassword(
                archive, password, [&progress](int, int) { return !progress.IsCancelled(); });
            return true;
        };
        const auto looked
            = CMirellMarqueeProgressDialog::Run(owner, {.title = dialog.windowTitle(), .text = name, .work = look});
        if (isRight || looked == ORV_ProgressMarqueeResult::Cancelled)
            return isRight;
        MirellMessageBox(owner, Str(227037, "That isn't the password of “%1”.").arg(name));
    }
}
