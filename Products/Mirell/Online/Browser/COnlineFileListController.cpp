#include "Products/Mirell/Online/Browser/COnlineFileListController.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Online/Browser/DeSyncStatus.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QApplication>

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
