#include "Products/Mirell/ArchiveTools/CCreateArchiveDlg.h"

#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileOperations/FileNames.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>
#include <QVBoxLayout>

using orv::Str;

CCreateArchiveDlg::CCreateArchiveDlg(QWidget* owner, const QString& path, bool hasFolders)
    : CMirellDialog(owner, Str(227024, "Create a ZIP archive"), 540)
    , m_name(new QLineEdit(orv::GetFileNamePart(path)))
    , m_folder(new QLineEdit(orv::GetParentPath(path)))
    , m_password(new QLineEdit)
    , m_again(new QLineEdit)
{
    auto* place = new QWidget;
    auto* row = new QHBoxLayout(place);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(4);
    QToolButton* const choose = IconButton(QStringLiteral("folder"), Str(227026, "Folder"));
    row->addWidget(m_folder, 1);
    row->addWidget(choose);

    auto* form = new CFormPage(100);
    form->AddRow(Str(227025, "Name"), m_name);
    form->AddRow(Str(227026, "Folder"), place);
    m_subfolders = form->AddCheck(Str(227027, "With subfolders"), true);
    m_subfolders->setVisible(hasFolders);
    for (QLineEdit* const field : {m_password, m_again})
        field->setEchoMode(QLineEdit::Password);
    form->AddRow(Str(227028, "Password"), m_password);
    form->AddRow(Str(227029, "Again"), m_again);
    form->AddNote(Str(227030, "Without a password everybody can open the"));
    Body()->addWidget(form);
    QPushButton* const create = SetAction(Str(227031, "Create"));
    const auto update = [=, this] {
        m_again->setEnabled(!m_password->text().isEmpty());
        create->setEnabled(!m_name->text().trimmed().isEmpty() && m_folder->text().startsWith(u'/'));
    };
    for (const QLineEdit* const field : {m_name, m_folder, m_password})
        connect(field, &QLineEdit::textChanged, this, update);
    update();
    connect(choose, &QToolButton::clicked, this, [this] {
        if (const QString folder = orv::BrowseForFolderDialog(this, m_folder->text(), Str(227026, "Folder"));
            !folder.isEmpty())
            m_folder->setText(folder);
    });
    m_name->setSelection(0, int(m_name->text().size()) - 4);
    m_name->setFocus();
}

QString CCreateArchiveDlg::GetPath() const
{
    const QString name = m_name->text().trimmed();
    return orv::PathCombine(
        m_folder->text(), orv::PathHasExtension(name, QStringLiteral("zip")) ? name : name + QStringLiteral(".zip"));
}

QString CCreateArchiveDlg::GetPassword() const
{
    return m_password->text();
}

bool CCreateArchiveDlg::WithSubfolders() const
{
    return m_subfolders->isChecked();
}

void CCreateArchiveDlg::accept()
{
    if (!ValidateFileName(this, m_name->text().trimmed()))
        return;
    if (!m_password->text().isEmpty() && m_password->text() != m_again->text()) {
        MirellMessageBox(this, Str(227034, "The two passwords differ."));
        return m_again->setFocus();
    }
    CMirellDialog::accept();
}
