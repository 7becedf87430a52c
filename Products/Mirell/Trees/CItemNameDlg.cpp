#include "Products/Mirell/Trees/CItemNameDlg.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

using orv::Str;
using orv::TextId;

bool CheckItemName(
    QWidget* owner, CatalogKind kind, const QString& name, const CatalogBranches& siblings, const QString& oldName)
{
    const auto refuse = [&](int category, int keyword, int collection) {
        const int text = kind == CatalogKind::Category ? category : kind == CatalogKind::Keyword ? keyword : collection;
        MirellMessageBox(owner, Str(text), MessageButtons::Ok, MessageIcon::Information);
        return false;
    };
    if (!IsValidItemName(name))
        return name.size() > LongestItemName ? refuse(TextId(124050, "A name can have at most 125 characters."), 108,
                   TextId(124050, "A name can have at most 125 characters."))
            : name.startsWith(u'.')          ? refuse(TextId(124051, "A name can't begin with a dot."),
                           TextId(124051, "A name can't begin with a dot."), TextId(124051, "A name can't begin with a dot."))
                                             : refuse(TextId(124048, "The name of a category can't contain any"),
                                                 TextId(1372, "A keyword can't contain any of these"),
                                                 TextId(23416, "The name of a collection can't be empty"));
    if (name.compare(oldName, Qt::CaseInsensitive) != 0 && FindChild(siblings, name))
        return refuse(TextId(124049, "There is already a category with this name here."), 118,
            oldName.isEmpty() ? TextId(23417, "There is already a collection with this name")
                              : TextId(124052, "There is already a collection with this name"));
    return true;
}

CItemNameDlg::CItemNameDlg(QWidget* owner, const QString& title, const QString& action, CatalogBranches branches,
    const CatalogTreeItem& item, int64_t parentId, int width)
    : CMirellDialog(owner, title, width)
    , m_branches(std::move(branches))
    , m_item(item)
    , m_parentId(parentId)
    , m_form(new CFormPage(70))
    , m_name(new QLineEdit(item.id ? item.name : MakeUniqueName(GetChildren(m_branches, parentId), item.name)))
{
    m_name->setMaxLength(std::max<int>(LongestItemName, static_cast<int>(item.name.size())));
    m_name->selectAll();
    m_form->AddRow(Str(124009, "Name"), m_name);
    Body()->addWidget(m_form);
    m_action = SetAction(action);
    m_name->setFocus();
    connect(m_name, &QLineEdit::textChanged, this, &CItemNameDlg::UpdateButtons);
}

CatalogTreeItem CItemNameDlg::GetItem() const
{
    CatalogTreeItem item = m_item;
    item.name = m_name->text().trimmed();
    return item;
}

bool CItemNameDlg::IsComplete() const
{
    return !GetItem().name.isEmpty();
}

void CItemNameDlg::UpdateButtons()
{
    m_action->setEnabled(IsComplete());
}

void CItemNameDlg::accept()
{
    const QString name = GetItem().name, oldName = m_item.id ? m_item.name : QString();
    const CatalogBranches& siblings = GetChildren(m_branches, GetParentId());
    if (name == oldName || CheckItemName(this, m_item.kind, name, siblings, oldName)) {
        CMirellDialog::accept();
        return;
    }
    if (IsValidItemName(name))
        m_name->setText(m_item.id ? oldName : MakeUniqueName(siblings, name));
    m_name->selectAll();
    m_name->setFocus();
}
