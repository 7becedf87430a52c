#include "Products/Mirell/Trees/CFolderTreeCtrl.h"

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QMenu>

CFolderTreeCtrl::CFolderTreeCtrl(IBrowser& browser, CFolderTree* tree, QWidget* parent)
    : CBaseTreeCtrl(parent)
    , m_browser(browser)
    , m_tree(tree)
{
    tree->setParent(this);
    setModel(tree);
    connect(this, &CBaseTreeCtrl::SelectionChosen, this, [this] {
        if (const CDirRefTable folders = GetSelectedFolders(); !folders.IsEmpty())
            m_browser.OnFoldersSelected(folders);
    });
    connect(browser.GetViewFilter(), &CViewFilter::StateChanged, this, &CFolderTreeCtrl::FollowFilter);
    FollowFilter();
}

CDirRefTable CFolderTreeCtrl::GetSelectedFolders() const
{
    CDirRefTable folders;
    for (const QModelIndex& index : selectedIndexes())
        folders.Add(m_tree->GetEntry(index));
    return folders;
}

void CFolderTreeCtrl::FollowFilter()
{
    const CDirRefTable shown = m_browser.GetBrowsedFolders();
    if (shown.IsEmpty()) {
        clearSelection();
        return;
    }
    const CDirRefTable selected = GetSelectedFolders();
    if (selected.GetCount() == shown.GetCount() && selected.Find(shown[0]) >= 0)
        return; // chosen here
    m_tree->NavigateTo(shown[0], [this](const QModelIndex& index) {
        setCurrentIndex(index);
        scrollTo(index);
    });
}

void CFolderTreeCtrl::ShowContextMenu(QPoint globalPosition)
{
    if (QMenu* menu = m_browser.GetFrameWnd()->Actions().MakeSubMenu(410, 1, this)) {
        menu->exec(globalPosition);
        menu->deleteLater();
    }
}
