// Which files and folders a command of the Manage window means: those of the pane that has the keyboard.
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Trees/CCategoryTreeBar.h"
#include "Products/Mirell/Trees/CCategoryTreeCtrl.h"
#include "Products/Mirell/Trees/CCollectionTreeBar.h"
#include "Products/Mirell/Trees/CCollectionTreeCtrl.h"
#include "Products/Mirell/Trees/CFavoritesTreeBar.h"
#include "Products/Mirell/Trees/CFolderTreeBar.h"
#include "Products/Mirell/Trees/CFolderTreeCtrl.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

CFolderTreeCtrl* CBrowser::GetActiveTree() const
{
    switch (m_activePane) {
    case FocusPaneId::FolderTree:
        return m_folders->GetTreeCtrl();
    case FocusPaneId::Favorites:
        return m_favorites->GetTreeCtrl();
    default:
        return nullptr;
    }
}

CommandTarget* CBrowser::GetActiveTarget() const
{
    switch (m_activePane) {
    case FocusPaneId::CatalogTree:
        return m_catalog->GetTreeCtrl();
    case FocusPaneId::CollectionTree:
        return m_collections->GetTreeCtrl();
    default:
        return GetActiveTree();
    }
}

EntrySource CBrowser::ResolveEntrySource(EntrySource source) const
{
    switch (source) {
    case EntrySource::Selection:
    case EntrySource::BasketSelection:
        return GetActiveTree() ? EntrySource::TreeFolder : EntrySource::FileList;
    case EntrySource::ItemSelection:
        return EntrySource::FileList;
    default:
        return source;
    }
}

CDirRefTable CBrowser::GetEntries(EntrySource source, Which which) const
{
    switch (ResolveEntrySource(source)) {
    case EntrySource::FileList:
        return which == Which::Selected ? m_fileList->GetSelection() : m_fileList->GetEntries();
    case EntrySource::Listing:
        return m_filter->GetGroupTable()->GetUniqueEntries();
    case EntrySource::CurrentFolder:
        return CDirRefTable({m_currentFolder});
    case EntrySource::TreeFolder:
        return GetActiveTree() ? CDirRefTable({GetActiveTree()->GetTargetFolder()}) : CDirRefTable();
    default:
        return {}; // baskets and comparison aren't there
    }
}

int CBrowser::GetSelectedCount(EntrySource source) const
{
    switch (source) {
    case EntrySource::Selection:
    case EntrySource::FileList:
        return m_fileList->GetSelectedCount();
    case EntrySource::CurrentFolder:
        return m_currentFolder ? 1 : 0;
    default:
        return 0;
    }
}

DirEntryRefCountPtr CBrowser::GetFocusedEntry(EntrySource source) const
{
    if (!m_fileList)
        return {};
    return source != EntrySource::ItemSelection && GetActiveTree() ? GetActiveTree()->GetTargetFolder()
                                                                   : m_fileList->GetFocusedItem();
}

void CBrowser::SelectEntries(const CDirRefTable& entries)
{
    m_fileList->SelectWhenListed(entries);
}

CSelectionProperties CBrowser::GetSelectionProperties(EntrySource source) const
{
    if (!m_fileList)
        return {};
    return ResolveEntrySource(source) == EntrySource::FileList
        ? m_fileList->GetSelectionFacts()
        : CSelectionProperties(GetEntries(source, Which::Selected));
}
