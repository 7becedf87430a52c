// Which files and folders a command of the Manage window means: those of the pane that has the keyboard.
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

bool CBrowser::IsTreeActive() const
{
    return m_active && m_active->source == EntrySource::TreeFolder;
}

// A basket counts while something is selected in it.
EntrySource CBrowser::ResolveEntrySource(EntrySource source) const
{
    if (source != EntrySource::Selection && source != EntrySource::BasketSelection
        && source != EntrySource::ItemSelection)
        return source;
    if (IsTreeActive())
        return source == EntrySource::ItemSelection ? EntrySource::FileList : EntrySource::TreeFolder;
    const bool isBasketMeant = m_basket && (IsNeighbourMeant() || !m_basket->entries(Which::Selected).IsEmpty());
    return isBasketMeant ? m_basket->source : EntrySource::FileList;
}

CDirRefTable CBrowser::GetEntries(EntrySource source, Which which) const
{
    switch (source = ResolveEntrySource(source)) {
    case EntrySource::FileList:
        return which == Which::Selected ? m_fileList->GetSelection() : m_fileList->GetEntries();
    case EntrySource::Listing:
        return m_filter->GetGroupTable()->GetUniqueEntries();
    case EntrySource::CurrentFolder:
        return CDirRefTable({m_currentFolder});
    case EntrySource::TreeFolder: // there are several
        return IsTreeActive() ? m_active->entries(which) : CDirRefTable();
    default:
        if (m_basket && m_basket->source == source)
            return m_basket->entries(which);
        const auto pane = std::ranges::find(m_paneList, source, &ManagePane::source);
        return pane != m_paneList.end() ? pane->entries(which) : CDirRefTable();
    }
}

// The folder of a tree is never "selected".
int CBrowser::GetSelectedCount(EntrySource source) const
{
    source = ResolveEntrySource(source == EntrySource::Selection ? EntrySource::ItemSelection : source);
    if (source == EntrySource::FileList)
        return m_fileList ? m_fileList->GetSelectedCount() : 0;
    return source == EntrySource::TreeFolder ? 0 : GetEntries(source, Which::Selected).GetCount();
}

DirEntryRefCountPtr CBrowser::GetFocusedEntry(EntrySource source) const
{
    if (!m_fileList)
        return {};
    return ResolveEntrySource(source) == EntrySource::FileList ? m_fileList->GetFocusedItem()
                                                               : GetEntries(source, Which::Selected).GetAt(0);
}

void CBrowser::SelectEntries(const CDirRefTable& entries)
{
    m_fileList->SelectWhenListed(entries);
}

CSelectionProperties CBrowser::GetSelectionProperties(EntrySource source) const
{
    if (!m_fileList || (IsNeighbourMeant() && ResolveEntrySource(source) == m_basket->source))
        return {}; // nothing that is on this computer
    return ResolveEntrySource(source) == EntrySource::FileList
        ? m_fileList->GetSelectionFacts()
        : CSelectionProperties(GetEntries(source, Which::Selected));
}
