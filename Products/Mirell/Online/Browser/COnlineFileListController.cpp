#include "Products/Mirell/Online/Browser/COnlineFileListController.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/Online/Browser/DeSyncStatus.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QApplication>
#include <QMenu>

ThumbnailFacts COnlineFileListController::GetThumbnailFacts(ListLayout::Position item) const
{
    ThumbnailFacts facts = CFileListController::GetThumbnailFacts(item);
    facts.hints = {}; // a click gives nothing here
    const DirEntryRefCountPtr entry = GetEntry(item);
    if (const QString state = entry ? DescribeOnlineItem(entry) : QString(); !state.isEmpty()) {
        facts.format = state; // in the place of the kind of file
        facts.marks.Add(OverlayKind::FileType);
    }
    return facts;
}

void COnlineFileListController::OnContextMenu(QPoint globalPosition, MenuPlace place)
{
    if (place != MenuPlace::Items || GetSelection().IsEmpty())
        return CFileListController::OnContextMenu(globalPosition, place);
    CommandActions& actions = GetBrowser().GetFrameWnd()->Actions();
    QMenu* const menu = actions.MakeMenu(QStringLiteral("OnOnlineItems"), GetListCtrl());
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(globalPosition);
}

void COnlineFileListController::ActivateSelection()
{
    const CDirRefTable& selection = GetSelection();
    if (selection.GetCount() > 1)
        QApplication::beep();
    else if (!selection.IsEmpty() && !selection[0]->IsFolder())
        GetBrowser().OpenSelectionInViewer(CDirRefTable(selection), 0);
    else
        CFileListController::ActivateSelection();
}
