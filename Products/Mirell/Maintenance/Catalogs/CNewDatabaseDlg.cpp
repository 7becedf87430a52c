#include "Products/Mirell/Maintenance/Catalogs/CNewDatabaseDlg.h"

#include "Common/Platform/Files.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Wizard/CPlaceField.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileOperations/FileNames.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>

using namespace orv;
using namespace Qt::StringLiterals;

CNewDatabaseDlg::CNewDatabaseDlg(QWidget* owner, const QString& folder, bool showsNameInTitle)
    : CMirellDialog(owner, Str(281070, "New catalog"), 520)
    , m_name(new QLineEdit)
    , m_folder(new CPlaceField(CPlaceField::Kind::Folder))
{
    auto* const form = new CFormPage(100);
    form->AddRow(Str(280033, "Name"), m_name);
    m_folder->SetPath(folder);
    form->AddRow(Str(280030, "Folder"), m_folder);
    m_showsName = form->AddCheck(Str(222118, "Show the catalog's name in the title"), showsNameInTitle);
    Body()->addWidget(form);
    QPushButton* const create = SetAction(Str(281016, "Create"));
    create->setEnabled(false);
    connect(m_name, &QLineEdit::textChanged, this,
        [create](const QString& name) { create->setEnabled(!name.trimmed().isEmpty()); });
}

QString CNewDatabaseDlg::GetDescriptor() const
{
    const QString name = m_name->text().trimmed();
    return PathCombine(m_folder->GetPath(), name.endsWith(u".dbin"_s) ? name : name + u".dbin"_s);
}

bool CNewDatabaseDlg::ShowsNameInTitle() const
{
    return m_showsName->isChecked();
}

void CNewDatabaseDlg::accept()
{
    if (!ValidateFileName(this, m_name->text().trimmed()) || !m_folder->Check())
        return;
    if (FileExists(GetDescriptor())) {
        MirellMessageBox(this, Str(22782, "There is already a catalog with this name here."));
        return;
    }
    CMirellDialog::accept();
}
