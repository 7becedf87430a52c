#include "Products/Mirell/SelectItems/CSelectItemsFileList.h"

#include "Common/Settings/CThumbnailOptions.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/Shell/IBrowser.h"

namespace {
constexpr int ThumbnailWidth = 112;
}

CSelectItemsFileList::CSelectItemsFileList(IBrowser& browser, Role role, QWidget* parent)
    : CCollectedFileList(browser, parent)
    , m_role(role)
{
    GetListCtrl()->ApplyViewMode(); // by what this class answers
}

QSize CSelectItemsFileList::GetThumbnailSize() const
{
    return orv::ComputeThumbCellSize(ThumbnailWidth, ThumbnailOptions()->ThumbAspect());
}

void CSelectItemsFileList::SetEntries(const CDirRefTable& entries)
{
    if (m_role != Role::Offer)
        return InsertEntries(GetItemCount(), FilterEntries(entries));
    Show(entries, {});
    Q_EMIT EntriesChanged();
}

bool CSelectItemsFileList::Takes(const IDirEntry& entry) const
{
    return CCollectedFileList::Takes(entry) || (m_role == Role::ChoiceWithFilms && entry.IsVideo());
}

void CSelectItemsFileList::ActivateSelection()
{
    const CDirRefTable selection = GetSelection();
    if (selection.GetCount() == 1 && selection[0]->IsFolder())
        GetBrowser().OnFoldersSelected(selection);
}

Qt::DropAction CSelectItemsFileList::ChooseDropAction(
    const QMimeData& data, int row, Qt::DropActions possible, Qt::KeyboardModifiers modifiers) const
{
    return m_role != Role::Offer ? CCollectedFileList::ChooseDropAction(data, row, possible, modifiers)
                                 : Qt::IgnoreAction;
}
