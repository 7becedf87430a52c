#include "Products/Mirell/Trees/CFolderTreeChooserDlg.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/CBaseTreeCtrl.h"
#include "Products/Mirell/Places/CFolderTree.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QPushButton>
#include <QVBoxLayout>

CFolderTreeChooserDlg::CFolderTreeChooserDlg(IBrowser& browser, const QString& title)
    : CMirellDialog(browser.GetFrameWnd(), title, 400)
    , m_tree(new CFolderTree(*browser.GetDataManager(), *browser.GetOptions(), this))
    , m_view(new CBaseTreeCtrl(this))
{
    m_view->setModel(m_tree);
    m_view->MakeChooser(title);
    Body()->addWidget(m_view, 1);
    QPushButton* const button = SetAction(orv::Str(125002, "Choose"));
    button->setEnabled(false);
    connect(m_view->selectionModel(), &QItemSelectionModel::currentChanged, button,
        [button](const QModelIndex& index) { button->setEnabled(index.isValid()); });
    const DirEntryRefCountPtr shown = browser.GetCurrentFolder();
    m_tree->NavigateTo(
        shown ? shown : browser.GetViewFilter()->GetLastFolders().folders.GetAt(0), [this](const QModelIndex& index) {
            m_view->setCurrentIndex(index);
            m_view->scrollTo(index);
        });
    m_view->setFocus();
}

DirEntryRefCountPtr CFolderTreeChooserDlg::GetFolder() const
{
    return m_tree->GetEntry(m_view->currentIndex());
}
