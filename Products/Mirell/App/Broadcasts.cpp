#include "Products/Mirell/App/Broadcasts.h"

#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Manage/IBrowser.h"

#include <QApplication>
#include <QWidget>

void BroadcastDirEntriesReplaced(const CDirRefTable& entries)
{
    for (QWidget* window : QApplication::topLevelWidgets()) {
        auto* browser = dynamic_cast<IBrowser*>(window);
        if (!browser || !browser->GetFileListController())
            continue;
        browser->GetFileListController()->RedrawEntries(entries, CFileListController::Picture::Changed);
        browser->OnDirEntriesChanged(entries);
    }
}
