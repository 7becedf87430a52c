#include "Products/Mirell/Maintenance/Catalogs/CNewDatabaseDlg.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ThemeLib/Wizard/WizardRows.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileOperations/FileNames.h"

#include <QCheckBox>
#include <QLineEdit>

using namespace orv;
using namespace Qt::StringLiterals;

CNewDatabaseDlg::CNewDatabaseDlg(QWidget* owner, const QString& folder, bool showsNameInTitle)
    : CMirellDialog(owner, Str(281070, "New catalog"), 520)
    , m_name(new QLineEdit)
    , m_folder(new QLineEdit(ToDisplayName(folder)))
{
    auto* const form = new CFormPage(100);
    form->AddRow(Str(280033, "Name"), m_name);
    auto* const browse = PushButton(Str(280029, "Browse…"));
    form->AddRow(Str(280030, "Folder"), WithButton(m_folder, browse));
    m_showsName = form->AddCheck(Str(222118, "Show the catalog's name in the title"), showsNameInTitle);
    Body()->addWidget(form);
    QPushButton* const create = SetAction(Str(281016, "Create"));
    create->setEnabled(false);
    connect(m_name, &QLineEdit::textChanged, this,
        [create](const QString& name) { create->setEnabled(!name.trimmed().isEmpty()); });
    connect(browse, &QPushButton::clicked, this, [this] {
        if (const QString chosen
            = BrowseForFolderDialog(this, m_folder->text(), Str(22779, "Choose a folder for the catalog"));
            !chosen.isEmpty())
            m_folder->setText(chosen);
    });
}

QString CNewDatabaseDlg::GetDescriptor() const
{
    const QString name = m_name->text().trimmed();
    return PathCombine(m_folder->text().trimmed(), name.endsWith(u".dbin"_s) ? name : name + u".dbin"_s);
}

bool CNewDatabaseDlg::ShowsNameInTitle() const
{
    return m_showsName->isChecked();
}

void CNewDatabaseDlg::accept()
{
    const QString folder = m_folder->text().trimmed();
    if (!ValidateFileName(this, m_name->text().trimmed()))
        return;
    if (!IsFolder(folder)) {
        if (MirellMessageBox(this, Str(22781, "The folder “%1” doesn't exist. Create it?").arg(ToDisplayName(folder)),
                MessageButtons::OkCancel, MessageIcon::Question, {.action = Str(281016, "Create")})
            != MessageAnswer::Ok)
            return;
        if (!folder.startsWith(u'/') || !CreateFolders(folder)) {
            MirellMessageBox(this, Str(22783, "The catalog can't be created in “%1”.").arg(folder));
            return;
        }
    }
    if (FileExists(GetDescriptor())) {
        MirellMessageBox(this, Str(22782, "There is already a catalog with this name here."));
        return;
    }
    CMirellDialog::accept();
}
