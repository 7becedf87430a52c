#include "Products/Mirell/Trees/CCategoryTreeChooserDlg.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CTreeFindEdit.h"
#include "Products/Mirell/Trees/CBaseCategoryTree.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

CCategoryTreeChooserDlg::CCategoryTreeChooserDlg(
    QWidget* owner, const QString& title, const QString& action, const CatalogBranches& branches, Offers offers)
    : CMirellDialog(owner, title, 400)
    , m_tree(new CBaseCategoryTree(this))
    , m_view(new CBaseTreeCtrl(nullptr))
{
    m_tree->Show(branches);
    m_view->setModel(m_tree);
    m_view->MakeChooser(title);
    auto* find = new CTreeFindEdit(*m_view, orv::Str(123012, "Find"));
    Body()->addWidget(find);
    Body()->addWidget(m_view, 1);
    QPushButton* const button = SetAction(action);
    button->setEnabled(false);
    find->setFocus();
    connect(m_view->selectionModel(), &QItemSelectionModel::currentChanged, this,
        [=, this](const QModelIndex& index) { button->setEnabled(index.isValid() && (!offers || offers(GetItem()))); });
    connect(m_view, &QTreeView::doubleClicked, this, [=, this](const QModelIndex& index) {
        if (!m_tree->hasChildren(index))
            button->click();
    });
}

void CCategoryTreeChooserDlg::AddNote(const QString& text)
{
    Body()->addWidget(Note(text));
}

CatalogTreeItem CCategoryTreeChooserDlg::GetItem() const
{
    return m_tree->GetItem(m_view->currentIndex());
}
